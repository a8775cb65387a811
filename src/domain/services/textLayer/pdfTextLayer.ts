import { getDocument, type PDFDocumentProxy, VerbosityLevel } from "pdfjs-dist/legacy/build/pdf.mjs";
// Loaded together with the reader, which would otherwise fetch it while the first file waits.
import "pdfjs-dist/legacy/build/pdf.worker.mjs";
import { itemsToLines } from "./itemsToLines.ts";
import { cutMetaTitle } from "./metaTitle.ts";
import { MAX_PDF_BYTES } from "./TextLayers.ts";

/** Blank pages before the text are passed over, but not without end. */
const PAGES_READ_PER_PAGE_WANTED = 3;

/** The lines of the first pages that have any, and the title that the document's author gave it. */
export async function extractPdfTextAndMeta(bytes: Uint8Array, { maxPages = 2, maxLinesPerPage = 40 } = {}) {
  if (!isReadable(bytes)) return { pages: [], metaTitle: "" };
  return withDocument(bytes, async (document) => {
    const physLimit = PAGES_READ_PER_PAGE_WANTED * maxPages;
    const pages = await readPages(document, { physLimit, maxPages, maxLinesPerPage });
    return { pages: pages.map(({ lines }) => lines), metaTitle: await readMetaTitle(document) };
  });
}

/** The lines of the first pages that have any, with the number of each page in the file. */
export async function extractPdfTextPagesByPhysical(
  bytes: Uint8Array,
  { maxGroups = 2, physLimit = 6, maxLinesPerPage = 40 } = {},
) {
  if (!isReadable(bytes)) return [];
  return withDocument(bytes, (document) =>
    readPages(document, { physLimit, maxPages: maxGroups, maxLinesPerPage }),
  );
}

function isReadable({ length }: Uint8Array) {
  return length > 0 && length <= MAX_PDF_BYTES;
}

async function withDocument<Result>(
  bytes: Uint8Array,
  read: (document: PDFDocumentProxy) => Promise<Result>,
) {
  const loading = getDocument({
    // The reader takes the memory over that it is given.
    data: new Uint8Array(bytes),
    disableFontFace: true,
    useSystemFonts: false,
    // Formulas inside the document are interpreted, never compiled.
    useWasm: false,
    verbosity: VerbosityLevel.ERRORS,
  });
  try {
    return await read(await loading.promise);
  } finally {
    await loading.destroy();
  }
}

async function readPages(
  document: PDFDocumentProxy,
  { physLimit, maxPages, maxLinesPerPage }: { physLimit: number; maxPages: number; maxLinesPerPage: number },
) {
  const pages: { pageNo: number; lines: string[] }[] = [];
  const lastPage = Math.min(document.numPages, physLimit);
  for (let pageNo = 1; pageNo <= lastPage && pages.length < maxPages; pageNo += 1) {
    const lines = (await docPageLines(document, pageNo)).slice(0, maxLinesPerPage);
    if (lines.length > 0) pages.push({ pageNo, lines });
  }
  return pages;
}

async function docPageLines(document: PDFDocumentProxy, pageNo: number) {
  const page = await document.getPage(pageNo);
  try {
    const { items } = await page.getTextContent();
    return itemsToLines(items.filter((item) => "str" in item));
  } finally {
    page.cleanup();
  }
}

async function readMetaTitle(document: PDFDocumentProxy) {
  try {
    const { info } = await document.getMetadata();
    const title = "Title" in info && typeof info.Title === "string" ? cutMetaTitle(info.Title) : "";
    return title.length > 1 ? title : "";
  } catch {
    // The pages are worth more than the title, which damaged files often lack.
    return "";
  }
}
