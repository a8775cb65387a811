import { readFile } from "node:fs/promises";
import { join } from "node:path";
import * as fontkit from "@cantoo/fontkit";
import { degrees, PDFDocument, type PDFFont, type PDFPage } from "@cantoo/pdf-lib";
import { resourcesBase } from "../../../platform/resourcesBase.ts";
import type { OcrLine } from "../../utils/ocrLine.ts";
import { loadPdf } from "./loadPdf.ts";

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

type PdfPage = {
  kind: "pdf";
  /** The whole source file. Pages of one file share one object, so that it is parsed only once. */
  bytes: Uint8Array;
  /** Counted from 1. */
  pageNumber?: number;
  rotation?: number;
};

export type MergePageSpec = ImagePage | PdfPage;

const IMAGE_EXTS = ["png", "jpg", "jpeg"];
/** The tag in front of the name tells readers that the file holds only some of the font's letters. */
const FONT_NAME = "KORVAN+NotoSans-Regular";

/** One PDF of all pages in their order. Recognised lines become invisible text at their places. */
export async function buildMergedPdf({ pages }: { pages: MergePageSpec[] }) {
  if (pages.length === 0) throw new Error("Merge: нет страниц");
  const document = await PDFDocument.create();
  const hasText = pages.some((page) => page.kind === "image" && page.ocrLines?.length);
  const font = hasText ? await embedSearchableFont(document) : null;
  const copiedPages = await copyPdfPages(document, pages);

  for (const page of pages) {
    const copiedPage = copiedPages.get(page);
    if (copiedPage) {
      turnPage(document.addPage(copiedPage), page.rotation);
    } else if (page.kind === "image" && IMAGE_EXTS.includes(page.ext.toLowerCase())) {
      await addImagePage(document, page, font);
    } else {
      const ext = "ext" in page ? page.ext : "";
      throw new Error(`Merge: неподдерживаемая страница (${page.kind} ${ext})`);
    }
  }
  return document.save();
}

/** Copies all pages of a source at once: what they have in common, such as fonts, is then copied once too. */
async function copyPdfPages(document: PDFDocument, pages: MergePageSpec[]) {
  const copies = new Map<MergePageSpec, PDFPage>();
  const bySource = Map.groupBy(
    pages.filter((page) => page.kind === "pdf"),
    (page) => page.bytes,
  );
  for (const [bytes, wanted] of bySource) {
    const source = await loadPdf(bytes);
    const lastIndex = source.getPageCount() - 1;
    const indices = wanted.map(({ pageNumber }) => Math.min(Math.max(0, (pageNumber || 1) - 1), lastIndex));
    const copied = await document.copyPages(source, indices);
    for (const [index, page] of wanted.entries()) {
      const copy = copied[index];
      if (copy) copies.set(page, copy);
    }
  }
  return copies;
}

async function addImagePage(document: PDFDocument, page: ImagePage, font: SearchableFont | null) {
  const image = await embedImage(document, page);
  const { width, height } = image;
  const added = document.addPage([width, height]);
  added.drawImage(image, { x: 0, y: 0, width, height });
  turnPage(added, page.rotation);
  if (!font) return;

  for (const { text, frame } of page.ocrLines ?? []) {
    const canBeDrawn = [...text].every((letter) => font.letters.has(letter.codePointAt(0) ?? 0));
    if (!text || !canBeDrawn || !frame.width || !frame.height) continue;
    added.drawText(text, {
      font: font.font,
      size: Math.max(4, Math.min(28, 0.8 * frame.height)),
      x: frame.x,
      // PDF counts from the bottom of the page.
      y: Math.max(0, height - frame.y - frame.height),
      opacity: 0,
    });
  }
}

async function embedImage(document: PDFDocument, { bytes, ext }: ImagePage) {
  try {
    return ext.toLowerCase() === "png" ? await document.embedPng(bytes) : await document.embedJpg(bytes);
  } catch (error) {
    throw new Error(`Merge: изображение повреждено или это не ${ext}`, { cause: error });
  }
}

function turnPage(page: PDFPage, rotation = 0) {
  if (rotation) page.setRotation(degrees((page.getRotation().angle + rotation) % 360));
}

type SearchableFont = { font: PDFFont; letters: Set<number> };

let fontBytes: Uint8Array | null = null;

/** Null when the font is missing or damaged: pages are worth having without their text, too. */
async function embedSearchableFont(document: PDFDocument): Promise<SearchableFont | null> {
  try {
    fontBytes ??= await readFile(join(resourcesBase(), "fonts", "NotoSans-Regular.ttf"));
    document.registerFontkit(fontkit);
    const font = await document.embedFont(fontBytes, { subset: true, customName: FONT_NAME });
    return { font, letters: new Set(font.getCharacterSet()) };
  } catch {
    return null;
  }
}
