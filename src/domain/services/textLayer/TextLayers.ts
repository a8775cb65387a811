import { type ChildProcess, fork } from "node:child_process";
import { createQueue } from "../../utils/createQueue.ts";
import type { Extractors, ReaderAnswer, ReaderRequest } from "./textLayerProcess.ts";

const LOAD_TIMEOUT_MS = 30_000;
const READ_TIMEOUT_MS = 1_200;
const READ_TIMEOUT_MS_PER_MIB = 50;
const IDLE_MS = 5 * 60_000;
const MAX_HEAP_MIB = 1024;

/**
 * Reads the first text of files in a process of its own: a damaged file can keep a reader busy for ever or fill
 * all its memory, and neither may reach the windows. One file is read at a time.
 */
export class TextLayers {
  readonly #inTurn = createQueue();
  #reader: ChildProcess | null = null;
  #idleTimer: NodeJS.Timeout | undefined;

  /** Runs one of the extractors on a file; fails when the file keeps it from ending in time. */
  read<Name extends keyof Extractors>(
    name: Name,
    file: Parameters<Extractors[Name]>[0],
    options?: Parameters<Extractors[Name]>[1],
  ) {
    return this.#inTurn(async () => {
      clearTimeout(this.#idleTimer);
      try {
        await this.#ask({ step: "load", name }, LOAD_TIMEOUT_MS);
        const result = await this.#readFile(name, file, options);
        return result as Awaited<ReturnType<Extractors[Name]>>;
      } finally {
        this.#idleTimer = setTimeout(() => this.#endReader(), IDLE_MS).unref();
      }
    });
  }

  #readFile(name: keyof Extractors, file: string | Uint8Array, options?: object) {
    const timeoutMs = READ_TIMEOUT_MS + (READ_TIMEOUT_MS_PER_MIB * file.length) / 1024 ** 2;
    if (typeof file === "string") return this.#ask({ step: "read", name, file, options }, timeoutMs);
    const answer = this.#ask({ step: "read", name, file: { sizeBytes: file.length }, options }, timeoutMs);
    this.#reader?.stdin?.write(file);
    return answer;
  }

  async #ask(request: ReaderRequest, timeoutMs: number) {
    this.#reader ??= this.#startReader();
    const reader = this.#reader;
    const { promise, resolve, reject } = Promise.withResolvers<ReaderAnswer>();
    const fail = () => reject(new Error("The file keeps its reader from ending"));
    const timer = setTimeout(() => reader.kill("SIGKILL"), timeoutMs);
    reader.once("message", resolve).once("exit", fail).once("error", reject);
    // Only a file that is being read keeps the application from ending.
    reader.ref();
    try {
      reader.send(request);
      const answer = await promise;
      if ("error" in answer) throw new Error(answer.error);
      return answer.result;
    } finally {
      reader.unref();
      clearTimeout(timer);
      reader.off("message", resolve).off("exit", fail).off("error", reject);
    }
  }

  #endReader() {
    this.#reader?.kill();
    this.#reader = null;
  }

  #startReader() {
    const reader = fork(new URL("./textLayerProcess.ts", import.meta.url), {
      execArgv: [`--max-old-space-size=${MAX_HEAP_MIB}`],
      // The readers complain of every oddity in a file; what matters comes back as an answer.
      stdio: ["pipe", "ignore", "ignore", "ipc"],
    });
    // A reader that hangs in a file does not notice that the application has ended.
    const end = () => reader.kill("SIGKILL");
    const forget = () => {
      process.off("exit", end);
      if (this.#reader === reader) this.#reader = null;
    };
    process.once("exit", end);
    reader.once("exit", forget).on("error", forget);
    // The file that was being written when the reader ended is reported by the end itself.
    reader.stdin?.on("error", () => {});
    reader.unref();
    reader.channel?.unref();
    return reader;
  }
}
