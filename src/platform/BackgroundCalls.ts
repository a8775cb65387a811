import { type ChildProcess, spawn } from "node:child_process";
import { statSync, writeFile } from "node:fs";
import { Socket } from "node:net";
import { setImmediate } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { MessagePipe } from "./MessagePipe.ts";

// biome-ignore lint/suspicious/noExplicitAny: every function is welcome here, whatever it takes
type Functions = Record<string, (...args: any[]) => unknown>;
type Call = { id: number; name: string; args: unknown[] };
type Answer =
  { id: number; isTakenUp: true } | { id: number; value: unknown } | { id: number; failure: string };
type WaitingCall = Call & {
  limitMs: number;
  isTakenUp: boolean;
  resolve: (value: never) => void;
  reject: (error: unknown) => void;
};
type Worker = { process: ChildProcess; sockets: Socket[]; pipe: MessagePipe<Answer> };

/** For a new process to start and for the files of a call to reach it. */
const START_LIMIT_MS = 60_000;
/** A pile of scans leaves almost a gigabyte in idle workers, and a new start takes no more than two seconds. */
const IDLE_LIMIT_MS = 60_000;
/** A damaged file can make its reader ask for any amount of memory. */
const MAX_HEAP_MIB = 1024;

type Options = {
  /** For the application's own data: the process may do all that the application may. */
  isTrusted?: boolean;
  /** For native code, which is bound by no permissions: finds the switches with which its modules load. */
  nativeSwitches?: () => Promise<string[]>;
  /** What the functions read outside the folder of the application. */
  readableFolder?: string;
};

const running = new Set<ChildProcess>();
// In the midst of a computation they would not notice that the application has ended.
process.once("exit", () => {
  for (const child of running) child.kill("SIGKILL");
});

const applicationFolder = fileURLToPath(new URL("../../", import.meta.url));

/**
 * Functions that run in a process of their own, so that long computations don't hold up the windows and foreign files do
 * no harm: unless it is trusted, the process reads nothing but the application's own files, and writes and sends nothing.
 * It starts with the first call, and anew after it has broken down.
 */
export class BackgroundCalls<Served extends Functions> {
  readonly #file: URL;
  readonly #options: Options;
  readonly #inode: number | undefined;
  /** In the order in which they are taken up. */
  readonly #calls = new Map<number, WaitingCall>();
  #worker: Worker | null = null;
  #nativeSwitches: string[] | null = null;
  #lastId = 0;
  #patience: NodeJS.Timeout | undefined;

  constructor(file: URL, options: Options = {}) {
    this.#file = file;
    this.#options = options;
    this.#inode = inodeOf(file);
  }

