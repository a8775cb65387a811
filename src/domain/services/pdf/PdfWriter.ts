import { BackgroundCalls } from "../../../platform/BackgroundCalls.ts";
import type { MergePageSpec } from "./buildMergedPdf.ts";
import type { PdfThread } from "./pdfThread.ts";

const MERGE_LIMIT_MS = 180_000;

/** The only place that writes PDF files. It works in a thread of its own. */
export class PdfWriter {
  readonly #thread = new BackgroundCalls<PdfThread>(new URL("pdfThread.ts", import.meta.url), {
    place: "thread",
  });

  /** One PDF of photos and pages of other PDFs, with the recognised text of the photos as invisible text. */
  async buildMergedPdf({ pages }: { pages: MergePageSpec[] }) {
    // Damaged sources show here, within the short limit for reading.
    const sources = new Set(pages.filter((page) => page.kind === "pdf").map((page) => page.bytes));
    for (const bytes of sources) await this.countPages(bytes);
    return this.#thread.call(MERGE_LIMIT_MS, "buildMergedPdf", { pages });
  }

  /** Fails with a reason in Russian when the file is damaged or can't be read without a password. */
  async countPages(bytes: Uint8Array) {
    return this.#thread.call(readingLimitMs(bytes), "countPages", bytes).catch(explainTimeout);
  }

  /** The same file with another title; all its other properties stay. Fails for protected and signed files. */
  async writeTitle(bytes: Uint8Array, title: string) {
    return this.#thread.call(readingLimitMs(bytes), "writeTitle", bytes, title).catch(explainTimeout);
  }
}

/** Sound files take a tenth of this; on some damaged ones the reader would search for hours. */
function readingLimitMs(bytes: Uint8Array) {
  return 1000 + bytes.length / 4000;
}

function explainTimeout(error: unknown): never {
  const isTimeout = error instanceof DOMException && error.name === "TimeoutError";
  throw isTimeout ? new Error("файл повреждён", { cause: error }) : error;
}
