import type { DocumentRow, ListedDocument } from "../domain/repositories/DocumentRepository.ts";
import type { TagRow } from "../domain/repositories/TagRepository.ts";
import { isGavPending } from "../domain/services/documents/extractProcessing.ts";
import { renameLocalFileCache } from "../domain/services/documents/renameLocalFileCache.ts";
import { isGone, isWithdrawn } from "../domain/services/sync/failedRequests.ts";
import { decodeText } from "../domain/utils/decodeText.ts";
import { utf8ByteLength } from "../domain/utils/documentFilename.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { isBarred } from "../domain/utils/humanizeError.ts";
import { AuthError, isNotFound, isRefusal, isServiceError, statusOf } from "../domain/utils/serviceErrors.ts";
import { noteUnsent } from "./backgroundPush.ts";
import { callWebAddress } from "./callGroup.ts";
import { orEmpty } from "./orEmpty.ts";
import { findUnseen } from "./rowEditor.ts";
import { refreshDocument, refreshDocumentTags, requireServerDocument } from "./serverDocuments.ts";
import { docTombstones, documents, push, savrionClient } from "./services.ts";
import { emitChatEvent } from "./sinks.ts";

/** What one document says, changing and deleting it. */
export const DOCUMENT_COMMANDS = {
  "docs.get": docsGet,
  "docs.trace": docsTrace,
  "docs.update": docsUpdate,
  "docs.delete": docsDelete,
  "docs.deleteMany": docsDeleteMany,
  "docs.buildWebUrl": orEmpty(docsBuildWebUrl),
};

type OpenedDocument = {
  doc: DocumentRow | null;
  tags: TagRow[];
  graphError?: string | null;
  gavPending?: boolean;
};

/**
 * The document as the server has it now, or as it is here when the server does not answer. Without `refresh` the row
 * comes at once and nothing is told of the server's work.
 */
export async function docsGet({
  id,
  refresh = true,
}: {
  id: number;
  refresh?: boolean;
}): Promise<OpenedDocument> {
  const known = await readDocument(id);
  if (!refresh) return known;
  const serverId = known.doc?.server_id;
  const state = serverId ? await refreshOpened(id, serverId) : { graphError: null, gavPending: false };
  return { ...(await readDocument(id)), ...state };
}

async function readDocument(id: number): Promise<OpenedDocument> {
  try {
    const row = await documents.getById(id);
    const doc = row?.sync_state === "pending_delete" ? null : row;
    return { doc, tags: doc ? await documents.getTags(id) : [] };
  } catch (error) {
    console.warn("[main-domain] docs.get local failed:", errorMessage(error));
    return { doc: null, tags: [] };
  }
}

async function refreshOpened(id: number, serverId: number) {
  const tags = refreshDocumentTags(id, serverId).catch((error) =>
    console.warn("[main-domain] docs.get tag refresh failed:", errorMessage(error)),
  );
  try {
    const document = await refreshDocument(serverId);
    await fillInText(id, serverId);
    return { graphError: document.graph_error || null, gavPending: isGavPending(document) };
  } catch (error) {
    console.warn("[main-domain] docs.get background refresh failed:", errorMessage(error));
    if (isNotFound(error)) await removeIfGone(id, serverId);
    return { graphError: null, gavPending: false };
  } finally {
    await tags;
  }
}

async function removeIfGone(id: number, serverId: number) {
  const ask = () => savrionClient.getDocument(serverId);
  const isGoneBy = (error: unknown) => isGone(error, savrionClient.listDocuments);
  // It stays when nobody can tell.
  if (!(await isWithdrawn(savrionClient, ask, isGoneBy).catch(() => false))) return;
  await documents.hardDelete(id);
  emitChatEvent("docs-updated", {});
}

/** By uuid, the dates of the rows whose text is known to be right: on a slow line it takes seconds to find out. */
const checkedTexts = new Map<string | null, string>();

/** The text of a document that is nothing but text is its file; the server may not have read that yet. */
async function fillInText(id: number, serverId: number) {
  const known = await documents.getById(id);
  if (!known || !isTextFile(known.filename) || checkedTexts.get(known.uuid) === known.updated_at) return;
  const text = known.content?.trim();
  try {
    if (text && !(await isOfEarlierFile(serverId, text))) {
      checkedTexts.set(known.uuid, known.updated_at);
      return;
    }
    const content = textOf(await savrionClient.downloadDocumentBuffer(serverId));
    // The user may have written one meanwhile.
    const isStill = (await documents.getById(id))?.content === known.content;
    if (content && content !== text && isStill) await documents.update(id, { content }, { isDerived: true });
  } catch (error) {
    console.warn("[main-domain] docs.get txt content backfill failed:", errorMessage(error));
  }
}

/** What was read in a file here goes to the server, which keeps it also beside a newer file that it doesn't read. */
async function isOfEarlierFile(serverId: number, text: string) {
  const { items } = await savrionClient.getDocumentVersions(serverId);
  const sizeBytes = utf8ByteLength(text);
  // A file has at most its mark and a last line break besides. Others need not be fetched.
  const alike = items.filter(({ filesize }) => filesize >= sizeBytes && filesize <= sizeBytes + 5);
  if (alike.every(({ is_current }) => is_current)) return false;
  // Mostly it is that of the present file, and then the others need not be fetched either.
  for (const { is_current, file_version } of alike) {
    const file = await savrionClient.downloadDocumentVersionBuffer(serverId, file_version);
    if (textOf(file) === text) return !is_current;
  }
  return false;
}

const textOf = ({ buffer }: { buffer: Uint8Array }) => decodeText(buffer).trim();

