import { type EmbeddedFont, ops, PDF, type PDFPage, type PdfRef, PdfString } from "@libpdf/core";
import type { OcrLine } from "../../utils/ocrLine.ts";
import { drawFormValues } from "./drawFormValues.ts";
import { loadPdf } from "./loadPdf.ts";
import { embedSearchableFont, writableText } from "./searchableFont.ts";

type ImagePage = {
  kind: "image";
  bytes: Uint8Array;
  /** The picture's format, "png", "jpg" or "jpeg". */
  ext: string;
  /** Clockwise degrees, added to the page's own rotation. */
  rotation?: number;
  /** In the pixels of this very picture. */
  ocrLines?: OcrLine[] | null;
};

export type PdfPage = {
  kind: "pdf";
  /** The whole source file. Pages of one file share one object, so that it is parsed only once. */
  bytes: Uint8Array;
  /** Counted from 1. */
  pageNumber?: number;
  rotation?: number;
};

export type MergePageSpec = ImagePage | PdfPage;

const IMAGE_EXTS = ["png", "jpg", "jpeg"];
/** An A3 page at 600 dots per inch has 70 million; unpacked, each takes several bytes. */
const MAX_PNG_PIXELS = 100_000_000;
const PNG_SIGNATURE = 0x89504e47;
const QUARTER_TURNS = [0, 90, 180, 270] as const;
const INVISIBLE_TEXT = 3;
/** What a page can leave to the chapters around it, which may lie in each other this deep. */
const INHERITED_ENTRIES = ["Resources", "MediaBox", "CropBox", "Rotate"];
const MAX_CHAPTER_DEPTH = 100;

/** One PDF of all pages in their order. Recognised lines become invisible text at their places. */
export async function buildMergedPdf({ pages }: { pages: MergePageSpec[] }) {
  if (pages.length === 0) throw new Error("Merge: нет страниц");
  const document = PDF.create();
  document.setMetadata({ title: "", author: "", creator: "Korvan", producer: "Korvan" });
  const hasText = pages.some((page) => page.kind === "image" && page.ocrLines?.length);
  const font = hasText ? await embedSearchableFont(document) : null;

  const present: MergePageSpec[] = await addPdfPages(document, pages);
  for (const [position, page] of pages.entries()) {
    if (page.kind === "pdf") {
      const copiedTo = present.indexOf(page, position);
      document.movePage(copiedTo, position);
      present.splice(copiedTo, 1);
    } else if (page.kind === "image" && IMAGE_EXTS.includes(page.ext.toLowerCase())) {
      addImagePage(document, page, { position, font });
    } else {
      const { kind, ext = "" }: { kind: string; ext?: string } = page;
      throw new Error(`Merge: неподдерживаемая страница (${kind} ${ext})`);
    }
    present.splice(position, 0, page);
    turnPage(document.getPage(position), page.rotation);
  }
  return document.save({ subsetFonts: true });
}

/**
 * Copies all pages of a source at once: what they have in common, such as fonts, is then copied once too. Answers the
 * pages in the order in which they stand in the document for now.
 */
async function addPdfPages(document: PDF, pages: MergePageSpec[]) {
  const bySource = Map.groupBy(
    pages.filter((page) => page.kind === "pdf"),
    (page) => page.bytes,
  );
  for (const [bytes, wanted] of bySource) {
    const source = await loadPdf(bytes);
    await drawFormValues(source);
    const lastIndex = source.getPageCount() - 1;
    const indices = wanted.map(({ pageNumber }) => Math.min(Math.max(0, (pageNumber || 1) - 1), lastIndex));
    for (const index of new Set(indices)) ownInheritedEntries(source, source.getPage(index));
    await document.copyPagesFrom(source, indices);
  }
  return [...bySource.values()].flat();
}

/** The library copies what a page inherits twice, the second time from the wrong place. */
function ownInheritedEntries(source: PDF, page: PDFPage | null) {
  const lookUp = (ref: PdfRef) => source.getObject(ref);
  for (const name of INHERITED_ENTRIES) {
    let owner = page?.dict;
    for (let depth = 0; owner && !owner.has(name) && depth < MAX_CHAPTER_DEPTH; depth += 1) {
      owner = owner.getDict("Parent", lookUp);
    }
    const value = owner?.get(name);
    if (value) page?.dict.set(name, value);
  }
}

function addImagePage(
  document: PDF,
  { bytes, ext, ocrLines }: ImagePage,
  { position, font }: { position: number; font: EmbeddedFont | null },
) {
  const image = embedImage(document, bytes, ext.toLowerCase());
  const { width, height } = image;
  const page = document.addPage({ width, height, insertAt: position });
  page.drawImage(image, { x: 0, y: 0, width, height });
  if (font && ocrLines?.length) drawInvisibleLines(page, font, ocrLines);
}

function embedImage(document: PDF, bytes: Uint8Array, ext: string) {
  if (ext === "png" && pngPixels(bytes) > MAX_PNG_PIXELS) {
    throw new Error("Merge: изображение слишком большое");
  }
  try {
    // A JPEG stays packed.
    return ext === "png" ? document.embedPng(bytes) : document.embedJpeg(bytes);
  } catch (cause) {
    throw new Error(`Merge: изображение повреждено или это не ${ext}`, { cause });
  }
}

/** What the header of a PNG says; 0 for other files. */
function pngPixels({ buffer, byteOffset, byteLength }: Uint8Array) {
  const header = new DataView(buffer, byteOffset, Math.min(24, byteLength));
  if (byteLength < 24 || header.getUint32(0) !== PNG_SIGNATURE) return 0;
  return header.getUint32(16) * header.getUint32(20);
}

/** Each line is as wide as it is in the picture, so that a selected word is the word that one sees. */
function drawInvisibleLines(page: PDFPage, font: EmbeddedFont, lines: OcrLine[]) {
  const fontName = page.registerFont(font);
  const operators = lines.flatMap(({ text, frame }) => {
    const writable = writableText(font, text);
    if (!writable || !frame.width || !frame.height) return [];
    const size = Math.max(4, Math.min(28, 0.8 * frame.height));
    // PDF counts from the bottom of the page.
    const baseline = Math.max(0, page.height - frame.y - frame.height);
    return [
      ops.beginText(),
      ops.setTextRenderMode(INVISIBLE_TEXT),
      ops.setFont(fontName, size),
      ops.setHorizontalScale((100 * frame.width) / font.widthOfTextAtSize(writable, size)),
      ops.moveText(frame.x, baseline),
      ops.showText(glyphsOf(font, writable)),
      ops.endText(),
    ];
  });
  page.drawOperators(operators);
}

function glyphsOf(font: EmbeddedFont, text: string) {
  const glyphs = font.encodeTextToGids(text);
  return PdfString.fromBytes(Uint8Array.from(glyphs.flatMap((glyph) => [glyph >> 8, glyph & 0xff])));
}

function turnPage(page: PDFPage | null, rotation = 0) {
  if (page && rotation) page.setRotation(QUARTER_TURNS[((page.rotation + rotation) / 90) % 4] ?? 0);
}