  /**
   * Fails with a `TimeoutError` when this call takes longer than `limitMs`: the worker is then ended, since nothing
   * else stops an endless computation.
   */
  call<Name extends keyof Served & string>(limitMs: number, name: Name, ...args: Parameters<Served[Name]>) {
    return new Promise<Awaited<ReturnType<Served[Name]>>>((resolve, reject) => {
      const waiting = { id: ++this.#lastId, name, args, limitMs, isTakenUp: false, resolve, reject };
      const { nativeSwitches } = this.#options;
      if (!nativeSwitches || this.#nativeSwitches) {
        this.#send(waiting);
        return;
      }
      nativeSwitches().then((switches) => {
        this.#nativeSwitches = switches;
        this.#send(waiting);
      }, reject);
    });
  }

  #send(waiting: WaitingCall) {
    // An installer has put another build here, whose functions need not be those that are called.
    if (!this.#worker && inodeOf(this.#file) !== this.#inode) {
      waiting.reject(new Error("Korvan обновлён — перезапустите приложение"));
      return;
    }
    this.#worker ??= this.#start();
    const call: Call = { id: waiting.id, name: waiting.name, args: waiting.args };
    void this.#worker.pipe.send(call);
    this.#calls.set(call.id, waiting);
    if (this.#calls.size === 1) this.#watch();
  }

  #start() {
    const child = spawn(
      process.execPath,
      [
        ...process.execArgv,
        ...(this.#options.isTrusted ? [] : restrictions(this.#options)),
        ...(this.#nativeSwitches ?? []),
        `--max-old-space-size=${MAX_HEAP_MIB}`,
        fileURLToPath(this.#file),
      ],
      { stdio: ["pipe", "pipe", "inherit"], windowsHide: true },
    );
    // When memory runs out, Linux ends this one first, and not a window with all that people do there.
    if (!this.#options.isTrusted) writeFile(`/proc/${child.pid}/oom_score_adj`, "1000", () => {});
    running.add(child);
    child.once("exit", () => running.delete(child));

    const worker: Worker = {
      process: child,
      sockets: [child.stdin, child.stdout].filter((stream) => stream instanceof Socket),
      pipe: new MessagePipe(child.stdout, child.stdin),
    };
    child.on("error", (error) => this.#breakDown(worker, error));
    child.on("exit", () => this.#breakDown(worker, new Error("Background worker ended")));
    this.#takeAnswers(worker).catch((error) => {
      // What is no answer came from native code, which writes where it likes.
      child.kill("SIGKILL");
      this.#breakDown(worker, error);
    });
    return worker;
  }

  async #takeAnswers(worker: Worker) {
    for await (const answer of worker.pipe.messages()) {
      const call = this.#calls.get(answer.id);
      if (this.#worker !== worker || !call) continue;
      const [current] = this.#calls.values();
      if ("isTakenUp" in answer) {
        call.isTakenUp = true;
      } else {
        this.#calls.delete(answer.id);
        if ("failure" in answer) call.reject(new Error(answer.failure));
        else call.resolve(answer.value as never);
      }
      if (call === current) this.#watch();
    }
  }

  #watch() {
    clearTimeout(this.#patience);
    const worker = this.#worker;
    if (!worker) return;
    const [current] = this.#calls.values();
    const limitMs = current?.isTakenUp ? current.limitMs : START_LIMIT_MS;
    this.#patience = setTimeout(
      () => {
        worker.process.kill("SIGKILL");
        this.#breakDown(worker, new DOMException("Background worker gave no answer", "TimeoutError"));
      },
      current ? limitMs : IDLE_LIMIT_MS,
    );
    // An idle worker must not keep the application alive.
    for (const handle of [worker.process, ...worker.sockets, this.#patience]) {
      if (current) handle.ref();
      else handle.unref();
    }
  }

  /** Only the call in hand is lost; a new worker takes up those behind it. */
  #breakDown(worker: Worker, error: unknown) {
    if (this.#worker !== worker) return;
    this.#worker = null;
    clearTimeout(this.#patience);
    const [current, ...others] = this.#calls.values();
    this.#calls.clear();
    current?.reject(error);
    for (const call of others) this.#send({ ...call, isTakenUp: false });
  }
}

const inodeOf = (file: URL) => statSync(file, { throwIfNoEntry: false })?.ino;

function restrictions({ nativeSwitches, readableFolder }: Options) {
  return [
    "--permission",
    `--allow-fs-read=${applicationFolder}`,
    ...(readableFolder ? [`--allow-fs-read=${readableFolder}`] : []),
    ...(nativeSwitches ? ["--allow-addons", "--disable-warning=PERM0001"] : []),
  ];
}

/** To be called in the worker's file: answers the calls of the `BackgroundCalls` that started it. */
export async function serveCalls(functions: Functions) {
  // The readers of foreign files complain of every oddity, and the standard output is for answers.
  Object.assign(console, { log() {}, info() {}, warn() {}, error() {} });
  const pipe = new MessagePipe<Call>(process.stdin, process.stdout);
  for await (const call of pipe.messages()) {
    // The answer to the call before must have left when the next computation begins.
    await setImmediate();
    await pipe.send({ id: call.id, isTakenUp: true });
    void serveCall(functions, call).then((answer) => pipe.send(answer));
  }
  // The application has ended.
  process.exit();
}

async function serveCall(functions: Functions, { id, name, args }: Call): Promise<Answer> {
  try {
    return { id, value: await functions[name]?.(...args) };
  } catch (error) {
    return { id, failure: error instanceof Error ? error.message : String(error) };
  }
}
