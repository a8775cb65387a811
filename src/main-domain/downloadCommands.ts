/*
 * Fetches documents from the server, then hands them to saveToDownloads or opens a copy of them,
 * and lists what was sent or opened on this computer. docsDownloadFile chooses the source by
 * version and the destination by mode; both sources answer a name with its bytes, so either
 * destination can take either one. The start, the size and the outcome go into the download log,
 * and a failure is logged before it is thrown on to the caller.
 */
import { basename, join } from "node:path";
import { mergeMyDocuments } from "../domain/services/documents/mergeMyDocuments.ts";
import { type OpenedCopy, writeOpenedCopy } from "../domain/services/documents/writeOpenedCopy.ts";
import { currentWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import {
  numberedFilename,
  sanitizeBaseWithExt,
  sanitizeDocumentFilename,
  sanitizeFilenameWithExt,
} from "../domain/utils/documentFilename.ts";
import { documentFormatOf, isDocumentFile, stripDocumentExtTail } from "../domain/utils/documentFormat.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { throwHumanized } from "../domain/utils/humanizeDownloadError.ts";
import { privateTemporaryFolder } from "../platform/privateTemporaryFolder.ts";
import { downloadLog, stopwatch } from "./downloadLog.ts";
import { orEmpty } from "./orEmpty.ts";
import { saveToDownloads, showInFolder } from "./saveToDownloads.ts";
import {
  documentDownloads,
  documents,
  documentTitleProps,
  host,
  savrionClient,
  uploads,
} from "./services.ts";
import { docsTextContent, docsTranscriptSource } from "./textContentCommands.ts";

/** Documents saved, opened and read on this computer. */
export const DOWNLOAD_COMMANDS = {
  "docs.downloadFile": orEmpty(docsDownloadFile),
  "docs.textContent": orEmpty(docsTextContent),
  "docs.transcriptSource": orEmpty(docsTranscriptSource),
  "mydocs.list": mydocsList,
};

type Download = {
  serverId?: number;
  /** Without it the current file comes, named after the document's title. */
  version?: number | null;
  /** Everything but "open" saves. */
  mode?: string;
};

type DownloadResult =
  { savedTo: string; revealed: true; filename: string } | { opened: true; filename: string };

export async function docsDownloadFile({ serverId, version, mode }: Download): Promise<DownloadResult> {
  const elapsed = stopwatch();
  downloadLog(`start serverId=${serverId} version=${version} mode=${mode}`);
  try {
    if (!serverId) throw new Error("serverId required");
    const file = await (version ? downloadVersion(serverId, version) : downloadCurrentFile(serverId));
    const result = await (mode === "open" ? openCopy(file) : saveToDownloads(file.name, file.bytes));
    downloadLog(`ok in ${elapsed()}: ${"savedTo" in result ? result.savedTo : result.filename}`);
    return result;
  } catch (error) {
    // An error that wraps another, as the one from openWithSystem does, is logged together with
    // the message of its cause; the caller gets the error itself unchanged.
    const { cause } = error as { cause?: unknown };
    const original = cause ? ` (исходно: ${errorMessage(cause)})` : "";
    downloadLog(`FAILED in ${elapsed()}: ${errorMessage(error)}${original}`);
    throw error;
  }
}

/** A version keeps the name and the title that its file had. Its number tells it from the others, which have the same. */
async function downloadVersion(serverId: number, version: number) {
  const file = await savrionClient.downloadDocumentVersionBuffer(serverId, version).catch(throwHumanized);
  downloadLog(`fetched ${file.buffer.length}B "${file.filename}"`);
  const name = numberedFilename(sanitizeFilenameWithExt(file.filename), `v${version}`);
  return { name, bytes: file.buffer };
}

async function downloadCurrentFile(serverId: number) {
  // The row only serves to give a better name, so a failed lookup counts as no row and the
  // download goes on under the server's filename.
  const row = await documents.getByServerId(serverId).catch(() => null);
  const { buffer, filename } = await savrionClient.downloadDocumentBuffer(serverId).catch(throwHumanized);
  downloadLog(`fetched ${buffer.length}B "${filename}"`);
  if (!row?.title) return { name: sanitizeFilenameWithExt(filename), bytes: buffer };

  const format = documentFormatOf(row) ?? "pdf";
  const name = sanitizeDocumentFilename(row.title, format);
  const title = stripDocumentExtTail(row.title);
  // Where the format isn't supported this gives no bytes, and the buffer is used as it came; the
  // name still follows the title.
  const titled = await documentTitleProps.rewriteTitleProperties(buffer, format, title);
  const outcome = titled ? "title-props rewritten" : "title-props: формат не поддерживается";
  downloadLog(`u126 title-name "${name}" (format=${format}, ${outcome})`);
  // The bytes as the server sent them go along for writeOpenedCopy; saving takes only the name and
  // the bytes.
  return { name, bytes: titled ?? buffer, original: buffer };
}

async function openCopy(file: OpenedCopy) {
  // Two groups may have documents of one name.
  const group = sanitizeBaseWithExt(currentWindowGroup());
  const folder = join(await privateTemporaryFolder("korvan-docs"), group);
  const path = await writeOpenedCopy(folder, file).catch(throwHumanized);
  await openWithSystem(path);
  return { opened: true as const, filename: basename(path) };
}

async function openWithSystem(path: string) {
  // The copy is already written by now. The error makes docsDownloadFile log a failure and reject,
  // although the user is shown the file in its folder.
  if (!isDocumentFile(path)) {
    // The system would run a program or a script.
    showInFolder(path);
    throw new Error("Не удалось открыть файл: такие файлы можно открыть только из папки — она уже показана");
  }
  // Only a rejected call counts as a failure. Any falsy answer just gives a warning, and openCopy
  // still reports the file as opened.
  const hasAnswered = await host()
    .openPath(path)
    .catch((error) => {
      throw new Error(`Не удалось открыть файл: ${errorMessage(error)}`, { cause: error });
    });
  if (!hasAnswered) console.warn("[docs] The system has not said whether it opened", path);
}

/** What was sent or opened on this computer. */
export async function mydocsList() {
  const [sent, opened] = await Promise.all([uploads.allForMyDocuments(), documentDownloads.allForDisplay()]);
  // Server ids 5, null and 5 become a single 5: a row without an id adds nothing to the set.
  const serverIds = new Set([...sent, ...opened].flatMap(({ server_document_id: id }) => id ?? []));
  // If this lookup fails, the list comes without the documents' own rows, whereas a failure of
  // either read above rejects the whole command.
  const known = await documents
    .getIdsByServerIds([...serverIds])
    .then(documents.getByIds)
    .catch(() => []);
  return { rows: mergeMyDocuments({ uploads: sent, downloads: opened, documents: known }) };
}
