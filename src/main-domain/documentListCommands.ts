import type { ListedDocument } from "../domain/repositories/DocumentRepository.ts";
import type { ServiceDocument } from "../domain/services/client/documents.ts";
import { diagFileLog } from "../domain/services/diagFileLog.ts";
import type { ListQuery, ServerFilter } from "../domain/services/documents/DocumentLists.ts";
import { asTyped } from "../domain/utils/asTyped.ts";
import type { DocumentProcessingSnapshot } from "../domain/utils/documentStage.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { type ListPart, type PartOfList, readPart } from "../domain/utils/listPart.ts";
import { messageWithStatus } from "../domain/utils/serviceErrors.ts";
import { backgroundPull, type RefreshRequest } from "./backgroundPull.ts";
import { stopwatch } from "./downloadLog.ts";
import { orEmpty } from "./orEmpty.ts";
import { refreshDocument } from "./serverDocuments.ts";
import { database, documentLists, documentSync, documents, savrionClient } from "./services.ts";

/** Finding documents of the group. */
export const DOCUMENT_LIST_COMMANDS = {
  "docs.list": orEmpty(docsList),
  "docs.sync": docsSync,
  "docs.suggest": orEmpty(docsSuggest),
  "docs.tagDocumentIds": docsTagDocumentIds,
  "docs.findByServerId": docsFindByServerId,
};

/** The hub counts the documents of all groups at once. */
export const DOCUMENT_COUNT_COMMANDS = {
  "docs.countsByGroup": orEmpty(docsCountsByGroup),
};

type Told = {
  processing: DocumentProcessingSnapshot;
  /** Until the server has answered this query, its `ids` are null. */
  serverFilter: ServerFilter;
};

export type DocumentListResult = Told & { items: ListedDocument[] };
export type DocumentListPart = Told & PartOfList<ListedDocument>;

type ListRequest = ListQuery &
  RefreshRequest & {
    /** With it the answer has only documents that the server's filter and the tag leave, in the server's order. */
    part?: ListPart;
    /** Local, and only together with `part`. */
    tagId?: number | null;
    /** Has the refresh bring no more than it takes to show the newest documents. */
    newestOnly?: boolean;
  };

/** Answers from this computer, with what the server had told before this call. */
export async function docsList(request: ListRequest): Promise<DocumentListResult | DocumentListPart> {
  const { part, tagId, refresh, userRefresh, ifOld, newestOnly, status, sortBy, sortOrder } = request;
  const query = { search: request.search && asTyped(request.search), status, sortBy, sortOrder };
  const told = {
    processing: documentLists.getProcessing(),
    serverFilter: documentLists.getServerFilter(query),
  };
  if (refresh) void refreshList(query, { userRefresh, ifOld, newestOnly });
  if (part) {
    const ids = await listedIds(query, told.serverFilter, tagId);
    return { ...told, ...(await readPart(part, ids, documents.getByIds)) };
  }
  try {
    const items = await (query.search ? documents.search(query.search) : documents.getAll());
    return { ...told, items };
  } catch (error) {
    console.warn("[main-domain] docs.list local failed:", errorMessage(error));
    return { ...told, items: [] };
  }
}

async function listedIds(query: ListQuery, serverFilter: ServerFilter, tagId: number | null | undefined) {
  const { search, status, sortBy } = query;
  const found = search ? await documents.searchIds(search) : await documents.getIds();
  const inOrder = status || sortBy ? await idsInServerOrder(query, serverFilter, found) : found;
  const tagged = tagId == null ? found : await documents.getDocumentIdsForTag(tagId);
  const [isFound, isTagged] = [new Set(found), new Set(tagged)];
  return inOrder.filter((id) => isFound.has(id) && isTagged.has(id));
}

async function idsInServerOrder({ status, sortBy }: ListQuery, { ids }: ServerFilter, found: number[]) {
  const listed = await documents.getIdsByServerIds(ids ?? []);
  if (!ids || status) return listed;
  // The server may look for the words in another way, and is asked for the beginning of a long list only.
  const others = sortBy === "title" ? await documents.getIdsByTitle() : found;
  return [...new Set([...listed, ...others])];
}

