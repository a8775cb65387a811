import { LRUCache } from "lru-cache";
import type { PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { createQueue } from "../../domain/utils/createQueue.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { type DeskPage, isDamagedPhoto } from "./pageList.ts";
import { loadPdfDocument, pdfRender, startPdfReader } from "./pdfRender.ts";

export type PagePictures = ReturnType<typeof createPagePictures>;

/** The width of the pictures that photos come with. */
export const THUMB_WIDTH = 200;

/** The largest files take 7 seconds. */
const OPEN_LIMIT_MS = 30_000;
/** A page that takes longer has upset the reader, and others wait behind it. */
const DRAW_LIMIT_MS = 15_000;
/** For a reader to give back what its files took, such as fonts. */
const CLOSE_LIMIT_MS = 1000;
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
  /** Pages and whole files. Each new try would hold up the other pages, in whatever width. */
  const undrawable = new Set<string>();
  // Also keeps a PDF open until its page is drawn.
  const inTurn = createQueue();
  /** Shared with nobody, since a page can keep it busy until it is ended. */
  let reader: Worker | null = null;

  /** Its files are opened anew in the next one. */
  function endReader() {
    pdfs.clear();
    setTimeout((ended) => ended?.terminate(), CLOSE_LIMIT_MS, reader);
    reader = null;
  }

  async function openPdf(path: string) {
    const open = pdfs.get(path);
    if (open) return open;
    reader ??= startPdfReader();
    const ownReader = reader;
    const { data, size } = await callDomain("docs.readFileBase64", { path });
    const pdf = await loadPdfDocument(data, ownReader).catch(() => null);
    // Of a file that took too long the reader has been ended.
    if (pdf && reader === ownReader) pdfs.set(path, pdf, { size: Math.min(size, MAX_OPEN_BYTES) });
    return pdf;
  }

  async function draw(page: DeskPage, width: number) {
    if (page.kind === "pdf") {
      const pdf = await Promise.race([openPdf(page.path), undefinedAfter(OPEN_LIMIT_MS)]);
      if (!pdf) undrawable.add(page.path);
      const drawing = pdf && pdfRender(pdf, page.pageNumber, width);
      const picture = await Promise.race([drawing, undefinedAfter(DRAW_LIMIT_MS)]);
      // It took too long. Nothing else keeps the reader from going on, and filling the memory.
      if (picture === undefined) endReader();
      return picture;
    }
    const { data } = await callDomain("docs.readFileBase64", { path: page.path });
    return `data:image/${page.ext === "png" ? "png" : "jpeg"};base64,${data}`;
  }

  return {
    /**
     * The address of a picture at least that wide; null when there is none. It is not turned. Fails with a sentence for the
     * user when the file can't be read.
     */
    async mergePageImage(page: DeskPage, width: number) {
      if (page.thumb && width <= THUMB_WIDTH) return page.thumb;
      // The browser would show what is left of it.
      if (isDamagedPhoto(page)) return null;
      const pageKey = `${page.path}|${page.pageNumber}`;
      const key = `${pageKey}|${width}`;
      return inTurn(async () => {
        const known = pictures.get(key);
        if (known || undrawable.has(page.path) || undrawable.has(pageKey)) return known ?? null;
        let picture = await draw(page, width);
        // A minimised window draws nothing, however long it is given.
        while (picture === undefined && document.hidden) {
          await new Promise((resolve) =>
            document.addEventListener("visibilitychange", resolve, { once: true }),
          );
          picture = await draw(page, width);
        }
        if (picture) pictures.set(key, picture);
        else undrawable.add(pageKey);
        return picture ?? null;
      });
    },

    /** Closes all files; those that are asked for later are read anew. */
    forget() {
      // The page in hand is given up at once.
      pdfs.clear();
      void inTurn(async () => {
        endReader();
        pictures.clear();
        undrawable.clear();
      });
    },
  };
}

const undefinedAfter = (limitMs: number) =>
  new Promise<undefined>((resolve) => setTimeout(resolve, limitMs, undefined));
