import { constants } from "node:fs";
import { access, readFile } from "node:fs/promises";
import { errorMessage } from "../../utils/errorMessage.ts";
import type { OcrLine } from "../../utils/ocrLine.ts";
import { diagFileLog } from "../diagFileLog.ts";
import type { DesktopOcrService } from "../ocr/DesktopOcrService.ts";
import type { Pictures } from "../ocr/Pictures.ts";
import type { PdfWriter } from "../pdf/PdfWriter.ts";
import { MAX_PDF_BYTES, type TextLayers } from "../textLayer/TextLayers.ts";
import { type PickedFile, pickedExtension, pickedName } from "./pickedFile.ts";
import { recognisedHead } from "./textHead.ts";

type Page = {
  /** Pages of one file share it. */
  fileId: number;
  path: string;
  name: string;
  /** Counted from 1. */
  pageNumber: number;
  totalPages: number;
  /** A PNG data URL; the window draws the pages of PDFs itself. */
  thumb: string | null;
  /** The first lines of the page, when there are any. */
  textHead?: string[];
  /** Clockwise degrees. Only the window sets it. */
  rotation?: number;
};

export type ImagePageItem = Page & {
  kind: "image";
  ext: string;
  /** In pixels of the upright picture. */
  ocrLines?: OcrLine[];
  /** A part of the picture is missing, or all of it. No document is made of it. */
  isDamaged?: boolean;
};
export type PdfPageItem = Page & {
  kind: "pdf";
  /** Its text was recognised and may be gibberish. Only the window sets it. */
  isDoubtful?: boolean;
};
export type ErrorPageItem = Pick<Page, "fileId" | "name"> & { path?: string; kind: "error"; error: string };

/** A page of the document that is being put together, or a file that gives none. */
export type MergePageItem = ImagePageItem | PdfPageItem | ErrorPageItem;

type Needs = {
  textLayers: TextLayers;
  desktopOcr: DesktopOcrService;
  pdfWriter: PdfWriter;
  pictures: Pictures;
};

const MERGE_IMAGE_EXTS = new Map([
  ["png", "png"],
  ["jpg", "jpg"],
  ["jpeg", "jpg"],
]);
const MERGE_UNSUPPORTED_EXTS = ["webp", "bmp", "gif", "tif", "tiff", "heic", "avif"];
const THUMB_WIDTH = 200;

export const docsImportLog = (line: string) => diagFileLog("docs-import", line);

/** Shows what pages the chosen files have. */
export class PagePreviews {
  readonly #needs: Needs;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** Never fails: a file without pages is an item that says why. */
  async previewFiles(files: (PickedFile | null)[]): Promise<MergePageItem[]> {
    docsImportLog(`previewMerge start: файлов=${files.length}`);
    const items: MergePageItem[] = [];
    for (const [index, file] of files.entries()) {
      items.push(...(await this.#previewFile(index + 1, file ?? {})));
    }
    return items;
  }

  /** Whether a page that was shown once can still be had. */
  async hasPage({ path, kind, pageNumber }: Pick<Page, "path" | "pageNumber"> & { kind: string }) {
    if (kind !== "pdf") return canBeRead(path);
    const count = readFile(path).then((bytes) => this.#needs.pdfWriter.countPages(bytes));
    return (await count.catch(() => 0)) >= pageNumber;
  }

  async mergeThumbOrNull(path: string) {
    const png = await this.#needs.pictures.thumb(path, THUMB_WIDTH);
    return png && `data:image/png;base64,${Buffer.from(png).toString("base64")}`;
  }

  async #previewFile(fileId: number, file: PickedFile): Promise<MergePageItem[]> {
    const { path } = file;
    const name = pickedName(file);
    const refuse = (error: string): MergePageItem[] => [{ fileId, path, name, kind: "error", error }];
    if (!path) return refuse("не указан путь файла");

    const extension = pickedExtension(name);
    const ext = MERGE_IMAGE_EXTS.get(extension);
    if (!ext && extension !== "pdf") {
      const hint = MERGE_UNSUPPORTED_EXTS.includes(extension) ? " (нужен PNG, JPG или PDF)" : "";
      return refuse(`формат .${extension || "без расширения"} не поддерживается для объединения${hint}`);
    }
    if (!(await canBeRead(path))) return refuse("файл больше не читается");
    if (ext) return [await this.#previewPhoto({ fileId, path, name, ext })];
    try {
      return await this.#previewPdf({ fileId, path, name });
    } catch (error) {
      docsImportLog(`«${name}»: PDF НЕ открылся — ${errorMessage(error)}`);
      return refuse(`не удалось открыть PDF: ${errorMessage(error)}`);
    }
  }

  async #previewPhoto(
    photo: Pick<ImagePageItem, "fileId" | "path" | "name" | "ext">,
  ): Promise<ImagePageItem> {
    const { lines, failed } = await this.#needs.desktopOcr.recognizePageCached(photo.path);
    if (failed) docsImportLog(`«${photo.name}»: OCR фото НЕ удалось — распознаватель не ответил`);
    const outcome = lines.length > 0 ? `ok (${lines.length} строк)` : "текста не нашёл";
    docsImportLog(`«${photo.name}»: фото, OCR ${outcome}`);
    const head = recognisedHead(lines);
    const thumb = await this.mergeThumbOrNull(photo.path);
    return {
      ...photo,
      kind: "image",
      pageNumber: 1,
      totalPages: 1,
      thumb,
      ...(!thumb && { isDamaged: await this.#needs.pictures.isDamaged(photo.path) }),
      ...(head.length > 0 && { textHead: head }),
      ...(lines.length > 0 && { ocrLines: lines }),
    };
  }

  async #previewPdf(file: Pick<PdfPageItem, "fileId" | "path" | "name">): Promise<PdfPageItem[]> {
    const { textLayers, pdfWriter } = this.#needs;
    const bytes = await readFile(file.path);
    const totalPages = await pdfWriter.countPages(bytes);
    const pages =
      bytes.length > MAX_PDF_BYTES
        ? []
        : await textLayers.read("extractPdfTextPagesByPhysical", bytes).catch(() => []);
    const note =
      pages.length === 0
        ? " — текста нет, локальный OCR PDF не выполняется (распознаёт сервер после загрузки)"
        : "";
    docsImportLog(`«${file.name}»: PDF, страниц=${totalPages}, с текстовым слоем=${pages.length}${note}`);
    const linesOf = new Map(pages.map(({ pageNo, lines }) => [pageNo, lines]));
    return Array.from({ length: totalPages }, (_, index) => {
      const lines = linesOf.get(index + 1);
      return {
        ...file,
        kind: "pdf",
        pageNumber: index + 1,
        totalPages,
        thumb: null,
        ...(lines && { textHead: lines }),
      };
    });
  }
}

function canBeRead(path: string) {
  return access(path, constants.R_OK).then(
    () => true,
    () => false,
  );
}