const isTextFile = (filename: string | null | undefined) => /\.(txt|md)$/i.test(filename ?? "");

/** How the server has processed the document. */
export async function docsTrace({ id }: { id: number }) {
  const { server_id } = await requireServerDocument(id);
  try {
    return await savrionClient.getDocumentTrace(server_id);
  } catch (error) {
    if (isNotFound(error)) return { notFound: true as const };
    throw error;
  }
}

type DocumentFields = { title?: string; description?: string | null; content?: string | null };

type DocumentForm = {
  id: number;
  /** Those that were changed. */
  fields: DocumentFields;
  /** What the user knows to stand there. Newer text is not replaced then, but answered as `unseen`. */
  seen?: object | null;
};

/** Saves on the server first; nothing changes here when that fails. */
export async function docsUpdate({ id, fields, seen }: DocumentForm) {
  const known = await requireServerDocument(id);
  if (Object.keys(fields).length === 0) return known;
  const serverId = known.server_id;
  await explainingLostServer(() => refreshDocument(serverId));
  await fillInText(id, serverId);
  const document = await requireServerDocument(id);
  const unseen = findUnseen(document, { fields, seen });
  if (unseen) {
    emitChatEvent("docs-updated", {});
    return { unseen };
  }

  const { content } = fields;
  const isNewFile = isTextFile(document.filename) && content != null && content !== document.content;
  const saved = await explainingLostServer(async () => {
    // The file goes first: were the text saved without it, nothing would tell that the file is still to be sent.
    if (isNewFile) await replaceTextFile(document, content);
    return savrionClient.updateDocument(serverId, fields);
  });
  // It may have been deleted here while the server was saving.
  await requireServerDocument(id);
  await documents.upsertFromServer(saved);
  if (saved.title !== document.title) await renameCopy(id);
  emitChatEvent("docs-updated", {});
  return documents.getById(id);
}

async function renameCopy(id: number) {
  try {
    await renameLocalFileCache(documents, id);
  } catch (error) {
    console.warn("[main-domain] local cache rename failed (non-fatal):", errorMessage(error));
  }
}

async function replaceTextFile(
  { server_id, filename, title }: { server_id: number; filename: string | null; title: string },
  text: string,
) {
  const file = { name: filename ?? "", buffer: Buffer.from(text), mimeType: "text/plain" };
  await savrionClient.uploadDocumentFile(server_id, { file });
  void push.watchDocument(server_id, title);
}

async function explainingLostServer<Answer>(save: () => Promise<Answer>) {
  try {
    return await save();
  } catch (error) {
    if (!isServiceError(error) || statusOf(error) !== undefined || isBarred(error)) throw error;
    const text = "Не удалось сохранить: нет связи с сервером. Проверьте подключение и попробуйте ещё раз.";
    throw new Error(text, { cause: error });
  }
}

/**
 * Without the server the document is gone from here at once, and from there with the next sync. One that the server refuses
 * to delete is back when this fails.
 */
export async function docsDelete({ id }: { id: number }) {
  const document = await documents.getById(id);
  if (!document) throw new Error("Документ не найден");
  await documents.softDelete(id);
  // No window should go on showing it while the server is asked.
  emitChatEvent("docs-updated", {});
  const { deletedCount, refusals } = await deleteOnServer([document]);
  if (refusals[0]) throw refusals[0];
  return { serverDeleted: deletedCount > 0 };
}

/**
 * Counts those that are gone, on the server too, and those that it refuses to delete, with its `reason`: they are back. The
 * others follow there with the next sync.
 */
export async function docsDeleteMany({ ids }: { ids: number[] }) {
  const chosen = await documents.getByIds(ids);
  // The server may take its time, and the application may end before it has heard of all of them.
  for (const { id } of chosen) await documents.softDelete(id);
  emitChatEvent("docs-updated", {});
  const onServer = chosen.filter(({ server_id }) => server_id);
  const { deletedCount, refusals } = await deleteOnServer(onServer);
  // Somebody else may have deleted some before, and some never got to the server.
  const goneCount = ids.length - onServer.length;
  return {
    deletedCount: goneCount + deletedCount,
    refusedCount: refusals.length,
    reason: refusals[0]?.message,
  };
}

async function deleteOnServer(chosen: ListedDocument[]) {
  let deletedCount = 0;
  const refusals: Error[] = [];
  for (const { id, server_id: serverId, uuid } of chosen) {
    if (!serverId) continue;
    try {
      await savrionClient.deleteDocument(serverId);
    } catch (error) {
      if (!isNotFound(error)) {
        console.warn("[main-domain] docs.delete server failed:", errorMessage(error));
        noteUnsent(error);
        // A server that can't be reached, or no longer knows the user, would say so again with each of the others.
        if (error instanceof AuthError || statusOf(error) === undefined) break;
        if (isRefusal(error)) {
          refusals.push(error);
          await takeBackDeletion(id, serverId);
        }
        continue;
      }
    }
    docTombstones.rememberDocTombstone({ serverId, uuid });
    await documents.hardDelete(id);
    deletedCount += 1;
  }
  return { deletedCount, refusals };
}

async function takeBackDeletion(id: number, serverId: number) {
  await documents.restore(id);
  // What others have done to it meanwhile. Without an answer the next sync brings that.
  await refreshDocument(serverId).catch(() => {});
  emitChatEvent("docs-updated", {});
}

/** Where the document stands on the group's site; null for one that is not on the server. */
export async function docsBuildWebUrl({ serverId }: { serverId?: number | null }) {
  if (!serverId) return null;
  return `${await callWebAddress()}/documents/${encodeURIComponent(serverId)}`;
}
