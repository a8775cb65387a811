import { BackgroundCalls } from "../../../platform/BackgroundCalls.ts";
import { createQueue } from "../../utils/createQueue.ts";
import type { Extractors, TextLayerProcess } from "./textLayerProcess.ts";

/** Of larger ones the reader tells nothing, so nobody needs to read them for it. */
export const MAX_PDF_BYTES = 32 * 1024 ** 2;

const LOAD_LIMIT_MS = 30_000;
/** Sound files take a tenth of a second, on a busy machine ten times as long. */
const READ_LIMIT_MS = 5_000;
const READ_LIMIT_MS_PER_MIB = 250;
/** Old Excel files are read as a whole, however few rows are wanted. */
const XLS_LIMIT_MS_PER_MIB = 1_000;

/**
 * Reads the first text of files in a process of its own: a damaged file can keep a reader busy for ever or fill
 * all its memory, and neither may reach the windows. One file is read at a time.
 */
export class TextLayers {
  readonly #reader = new BackgroundCalls<TextLayerProcess>(new URL("textLayerProcess.ts", import.meta.url));
  readonly #inTurn = createQueue();

  /** Runs one of the extractors on a file; fails when the file keeps it from ending in time. */
  read<Name extends keyof Extractors>(
    name: Name,
    file: Parameters<Extractors[Name]>[0],
    options?: Parameters<Extractors[Name]>[1],
  ) {
    return this.#inTurn(async () => {
      // Loading a reader takes nothing of the time that a file is given.
      await this.#reader.call(LOAD_LIMIT_MS, "load", name);
      const limitPerMib = name === "extractXlsPages" ? XLS_LIMIT_MS_PER_MIB : READ_LIMIT_MS_PER_MIB;
      const limitMs = READ_LIMIT_MS + (limitPerMib * file.length) / 1024 ** 2;
      const result = await this.#reader.call(limitMs, "extract", name, file, options);
      return result as Awaited<ReturnType<Extractors[Name]>>;
    });
  }
}
