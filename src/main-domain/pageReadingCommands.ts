import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { fullTurn } from "../domain/services/documents/MergePages.ts";
import { docsImportLog } from "../domain/services/documents/PagePreviews.ts";
import { recognisedHead } from "../domain/services/documents/textHead.ts";
import { writeOwnFile } from "../domain/services/documents/writeOwnFile.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { isDoubtful, suggestTitle } from "../domain/utils/scanTitleHeuristic.ts";
import { privateTemporaryFolder } from "../platform/privateTemporaryFolder.ts";
import { desktopOcr } from "./services.ts";
import { titleInGroup } from "./titleInGroup.ts";

const MAX_PREVIEW_BYTES = 100 * 1024 ** 2;
const PNG_DATA_URL = "data:image/png;base64,";

/** For a window that draws the pages of a chosen PDF. */
export async function docsReadFileBase64({ path }: { path?: string }) {
  if (typeof path !== "string" || !path) throw new Error("не указан путь файла");
  const file = await stat(path).catch((cause) => {
    throw new Error("файл больше не читается", { cause });
  });
  if (!file.isFile()) throw new Error("это не файл");
  if (file.size > MAX_PREVIEW_BYTES) throw new Error("файл слишком большой для просмотра (более 100 МБ)");
  const bytes = await readFile(path);
  return { data: bytes.toString("base64"), size: bytes.length };
}

type DrawnPage = {
  /** The PDF that the page belongs to. */
  path?: string;
  pageNumber?: number;
  /** The page as a PNG. */
  dataUrl?: string;
};

/**
 * Reads a page without a text layer, which a window has drawn, and proposes a title for its file. The text is null when nothing
 * was found.
 */
export async function docsOcrPdfPage({ path, pageNumber, dataUrl }: DrawnPage) {
  const page = Number(pageNumber) || 0;
  const base64 = dataUrl?.startsWith(PNG_DATA_URL) ? dataUrl.slice(PNG_DATA_URL.length) : "";
  const picture = Buffer.from(base64, "base64");
  if (!path || page < 1 || picture.length === 0) return { textHead: null };
  try {
    const digest = createHash("sha1").update(base64).digest("hex").slice(0, 24);
    const file = join(await privateTemporaryFolder("korvan-pdf-ocr"), `${digest}-p${page}.png`);
    if (!existsSync(file)) await writeOwnFile(file, picture);
    const { lines, failed } = await desktopOcr.recognizePageCached(file);
    if (failed) throw new Error("распознаватель не ответил");
    const head = recognisedHead(lines);
    const outcome = head.length > 0 ? `ok (${lines.length} строк)` : "текста не нашёл";
    docsImportLog(`«${basename(path)}» стр. ${page}: OCR ${outcome}`);
    if (head.length === 0) return { textHead: null };
    if (isDoubtful(lines)) return { textHead: head, isDoubtful: true };
    const { title, inGroup } = await titleInGroup(suggestTitle(head.join("\n")) ?? "", { path });
    return { textHead: head, title, inGroup };
  } catch (error) {
    docsImportLog(`OCR PDF-страницы (${pageNumber}) НЕ удался — ${errorMessage(error)}`);
    return { textHead: null };
  }
}

/** Reads a photo that the user has turned, on top of what its EXIF orientation says. */
export async function docsRotatePageOcr({ path, rotation }: { path?: string; rotation?: number }) {
  if (typeof path !== "string" || !path || typeof rotation !== "number") {
    return { textHead: null, ocrLines: null };
  }
  const { lines } = await desktopOcr.recognizePageCached(path, fullTurn(rotation));
  const head = recognisedHead(lines);
  return { textHead: head.length > 0 ? head : null, ocrLines: lines.length > 0 ? lines : null };
}
