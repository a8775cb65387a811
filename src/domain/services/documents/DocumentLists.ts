import { isDeepStrictEqual } from "node:util";
import type { DocumentRepository, ListedDocument } from "../../repositories/DocumentRepository.ts";
import type { EntitySyncMapRepository } from "../../repositories/EntitySyncMapRepository.ts";
import type { SyncLogRepository } from "../../repositories/SyncLogRepository.ts";
import { createQueue } from "../../utils/createQueue.ts";
import type { DocumentProcessingSnapshot } from "../../utils/documentStage.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isDiskFull } from "../../utils/isDiskFull.ts";
import { isUnwritable } from "../../utils/isUnwritable.ts";
import { shouldDeferMassDeletion } from "../../utils/shouldDeferMassDeletion.ts";
import type { DocumentPage, DocumentQuery, ServiceDocument } from "../client/documents.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { type GroupWork, requireGroupWork } from "../groups/WindowGroupContext.ts";
import type { DocTombstones } from "../sync/DocTombstones.ts";
import type { DocumentSync } from "../sync/DocumentSync.ts";
import { sharedWhileWaiting } from "../sync/groupRuns.ts";
import { removeSynced, type Transaction } from "../sync/pullList.ts";
import { type PageRequest, pageReader } from "../sync/readList.ts";
import { extractProcessing } from "./extractProcessing.ts";

export type ListQuery = Pick<DocumentQuery, "search" | "status" | "sortBy" | "sortOrder">;

/** What the server finds for a query. */
export type ServerFilter = {
  key: string;
  /** In the server's order. Null without a status or an order, as only the server knows them, and before its answer. */
  ids: number[] | null;
  total: number | null;
};

type Needs = {
  client: SavrionClient;
  documents: DocumentRepository;
  documentSync: DocumentSync;
  docTombstones: DocTombstones;
  syncLog: SyncLogRepository;
  syncMap: EntitySyncMapRepository;
  transaction: Transaction;
};

/** The texts of a whole list may be long. */
type Listed = Omit<ServiceDocument, "content">;

type Refreshed = { receivedCount: number; changedCount: number; hasNews: boolean };

type Told = {
  processing: DocumentProcessingSnapshot;
  filters: Map<string, ServerFilter>;
  /** How each list is read anew. */
  refreshes: Map<string, () => Promise<Refreshed>>;
};

const PAGE_SIZE = 100;
const MAX_PAGES = 10;
const NEWEST_COUNT = 25;

/** The server's list can be a little behind a document that has just reached it. */
const REAP_GRACE_MS = 120_000;

const MAX_QUERIES = 50;

/** The lists of documents as the servers give them, and what they tell besides the rows. */
export class DocumentLists {
  readonly #needs: Needs;
  readonly #toldByGroup = new WeakMap<GroupWork, Told>();

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** As the last refresh of the group has left it. */
  getProcessing() {
    return this.#told().processing;
  }

  /** As the last refresh with this query has left it. */
  getServerFilter(query: ListQuery): ServerFilter {
    const key = keyOf(query);
    return this.#told().filters.get(key) ?? { key, ids: null, total: null };
  }

  /**
   * Brings the documents that the server lists; those that a whole list lacks are taken away. With `newestOnly` it brings the
   * first page, and in another order the rest only when that has news: all come with their texts, which is too much for
   * whoever asks every few seconds. While a list is read, one more reading follows for all who ask meanwhile.
   */
  async refresh(query: ListQuery, { newestOnly = false } = {}) {
    const { refreshes } = this.#told();
    const key = [keyOf(query), newestOnly].join("|");
    const refresh =
      refreshes.get(key) ?? sharedWhileWaiting(createQueue(), () => this.#refresh(query, { newestOnly }));
    keepLatest(refreshes, key, refresh);
    return refresh();
  }

  async #refresh(query: ListQuery, { newestOnly }: { newestOnly: boolean }): Promise<Refreshed> {
    // Whatever becomes synced from now on may be missing on the list.
    const syncedBefore = isNarrowed(query) ? null : await this.#needs.documents.getSyncedIds();
    const isFirstPage = isNarrowed(query) || (newestOnly && !query.sortBy);
    const wantedCount = (isFirstPage ? 1 : MAX_PAGES) * PAGE_SIZE;
    let newestCount = 0;
    if (newestOnly && !isFirstPage && this.getServerFilter(query).ids) {
      // Where the newest belong in another order is told by the whole of it, which is long. Mostly there is nothing new.
      const newest = await this.#readList({}, PAGE_SIZE);
      newestCount = newest.storedCount;
      if (newestCount === 0 && this.#hasPlaces(query, newest.listed)) {
        return { receivedCount: newest.listed.length, changedCount: 0, hasNews: false };
      }
    }
    const { listed, total, jobs, storedCount } = await this.#readList(query, wantedCount);
    const isWhole = new Set(listed.map(({ id }) => id)).size >= total;
    const removedCount = syncedBefore && isWhole ? await this.#removeUnlisted(listed, syncedBefore) : 0;

    const hasProgressed = this.#takeProcessing(extractProcessing(listed.slice(0, PAGE_SIZE), jobs));
    const isFilteredAnew = this.#takeFilter(query, listed, total);
    const changedCount = newestCount + storedCount + removedCount;
    return {
      receivedCount: listed.length,
      changedCount,
      hasNews: changedCount > 0 || hasProgressed || isFilteredAnew,
    };
  }

  /** After files have gone to the server. */
  async refreshNewest() {
    await this.#readList({}, NEWEST_COUNT);
  }

