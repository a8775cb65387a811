import { type ChildProcess, fork } from "node:child_process";
import { setImmediate } from "node:timers/promises";
import { parentPort, Worker } from "node:worker_threads";

// biome-ignore lint/suspicious/noExplicitAny: every function is welcome here, whatever it takes
type Functions = Record<string, (...args: any[]) => unknown>;
type Call = { id: number; name: string; args: unknown[] };
type Answer = { id: number; value: unknown } | { id: number; failure: string };
type WaitingCall = Call & {
  limitMs: number;
  resolve: (value: never) => void;
  reject: (error: unknown) => void;
};

/** The id of the first sign of life; those of calls begin at 1. */
const STARTED = 0;
const START_LIMIT_MS = 60_000;
/** Models and files in the memory of an idle worker are worth the moment that a new start takes. */
const IDLE_LIMIT_MS = 5 * 60_000;
/** A damaged file can make its reader ask for any amount of memory. */
const MAX_HEAP_MIB = 1024;

/**
 * Functions that run in a thread or process of their own, so that long computations don't hold up the windows.
 * It starts with the first call, and anew after it has broken down.
 *
 * A thread takes over large files quickly. Native code that must not be interrupted needs a process: ending a thread
 * in the midst of it would end the application.
 */
export class BackgroundCalls<Served extends Functions> {
  readonly #file: URL;
  readonly #place: "thread" | "process";
  /** In the order in which they are taken up. */
  readonly #calls = new Map<number, WaitingCall>();
  #worker: Worker | ChildProcess | null = null;
  #hasStarted = false;
  #lastId = STARTED;
  #patience: NodeJS.Timeout | undefined;

  constructor(file: URL, { place }: { place: "thread" | "process" }) {
    this.#file = file;
    this.#place = place;
  }

  /**
   * Fails with a `TimeoutError` when this call takes longer than `limitMs`: the worker is then ended, since nothing
   * else stops an endless computation.
   */
  call<Name extends keyof Served & string>(limitMs: number, name: Name, ...args: Parameters<Served[Name]>) {
    return new Promise<Awaited<ReturnType<Served[Name]>>>((resolve, reject) => {
      this.#send({ id: ++this.#lastId, name, args, limitMs, resolve, reject });
    });
  }

  #send(waiting: WaitingCall) {
    this.#worker ??= this.#start();
    const call: Call = { id: waiting.id, name: waiting.name, args: waiting.args };
    if (this.#worker instanceof Worker) this.#worker.postMessage(call);
    else this.#worker.send(call);
    this.#calls.set(call.id, waiting);
    if (this.#calls.size === 1) this.#watch();
  }

  #start() {
    const worker = this.#place === "thread" ? new Worker(this.#file) : startProcess(this.#file);
    this.#hasStarted = false;
    worker.on("message", (answer: Answer) => {
      if (this.#worker !== worker) return;
      this.#hasStarted = true;
      const call = this.#calls.get(answer.id);
      this.#calls.delete(answer.id);
      this.#watch();
      if ("failure" in answer) call?.reject(new Error(answer.failure));
      else call?.resolve(answer.value as never);
    });
    worker.on("error", (error) => this.#breakDown(worker, error));
    worker.on("exit", () => this.#breakDown(worker, new Error("Background worker ended")));
    return worker;
  }

  #watch() {
    clearTimeout(this.#patience);
    const worker = this.#worker;
    if (!worker) return;
    const [current] = this.#calls.values();
    const limitMs = this.#hasStarted ? current?.limitMs : START_LIMIT_MS;
    this.#patience = setTimeout(() => {
      if (worker instanceof Worker) void worker.terminate();
      else worker.kill("SIGKILL");
      this.#breakDown(worker, new DOMException("Background worker gave no answer", "TimeoutError"));
    }, limitMs ?? IDLE_LIMIT_MS);
    if (current) {
      worker.ref();
    } else {
      // An idle worker must not keep the application alive.
      worker.unref();
      this.#patience.unref();
    }
  }

  /** Only the call in hand is lost; a new worker takes up those behind it. */
  #breakDown(worker: Worker | ChildProcess, error: unknown) {
    if (this.#worker !== worker) return;
    this.#worker = null;
    clearTimeout(this.#patience);
    const [current, ...others] = this.#calls.values();
    this.#calls.clear();
    current?.reject(error);
    for (const call of others) this.#send(call);
  }
}

function startProcess(file: URL) {
  const child = fork(file, {
    serialization: "advanced",
    execArgv: [...process.execArgv, `--max-old-space-size=${MAX_HEAP_MIB}`],
  });
  child.channel?.unref();
  // In the midst of a computation it would not notice that the application has ended.
  const end = () => child.kill("SIGKILL");
  process.once("exit", end);
  child.once("exit", () => process.off("exit", end));
  return child;
}

/** To be called in the worker's file: answers the calls of the `BackgroundCalls` that started it. */
export function serveCalls(functions: Functions) {
  const answer = (answer: Answer, handedOver: ArrayBuffer[] = []) => {
    if (parentPort) parentPort.postMessage(answer, handedOver);
    // Without a receiver the application has ended, and this process ends as well.
    else process.send?.(answer, () => {});
  };
  (parentPort ?? process).on("message", async ({ id, name, args }: Call) => {
    // Calls can arrive together; the answer to one must be on its way before the next computation begins.
    await setImmediate();
    try {
      const value = await functions[name]?.(...args);
      // Bytes are handed over, since a copy of a large file would hold up the windows.
      const isFile = value instanceof Uint8Array && value.buffer instanceof ArrayBuffer;
      answer({ id, value }, isFile ? [value.buffer as ArrayBuffer] : []);
    } catch (error) {
      answer({ id, failure: error instanceof Error ? error.message : String(error) });
    }
  });
  answer({ id: STARTED, value: null });
}
