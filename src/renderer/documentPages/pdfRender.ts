import type { PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import workerUrl from "pdfjs-dist/legacy/build/pdf.worker.min.mjs?url";
import { errorMessage } from "../../domain/utils/errorMessage.ts";

const MAX_SCALE = 4;
/** The largest plans have 279 million; each takes several bytes. A file of some kilobytes can claim any number. */
const MAX_IMAGE_PIXELS = 300_000_000;
/** Larger pictures are made smaller as soon as they are read; no page is drawn so large that this could be seen. */
const MAX_KEPT_IMAGE_BYTES = 64 * 1024 ** 2;

/** What reads the files that are opened with it. Only `terminate` stops it in the midst of a page. */
export const startPdfReader = () => new Worker(workerUrl, { type: "module" });

/** Opens a PDF as far as that goes without a password. Whoever opens it also destroys it. */
export async function loadPdfDocument(base64: string, reader: Worker) {
  // Comes only with the first PDF: the window opens sooner without it.
  const { getDocument, PDFWorker } = await import("pdfjs-dist/legacy/build/pdf.mjs");
  const file = getDocument({
    worker: PDFWorker.create({ port: reader }),
    data: Uint8Array.fromBase64(base64),
    cMapUrl: "/pdf/cmaps/",
    standardFontDataUrl: "/pdf/standard_fonts/",
    wasmUrl: "/pdf/wasm/",
    // The pages may compile no code of their own.
    useWasm: false,
    maxImageSize: MAX_IMAGE_PIXELS,
    canvasMaxAreaInBytes: MAX_KEPT_IMAGE_BYTES,
  });
  return file.promise.catch((error) => {
    // The reader would keep the file.
    void file.destroy();
    throw error;
  });
}

/** Draws a page, counted from 1, as a PNG of that width; null when it can't be drawn. */
export async function pdfRender(pdf: PDFDocumentProxy, pageNumber: number, width: number) {
  try {
    const page = await pdf.getPage(pageNumber);
    const scale = Math.min(MAX_SCALE, width / page.getViewport({ scale: 1 }).width);
    const viewport = page.getViewport({ scale });
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.floor(viewport.width));
    canvas.height = Math.max(1, Math.floor(viewport.height));
    await page.render({ canvas, viewport, background: "#ffffff" }).promise.finally(() => page.cleanup());
    return canvas.toDataURL("image/png");
  } catch (error) {
    console.warn("[pdfRender] страница не отрендерилась:", pageNumber, errorMessage(error));
    return null;
  }
}