export async function refreshList(
  query: ListQuery,
  { userRefresh, ifOld, newestOnly }: Pick<ListRequest, "userRefresh" | "ifOld" | "newestOnly">,
) {
  const log = (line: string) => diagFileLog("docs-list", line);
  const elapsed = stopwatch();

  async function refresh() {
    const { search, status, sortBy, sortOrder } = query;
    const order = [sortBy || "-", sortOrder].filter(Boolean).join();
    log(`refresh start (search="${search ? "…" : ""}" status=${status || "-"} sort=${order})`);
    const { receivedCount, changedCount, hasNews } = await documentLists.refresh(query, { newestOnly });
    log(`ok ${receivedCount} docs (changed ${changedCount}) in ${elapsed()}`);
    return { changed: hasNews };
  }

  await backgroundPull("docs-updated", refresh, {
    userRefresh,
    ifOld,
    query,
    onLeftOut: () => log("refresh skip: offline cooldown (недавний сеть-сбой)"),
    onFailure: (error) => log(`FAILED in ${elapsed()}: ${messageWithStatus(error)}`),
  });
}

/** All documents of the group, in both directions: of a long list a refresh brings the beginning only. */
export async function docsSync() {
  const { pull, push } = documentSync;
  await backgroundPull("docs-updated", pull, { userRefresh: true, push });
}

export async function docsTagDocumentIds({ tagId }: { tagId: number }) {
  return { ids: await documents.getDocumentIdsForTag(tagId) };
}

/** Brings a document that isn't on this computer yet. Null for one that can't be had. */
export async function docsFindByServerId({ serverId }: { serverId: number | string }) {
  const id = Number(serverId);
  const known = await findHere(id);
  if (known) return known;
  try {
    await refreshDocument(id);
  } catch (error) {
    console.warn("[main-domain] docs.findByServerId refresh failed:", errorMessage(error));
  }
  return findHere(id);
}

async function findHere(serverId: number) {
  const [row = null] = await documents.getByIds(await documents.getIdsByServerIds([serverId]));
  return row;
}

export async function docsCountsByGroup({ groups }: { groups?: string[] }) {
  const names = Array.isArray(groups) ? groups.map((name) => String(name).trim()).filter(Boolean) : [];
  return { counts: await database.documentsCountByGroup(names) };
}

const SUGGESTION_COUNT = 8;

/** What this computer finds, then what else the server does. */
export async function docsSuggest({ query }: { query?: string }) {
  const search = query && asTyped(query);
  if (!search) return { items: [] };
  const items: DocumentSuggestion[] = [];
  try {
    const found = await documents.search(search, { limit: SUGGESTION_COUNT });
    items.push(...found.map((row) => suggest(row, row.id, row.server_id)));
  } catch (error) {
    console.warn("[main-domain] docs.suggest local failed:", errorMessage(error));
  }
  const request = { page: 1, limit: SUGGESTION_COUNT, search };
  // Without the server, what is here will do.
  const found = await savrionClient.listDocuments(request).catch(() => null);
  for (const document of found?.items ?? []) {
    if (items.some(({ serverId }) => serverId === document.id)) continue;
    const suggestion = await suggestFromServer(document);
    if (suggestion) items.push(suggestion);
  }
  return { items: items.slice(0, SUGGESTION_COUNT) };
}

export type DocumentSuggestion = ReturnType<typeof suggest>;

/** Null for a document that was deleted here. */
async function suggestFromServer(document: ServiceDocument) {
  try {
    const id = await documentSync.applyServerRow(document);
    const [row] = id === null ? [] : await documents.getByIds([id]);
    return row && row.sync_state !== "pending_delete" ? suggest(row, row.id, row.server_id) : null;
  } catch {
    return suggest(document, `s:${document.id}`, document.id);
  }
}

/** The id names the server's document where there is no row here. */
function suggest(
  document: ListedDocument | ServiceDocument,
  id: number | `s:${number}`,
  serverId: number | null,
) {
  const { title, filename, graph_indexed, has_embedding, graph_chunk_count, updated_at } = document;
  return {
    id,
    serverId,
    title: title || filename || `Документ #${serverId ?? id}`,
    row: {
      id,
      server_id: serverId,
      graph_indexed: Boolean(graph_indexed),
      has_embedding: Boolean(has_embedding),
      graph_chunk_count,
      updated_at,
    },
  };
}
