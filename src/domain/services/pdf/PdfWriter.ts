import { readFile } from "node:fs/promises";
import { BackgroundCalls } from "../../../platform/BackgroundCalls.ts";
import type { MergePageSpec, PdfPage } from "./buildMergedPdf.ts";
import type { PdfProcess } from "./pdfProcess.ts";

/** A page of a PDF on the disk, which is read once however many of its pages are wanted. */
export type PdfFilePage = Omit<PdfPage, "bytes"> & { path: string };

const MERGE_LIMIT_MS = 180_000;

/** The only place that writes PDF files. It works in a process of its own. */
export class PdfWriter {
  readonly #process = new BackgroundCalls<PdfProcess>(new URL("pdfProcess.ts", import.meta.url));

  /** One PDF of photos and pages of other PDFs, with the recognised text of the photos as invisible text. */
  async buildMergedPdf({ pages }: { pages: (MergePageSpec | PdfFilePage)[] }) {
    const files = new Map<string, Promise<Uint8Array>>();
    const specs = await Promise.all(
      pages.map(async (page): Promise<MergePageSpec> => {
        if (!("path" in page)) return page;
        const { path, ...spec } = page;
        const file = files.get(path) ?? readFile(path);
        files.set(path, file);
        return { ...spec, bytes: await file };
      }),
    );
    // Damaged sources show here, within the short limit for reading.
    const sources = new Set(specs.filter((page) => page.kind === "pdf").map((page) => page.bytes));
    for (const bytes of sources) await this.countPages(bytes);
    return this.#process.call(MERGE_LIMIT_MS, "buildMergedPdf", { pages: specs });
  }

  /** Fails with a reason in Russian when the file is damaged or can't be read without a password. */
  async countPages(bytes: Uint8Array) {
    return this.#process.call(readingLimitMs(bytes), "countPages", bytes).catch(explainTimeout);
  }

  /** The same file with another title; all its other properties stay. Fails for protected and signed files. */
  async writeTitle(bytes: Uint8Array, title: string) {
    return this.#process.call(readingLimitMs(bytes), "writeTitle", bytes, title).catch(explainTimeout);
  }
}

/** Sound files take a tenth of this; on some damaged ones the reader would search for hours. */
function readingLimitMs(bytes: Uint8Array) {
  return 2000 + bytes.length / 4000;
}

function explainTimeout(error: unknown): never {
  const isTimeout = error instanceof DOMException && error.name === "TimeoutError";
  throw isTimeout ? new Error("файл повреждён", { cause: error }) : error;
}
