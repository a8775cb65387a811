import type { ServiceTag } from "../domain/services/client/tags.ts";
import { type PageRequest, readList } from "../domain/services/sync/readList.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { documentLists, documentSync, documents, savrionClient } from "./services.ts";
import { emitChatEvent } from "./sinks.ts";

const TAG_PAGE_SIZE = 100;

/** The row of a document that is on the server, for what can only be done there. */
export async function requireServerDocument(id: number) {
  const document = await documents.getById(id);
  if (!document || document.sync_state === "pending_delete") throw new Error("Документ не найден");
  const { server_id } = document;
  if (!server_id) throw new Error("Документ не синхронизирован с сервером");
  return { ...document, server_id };
}

/** The server's ids of documents; those that never reached it are left out. */
export async function serverIdsOf(ids: number[]) {
  const rows = await documents.getByIds(ids);
  return rows.map(({ server_id }) => server_id).filter((id) => id !== null);
}

/** Brings one document as the server has it now. */
export async function refreshDocument(serverId: number) {
  const document = await savrionClient.getDocument(serverId);
  await documentSync.applyServerRow(document);
  return document;
}

/** For a document that was changed there: whoever shows it reads it again, also when its row here is still the old one. */
export async function refreshChangedDocument(command: string, serverId: number) {
  try {
    await refreshDocument(serverId);
  } catch (error) {
    console.warn(`[main-domain] ${command} refresh failed:`, errorMessage(error));
  }
  emitChatEvent("docs-updated", {});
}

/** Brings the tags that the server has for a document; what the user has changed in them and not sent yet stays. */
export async function refreshDocumentTags(id: number, serverId: number) {
  const tags: ServiceTag[] = [];
  const readPage = (page: PageRequest) => savrionClient.getDocumentTags(serverId, page);
  const takePage = async (items: ServiceTag[]) => void tags.push(...items);
  const { hasGaps } = await readList(readPage, takePage, { limit: TAG_PAGE_SIZE });
  // The document here loses those that are missing.
  if (!hasGaps) await documentSync.applyServerDocumentTags(id, tags);
}

/** After a command has sent files: the windows read their lists again when the new documents are here. */
export async function refreshNewestDocuments(command: string) {
  try {
    await documentLists.refreshNewest();
    emitChatEvent("docs-updated", {});
  } catch (error) {
    console.warn(`[main-domain] ${command} post-merge failed:`, errorMessage(error));
  }
}
