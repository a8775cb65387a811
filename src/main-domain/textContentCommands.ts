import { decodeText } from "../domain/utils/decodeText.ts";
import { utf8ByteLength } from "../domain/utils/documentFilename.ts";
import { documentFormatOf, PLAIN_TEXT_DOC_FORMATS } from "../domain/utils/documentFormat.ts";
import { throwHumanized } from "../domain/utils/humanizeDownloadError.ts";
import { isNotFound } from "../domain/utils/serviceErrors.ts";
import { downloadLog, stopwatch } from "./downloadLog.ts";
import { isOfflineCooldown } from "./offlineCooldown.ts";
import { conferences, documents, savrionClient } from "./services.ts";

/** The id of the row here, or that of the server for a document which has no row here. */
type DocumentId = { id?: number };

type TextContent = {
  text: string;
  /** With "server" and no text the server has not read the document yet. */
  source: "local" | "version" | "server" | "download" | "not-available";
};

export async function docsTextContent({ id }: DocumentId): Promise<TextContent> {
  const { row, serverId } = await findDocument(id);
  const isPlain = PLAIN_TEXT_DOC_FORMATS.includes(documentFormatOf(row));
  const known = row?.content?.trim() ? { text: row.content, source: "local" as const } : null;
  if (known && isOfflineCooldown()) return known;
  if (known && isPlain) {
    const newer = row?.server_id && (await newerText(row.server_id, known.text));
    return newer ? { text: newer, source: "version" } : known;
  }

  try {
    const extracted = serverId === null ? undefined : await extractedText(serverId);
    if (extracted !== undefined) return { text: extracted, source: "server" };
  } catch (error) {
    // What came with the row may be shorter than the file, but can be read without the server.
    if (known) return known;
    throw error;
  }
  if (!isPlain || serverId === null) return { text: "", source: "not-available" };
  const text = await downloadedText(serverId);
  if (!text.trim()) throw new Error("Файл не содержит текста");
  return { text, source: "download" };
}

async function findDocument(id: number | undefined) {
  if (!id) throw new Error("id required");
  const row = await documents.getById(id);
  // On the server the number of a row that it doesn't have yet is that of another document.
  return { row, serverId: row ? row.server_id : id };
}

/** What the current file says when its size differs from that of the text here; null when nothing better is found. */
async function newerText(serverId: number, content: string) {
  try {
    const { items } = await savrionClient.getDocumentVersions(serverId);
    const current = items.find(({ is_current }) => is_current);
    const localSize = utf8ByteLength(content);
    if (typeof current?.filesize !== "number" || current.filesize === localSize) return null;
    const version = current.file_version;
    const { buffer } = await savrionClient.downloadDocumentVersionBuffer(serverId, version);
    const text = textOf(buffer);
    if (!text.trim()) return null;
    downloadLog(`textContent version-fix v${version} ${buffer.length}B (local ${localSize}B)`);
    return text;
  } catch {
    // The text here is good enough.
    return null;
  }
}

/** Empty while the server has none yet; undefined when it will not have any. */
async function extractedText(serverId: number) {
  const elapsed = stopwatch();
  try {
    const { text, source } = await savrionClient.getDocumentExtractedText(serverId);
    if (text === null) return "";
    if (!text.trim()) return undefined;
    downloadLog(`textContent server:${source} ${text.length}ch in ${elapsed()}`);
    return text;
  } catch (error) {
    if (isNotFound(error)) return undefined;
    return throwHumanized(error);
  }
}

async function downloadedText(serverId: number) {
  const elapsed = stopwatch();
  const { buffer } = await savrionClient.downloadDocumentBuffer(serverId).catch(throwHumanized);
  downloadLog(`textContent ${buffer.length}B in ${elapsed()}`);
  return textOf(buffer);
}

/** The conference whose recording became this document; null for a document that is no transcript. */
export async function docsTranscriptSource({ id }: DocumentId) {
  const { serverId } = await findDocument(id);
  const found = await conferences.findByTranscriptDocumentId(serverId).catch(() => null);
  const conference = found && {
    id: found.conference_local_id,
    serverId: found.conference_server_id,
    title: found.conference_title,
    status: found.conference_status,
    recordingStartedAt: found.recording_started_at ?? null,
  };
  return { conference };
}

/** Without the mark that some editors begin a text with. */
function textOf(bytes: Uint8Array) {
  return decodeText(bytes).replace(/^\ufeff/, "");
}
