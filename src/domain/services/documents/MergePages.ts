import { access, constants, readFile } from "node:fs/promises";
import type { OcrLine } from "../../utils/ocrLine.ts";
import type { DesktopOcrService } from "../ocr/DesktopOcrService.ts";
import type { Pictures } from "../ocr/Pictures.ts";
import type { MergePageSpec } from "../pdf/buildMergedPdf.ts";
import type { PdfFilePage } from "../pdf/PdfWriter.ts";
import { recognisedHead } from "./textHead.ts";

/** A page as a window asks for it: an item of the preview, turned and put in its place by the user. */
export type WantedPage = {
  path?: string;
  name?: string;
  kind?: string;
  ext?: string;
  pageNumber?: number;
  /** Clockwise degrees. */
  rotation?: number;
  textHead?: string[] | null;
  ocrLines?: OcrLine[] | null;
};

/** A page that is ready to be built into a document, with what is read on it. */
export type PreparedPage = {
  /** The file that it came from. */
  path: string;
  spec: MergePageSpec | PdfFilePage;
  textHead: string[] | null;
  /** In pixels of the photo as the document has it. */
  ocrLines: OcrLine[] | null;
};

type PageOptions = { number: number; readsPhotos: boolean };

type Needs = { desktopOcr: DesktopOcrService; pictures: Pictures };

/** Turns the pages that a window has chosen into those that the PDF is built from. */
export class MergePages {
  readonly #needs: Needs;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** In the same order. With `readsPhotos`, photos of which nothing is known are recognised. */
  async prepare(pages: (WantedPage | null)[], { readsPhotos = false } = {}) {
    const prepared: PreparedPage[] = [];
    for (const [index, page] of pages.entries()) {
      prepared.push(await this.#preparePage(page ?? {}, { number: index + 1, readsPhotos }));
    }
    return prepared;
  }

  async #preparePage(page: WantedPage, options: PageOptions): Promise<PreparedPage> {
    const { path, name, kind, pageNumber = 1 } = page;
    if (!path) throw new Error("страница без пути файла");
    if (kind !== "image" && kind !== "pdf") throw new Error(`неподдерживаемая страница: ${name || path}`);
    await access(path, constants.R_OK).catch((cause) => {
      const { number } = options;
      throw new Error(`Файл страницы ${number} больше не читается — уберите или замените её`, { cause });
    });
    if (kind === "image") return this.#preparePhoto({ ...page, path }, options);
    const spec = { kind, path, pageNumber, rotation: fullTurn(page.rotation) };
    return { path, spec, textHead: nullWhenEmpty(page.textHead), ocrLines: null };
  }

  async #preparePhoto(
    page: WantedPage & { path: string },
    { number, readsPhotos }: PageOptions,
  ): Promise<PreparedPage> {
    const { desktopOcr, pictures } = this.#needs;
    const { path, ext = "" } = page;
    const rotation = fullTurn(page.rotation);
    let textHead = nullWhenEmpty(page.textHead);
    let ocrLines = nullWhenEmpty(page.ocrLines);
    const isUnread = !textHead && !ocrLines;
    // The known lines have their places on the picture as it was before it was turned.
    if (rotation !== 0 || (isUnread && readsPhotos)) {
      const { lines, failed } = await desktopOcr.recognizePageCached(path, rotation);
      if (!failed) {
        ocrLines = nullWhenEmpty(lines);
        textHead = nullWhenEmpty(recognisedHead(lines));
      }
    }
    const upright = await pictures.normalizedImageForDocument(path, rotation);
    // Its own bytes would pass for a page, and nobody would notice that a half is missing.
    if (!upright && (await pictures.isDamaged(path))) {
      throw new Error(`Фото на странице ${number} повреждено — уберите или замените его`);
    }
    const photo = upright ? { bytes: upright.jpeg, ext: "jpg" } : { bytes: await readFile(path), ext };
    const spec = { kind: "image" as const, ...photo, rotation: 0, ocrLines };
    return { path, spec, textHead, ocrLines };
  }
}

/** The same turn between 0 and 359 degrees; 0 for what is no number. */
export function fullTurn(rotation: unknown) {
  const degrees = typeof rotation === "number" && Number.isFinite(rotation) ? rotation : 0;
  return ((degrees % 360) + 360) % 360;
}

function nullWhenEmpty<Item>(items: Item[] | null | undefined) {
  return items?.length ? items : null;
}