  async #readList(query: ListQuery, wantedCount: number) {
    const getPage = (page: PageRequest) => this.#needs.client.listDocuments({ ...query, ...page });
    const readNext = pageReader(getPage, Math.min(PAGE_SIZE, wantedCount));
    const listed: Listed[] = [];
    const jobs: NonNullable<DocumentPage["processing_status"]> = {};
    let total = Number.POSITIVE_INFINITY;
    let storedCount = 0;
    for (let start = 0; start < Math.min(total, wantedCount); ) {
      const next = await readNext().catch((error) => {
        // What came of a list that breaks off is still good.
        if (listed.length) return null;
        throw error;
      });
      if (!next) break;
      start = next.end;
      if (!next.answer) continue;
      const { items, processing_status } = next.answer;
      if (listed.length === 0) total = next.answer.total;
      if (next.end <= PAGE_SIZE && typeof processing_status === "object") {
        Object.assign(jobs, processing_status);
      }
      listed.push(...items.map(withoutText));
      storedCount += await this.#store(items);
      if (items.length < next.limit) break;
    }
    return { listed, total, jobs, storedCount };
  }

  /** Answers how many documents are no longer here as they were. */
  async #store(items: ServiceDocument[]) {
    const { documents, documentSync, transaction } = this.#needs;
    const serverIds = items.map(({ id }) => id);
    const readRows = async () => documents.getByIds(await documents.getIdsByServerIds(serverIds));
    const before = new Map((await readRows()).map((row) => [row.id, row]));
    try {
      // A transaction for each row would keep a hard disk busy for half a minute.
      await transaction(async () => {
        for (const item of items) await documentSync.applyServerRow(item);
      });
    } catch {
      // One row has undone the others. On their own they stay.
      await this.#storeEach(items);
    }
    return (await readRows()).filter((row) => !isDeepStrictEqual(row, before.get(row.id))).length;
  }

  async #storeEach(items: ServiceDocument[]) {
    for (const item of items) {
      try {
        await this.#needs.documentSync.applyServerRow(item);
      } catch (error) {
        // The others would fare no better.
        if (isDiskFull(error) || isUnwritable(error)) throw error;
        console.warn("[main-domain] docs.list upsert failed for", item.id, errorMessage(error));
      }
    }
  }

  async #removeUnlisted(listed: Listed[], syncedBefore: Set<number>) {
    const { documents, docTombstones, syncLog, syncMap, transaction } = this.#needs;
    const uuids = listed.map(({ uuid }) => uuid);
    const unlisted = await documents.findLocallySyncedMissingFromServer(uuids);
    const ids = unlisted.map(({ id }) => id).filter((id) => syncedBefore.has(id));
    const isOld = ({ updated_at }: ListedDocument) => !(Date.now() - Date.parse(updated_at) < REAP_GRACE_MS);
    const missing = (await documents.getByIds(ids)).filter(isOld);
    if (missing.length === 0) return 0;
    const previousCleanCount = await syncLog.getLastCleanPullCount("document");
    const counts = { seenCount: listed.length, missingCount: missing.length, previousCleanCount };
    if (shouldDeferMassDeletion(counts)) return 0;

    const removed = await removeSynced(missing, { transaction, rows: documents });
    for (const { server_id: serverId, uuid } of removed) {
      docTombstones.rememberDocTombstone({ serverId, uuid });
    }
    await syncMap.cleanupOrphans("document");
    return removed.length;
  }

  /** Another list may have brought the newest already. Of a very long one the server has told only the beginning. */
  #hasPlaces(query: ListQuery, listed: Listed[]) {
    const { ids, total } = this.getServerFilter(query);
    const placed = new Set(ids);
    return placed.size < (total ?? 0) || listed.every(({ id }) => placed.has(id));
  }

  #takeProcessing(processing: DocumentProcessingSnapshot) {
    const told = this.#told();
    const { at } = processing;
    const isNew = !isDeepStrictEqual({ ...told.processing, at }, processing);
    told.processing = processing;
    return isNew;
  }

  #takeFilter(query: ListQuery, listed: Listed[], total: number) {
    const { filters } = this.#told();
    const { key, ids: previousIds } = this.getServerFilter(query);
    const ids = query.status || query.sortBy ? [...new Set(listed.map(({ id }) => id))] : null;
    keepLatest(filters, key, { key, ids, total: total ?? listed.length });
    return !isDeepStrictEqual(ids, previousIds);
  }

  #told() {
    const group = requireGroupWork();
    const told = this.#toldByGroup.get(group) ?? {
      processing: NOTHING_TOLD,
      filters: new Map(),
      refreshes: new Map(),
    };
    this.#toldByGroup.set(group, told);
    return told;
  }
}

const NOTHING_TOLD: DocumentProcessingSnapshot = { at: 0, jobs: null, gavPending: [], graphErrors: {} };

const withoutText = ({ content, ...document }: ServiceDocument): Listed => document;

const isNarrowed = ({ search, status }: ListQuery) => Boolean(search || status);

const keyOf = ({ search, status, sortBy, sortOrder }: ListQuery) =>
  [search, status, sortBy, sortOrder].join("|");

/** People type many searches in a day. */
function keepLatest<Value>(byQuery: Map<string, Value>, key: string, value: Value) {
  byQuery.delete(key);
  byQuery.set(key, value);
  const [oldestKey = ""] = byQuery.keys();
  if (byQuery.size > MAX_QUERIES) byQuery.delete(oldestKey);
}
