import { errorMessage } from "../../utils/errorMessage.ts";
import type { PdfWriter } from "../pdf/PdfWriter.ts";
import type { ZipArchives } from "../zip/ZipArchives.ts";

/** Every step of writing a title makes another copy of the file. */
const MAX_BYTES = 100 * 1024 ** 2;

type Needs = { pdfWriter: PdfWriter; zipArchives: ZipArchives };

/** The title that a file tells of itself. Programs show it in place of the file's name. */
export class DocumentTitleProps {
  readonly #needs: Needs;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** The same file with another title; null when it can have none, or must stay as it is. */
  async rewriteTitleProperties(bytes: Uint8Array, format: string, title: string) {
    const newTitle = title.trim();
    if (!newTitle || bytes.length > MAX_BYTES) return null;
    const { pdfWriter, zipArchives } = this.#needs;
    try {
      return await (format === "pdf"
        ? pdfWriter.writeTitle(bytes, newTitle)
        : zipArchives.writeOfficeTitle(bytes, format, newTitle));
    } catch (error) {
      console.warn("[documentTitleProps] rewrite failed, отдаём оригинал:", errorMessage(error));
      return null;
    }
  }
}
