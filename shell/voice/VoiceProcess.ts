import { type ChildProcess, spawn } from "node:child_process";
import { statSync } from "node:fs";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import type { VoiceMessage, VoiceReports, VoiceRequests } from "../../src/domain/utils/voiceMessages.ts";

type Options = {
  workerFile: URL;
  /** Takes what the process prints, and what becomes of it. */
  log: (line: string) => void;
  onMessage: (message: VoiceMessage<VoiceReports>) => void;
  /** `code` is the exit code, or the name of what ended the process or kept it from starting. */
  onEnd: (code: number | string, progress: { hadStarted: boolean }) => void;
};

export const ANSWER_LIMIT_MS = 60_000;

/** The process that speaks and takes dictation. It starts when it is needed, and anew after it has ended. */
export class VoiceProcess {
  readonly #options: Options;
  readonly #inode: number | undefined;
  #worker: ChildProcess | null = null;
  /** Counts the messages. */
  #signsOfLife = 0;

  constructor(options: Options) {
    this.#options = options;
    this.#inode = inodeOf(options.workerFile);
  }

  get isRunning() {
    return this.#worker !== null;
  }

  /** Whoever comes while the process starts may write to it at once: the channel keeps the messages. */
  async ensureWorker() {
    if (this.#worker) return;
    // An installer has put another build here, whose messages need not be those that are sent.
    if (inodeOf(this.#options.workerFile) !== this.#inode) {
      throw new Error("Korvan обновлён — перезапустите приложение");
    }
    await this.#start();
  }

  /** Never starts the process. When it ends before the message arrives, its end is what the windows learn. */
  post<Type extends keyof VoiceRequests>(type: Type, fields: VoiceRequests[Type]) {
    this.#worker?.send({ type, ...fields }, () => {});
  }

  /**
   * Calls `giveUp` when the time for an answer is over. A process that has said nothing at all meanwhile hangs, as would
   * every later request: it is ended.
   */
  limitWait(limitMs: number, giveUp = () => {}) {
    const worker = this.#worker;
    const signsBefore = this.#signsOfLife;
    return setTimeout(() => {
      giveUp();
      if (this.#signsOfLife === signsBefore) worker?.kill("SIGKILL");
    }, limitMs).unref();
  }

  #start() {
    const { workerFile, log, onMessage, onEnd } = this.#options;
    const flags = [...process.execArgv, "--disable-warning=ExperimentalWarning"];
    const worker = spawn(process.execPath, [...flags, fileURLToPath(workerFile)], {
      stdio: ["ignore", "pipe", "pipe", "ipc"],
      serialization: "advanced",
      windowsHide: true,
    });
    this.#worker = worker;
    log("воркер запущен");
    for (const output of [worker.stdout, worker.stderr]) {
      const lines = output && createInterface(output);
      lines?.on("line", (line) => line.trim() && log(`[worker] ${line}`));
    }
    // In the midst of a computation it would not notice that the application has ended.
    const kill = () => worker.kill("SIGKILL");
    process.once("exit", kill);

    const { promise, resolve, reject } = Promise.withResolvers<void>();
    let hadStarted = false;
    worker.on("message", (message: VoiceMessage<VoiceReports>) => {
      this.#signsOfLife++;
      if (message.type !== "worker:hello") return onMessage(message);
      hadStarted = true;
      resolve();
    });
    const end = (code: number | string) => {
      process.off("exit", kill);
      this.#worker = null;
      log(`воркер остановился (код ${code})`);
      reject(new Error(`Голосовой движок не запустился (код ${code})`));
      onEnd(code, { hadStarted });
    };
    worker.once("exit", (code, signal) => end(code ?? signal ?? "?"));
    worker.on("error", (error: NodeJS.ErrnoException) => {
      // What never ran does not exit either.
      if (worker.pid === undefined) end(error.code ?? error.message);
    });
    this.limitWait(ANSWER_LIMIT_MS);
    this.post("worker:hello", {});
    return promise;
  }
}

const inodeOf = (file: URL) => statSync(file, { throwIfNoEntry: false })?.ino;
