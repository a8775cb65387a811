import { parentPort, Worker } from "node:worker_threads";

// biome-ignore lint/suspicious/noExplicitAny: every function is welcome here, whatever it takes
type Functions = Record<string, (...args: any[]) => unknown>;
type Call = { id: number; name: string; args: unknown[] };
type Answer = { id: number; value: unknown } | { id: number; error: unknown };
type WaitingCall = Call & {
  limitMs: number;
  resolve: (value: never) => void;
  reject: (error: unknown) => void;
};

/** The id of the thread's first sign of life; those of calls begin at 1. */
const STARTED = 0;
const START_LIMIT_MS = 60_000;

/**
 * Functions that run in a thread of their own, so that long computations don't hold up the windows.
 * The thread starts with the first call, and anew after it has broken down.
 */
export class WorkerThread<Served extends Functions> {
  readonly #file: URL;
  /** In the order in which the thread takes them up. */
  readonly #calls = new Map<number, WaitingCall>();
  #worker: Worker | null = null;
  #hasStarted = false;
  #lastId = STARTED;
  #patience: NodeJS.Timeout | undefined;

  constructor(file: URL) {
    this.#file = file;
  }

  /**
   * Fails with a `TimeoutError` when the thread works on this call for longer than `limitMs`: the thread is then
   * ended, since nothing else stops an endless computation.
   */
  call<Name extends keyof Served & string>(limitMs: number, name: Name, ...args: Parameters<Served[Name]>) {
    return new Promise<Awaited<ReturnType<Served[Name]>>>((resolve, reject) => {
      this.#send({ id: ++this.#lastId, name, args, limitMs, resolve, reject });
    });
  }

  #send(call: WaitingCall) {
    this.#worker ??= this.#start();
    this.#worker.postMessage({ id: call.id, name: call.name, args: call.args } satisfies Call);
    this.#calls.set(call.id, call);
    if (this.#calls.size === 1) this.#watch();
  }

  #start() {
    const worker = new Worker(this.#file);
    this.#hasStarted = false;
    worker.on("message", (answer: Answer) => {
      if (this.#worker !== worker) return;
      this.#hasStarted = true;
      const call = this.#calls.get(answer.id);
      this.#calls.delete(answer.id);
      this.#watch();
      if ("error" in answer) call?.reject(answer.error);
      else call?.resolve(answer.value as never);
    });
    worker.on("error", (error) => this.#breakDown(worker, error));
    worker.on("exit", () => this.#breakDown(worker, new Error("Worker thread ended")));
    return worker;
  }

  #watch() {
    clearTimeout(this.#patience);
    const worker = this.#worker;
    const [current] = this.#calls.values();
    if (!worker || !current) {
      // An idle thread must not keep the process alive.
      worker?.unref();
      return;
    }
    worker.ref();
    this.#patience = setTimeout(
      () => {
        void worker.terminate();
        this.#breakDown(worker, new DOMException("Worker thread gave no answer", "TimeoutError"));
      },
      this.#hasStarted ? current.limitMs : START_LIMIT_MS,
    );
  }

  /** Only the call in hand is lost; a new thread takes up those behind it. */
  #breakDown(worker: Worker, error: unknown) {
    if (this.#worker !== worker) return;
    this.#worker = null;
    clearTimeout(this.#patience);
    const [current, ...others] = this.#calls.values();
    this.#calls.clear();
    current?.reject(error);
    for (const call of others) this.#send(call);
  }
}

/** To be called in the thread's file: answers the calls of the `WorkerThread` that started it. */
export function serveCalls(functions: Functions) {
  parentPort?.postMessage({ id: STARTED, value: null } satisfies Answer);
  parentPort?.on("message", async ({ id, name, args }: Call) => {
    try {
      const value = await functions[name]?.(...args);
      // Bytes are handed over, since a copy of a large file would hold up the windows.
      const handedOver =
        value instanceof Uint8Array && value.buffer instanceof ArrayBuffer ? [value.buffer] : [];
      parentPort?.postMessage({ id, value } satisfies Answer, handedOver);
    } catch (error) {
      parentPort?.postMessage({ id, error } satisfies Answer);
    }
  });
}
