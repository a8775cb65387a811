import { type ChildProcess, spawn } from "node:child_process";
import { statSync, writeFile } from "node:fs";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import type { VoiceMessage, VoiceReports, VoiceRequests } from "../../src/domain/utils/voiceMessages.ts";

type Options = {
  workerFile: URL;
  /** Takes what the process prints, and what becomes of it. */
  log: (line: string) => void;
  onMessage: (message: VoiceMessage<VoiceReports>) => void;
  /** `code` is the exit code, or the name of what ended the process or kept it from starting. */
  onEnd: (code: number | string, progress: { hadStarted: boolean; wasIdle: boolean }) => void;
};

export const ANSWER_LIMIT_MS = 60_000;
/** Models take much memory. A dialog loads its voice long before the first answer is read, so the limit is generous. */
const IDLE_LIMIT_MS = 60 * 60_000;

/** The process that speaks and takes dictation. It starts when it is needed, and anew after it has ended. */
export class VoiceProcess {
  readonly #options: Options;
  readonly #inode: number | undefined;
  #worker: ChildProcess | null = null;
  /** Counts the messages. */
  #signsOfLife = 0;
  #idleness: NodeJS.Timeout | undefined;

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
    if (this.#isReplaced()) {
      throw new Error("Korvan обновлён — перезапустите приложение");
    }
    await this.#start();
  }

  /** Never starts the process. When it ends before the message arrives, its end is what the windows learn. */
  post<Type extends keyof VoiceRequests>(type: Type, fields: VoiceRequests[Type]) {
    this.#idleness?.refresh();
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

  /** Whether an installer has put another build here, whose messages need not be those that are sent. */
  #isReplaced() {
    return inodeOf(this.#options.workerFile) !== this.#inode;
  }

  #start() {
    const { workerFile, log, onMessage, onEnd } = this.#options;
    const flags = [...process.execArgv, "--disable-warning=ExperimentalWarning"];
    const worker = spawn(process.execPath, [...flags, fileURLToPath(workerFile)], {
      stdio: ["ignore", "pipe", "pipe", "ipc"],
      serialization: "advanced",
      windowsHide: true,
    });
    // When memory runs out, Linux ends this one before any window.
    writeFile(`/proc/${worker.pid}/oom_score_adj`, "1000", () => {});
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
      this.#idleness?.refresh();
      if (message.type !== "worker:hello") return onMessage(message);
      hadStarted = true;
      resolve();
    });
    const end = (code: number | string, { wasIdle = false } = {}) => {
      // An idle process is given up before it exits, so that nobody's request is lost with it.
      if (this.#worker !== worker) return;
      process.off("exit", kill);
      clearTimeout(this.#idleness);
      this.#worker = null;
      log(`воркер остановился (код ${code})`);
      reject(new Error(`Голосовой движок не запустился (код ${code})`));
      onEnd(code, { hadStarted, wasIdle });
    };
    this.#idleness = setTimeout(() => {
      // It could not start again.
      if (this.#isReplaced()) return void this.#idleness?.refresh();
      end("IDLE", { wasIdle: true });
      kill();
    }, IDLE_LIMIT_MS).unref();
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
