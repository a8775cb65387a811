import { LRUCache } from "lru-cache";
import type { PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { createQueue } from "../../domain/utils/createQueue.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { DeskPage } from "./pageList.ts";
import { loadPdfDocument, pdfRender } from "./pdfRender.ts";

export type PagePictures = ReturnType<typeof createPagePictures>;

/** The width of the pictures that photos come with. */
export const THUMB_WIDTH = 200;

/** A page that takes longer has upset the reader, and others wait behind it. */
const DRAW_LIMIT_MS = 30_000;
const MAX_OPEN_BYTES = 100 * 1024 ** 2;
const MAX_PICTURE_BYTES = 64 * 1024 ** 2;

/** Shows pages of chosen files. Each file is read once, as long as it is not too large to be kept. */
export function createPagePictures() {
  const pdfs = new LRUCache<string, PDFDocumentProxy>({
    maxSize: MAX_OPEN_BYTES,
    dispose: (pdf) => void pdf.loadingTask.destroy(),
  });
  const pictures = new LRUCache<string, string>({
    maxSize: MAX_PICTURE_BYTES,
    sizeCalculation: ({ length }) => length,
  });
  /** Each new try would hold up the other pages. */
  const undrawable = new Set<string>();
  // Also keeps a PDF open until its page is drawn.
  const inTurn = createQueue();

  async function openPdf(path: string) {
    const open = pdfs.get(path);
    if (open) return open;
    const { data, size } = await callDomain("docs.readFileBase64", { path });
    const pdf = await loadPdfDocument(data);
    pdfs.set(path, pdf, { size: Math.min(size, MAX_OPEN_BYTES) });
    return pdf;
  }

  async function draw(page: DeskPage, width: number) {
    if (page.kind === "pdf") return pdfRender(await openPdf(page.path), page.pageNumber, width);
    const { data } = await callDomain("docs.readFileBase64", { path: page.path });
    return `data:image/${page.ext === "png" ? "png" : "jpeg"};base64,${data}`;
  }

  return {
    /** The address of a picture at least that wide; null when there is none. It is not turned. */
    async mergePageImage(page: DeskPage, width: number) {
      if (page.thumb && width <= THUMB_WIDTH) return page.thumb;
      const key = `${page.path}|${page.pageNumber}|${width}`;
      return inTurn(async () => {
        const known = pictures.get(key);
        if (known || undrawable.has(key)) return known ?? null;
        const limit = new Promise<null>((resolve) => setTimeout(resolve, DRAW_LIMIT_MS, null));
        // A page without a picture can still be put into the document.
        const picture = await Promise.race([draw(page, width).catch(() => null), limit]);
        if (picture) {
          pictures.set(key, picture);
        } else {
          undrawable.add(key);
          // The reader would go on with the page, and fill the memory. For the others the file is opened anew.
          pdfs.delete(page.path);
        }
        return picture;
      });
    },

    /** Closes all files; those that are asked for later are read anew. */
    forget() {
      pdfs.clear();
      pictures.clear();
      undrawable.clear();
    },
  };
}
