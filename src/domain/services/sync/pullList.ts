import { setImmediate } from "node:timers/promises";
import { isRefusedByTable } from "../../db/refusedValues.ts";
import type { SyncLogEntry, SyncLogRepository } from "../../repositories/SyncLogRepository.ts";
import type { ServerRow, SyncedRow } from "../../repositories/syncedRows.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { shouldDeferMassDeletion } from "../../utils/shouldDeferMassDeletion.ts";
import { NOT_KEPT, REAP_DEFERRED, TOO_LONG } from "../../utils/syncNotes.ts";
import { logRun } from "./logRun.ts";
import { type ListPage, PAGE_SIZE, type PageRequest, type ReadList, readList } from "./readList.ts";

/** "partial" is a row that could not be kept, or only without something that belongs to it. */
export type Outcome = "new" | "updated" | "skipped" | "partial";

/** Keeps all that the task writes to the group's database. It may wait for repositories only, never for the server. */
export type Transaction = <Result>(task: () => Promise<Result>) => Promise<Result>;

/** What the removal of rows needs to know and do. */
export type ListedRows = {
  getSyncedIds: () => Promise<Set<number>>;
  findLocallySyncedMissingFromServer: (uuids: string[], ids: number[]) => Promise<{ id: number }[]>;
  hardDelete: (id: number) => Promise<void>;
};

type RemovableRows = Pick<ListedRows, "hardDelete"> & { getById: (id: number) => Promise<SyncedRow | null> };

type SeenList = ReadList & { uuids: Set<string> };

type TakeNote<Item> = (item: Item, outcome: Outcome | null) => void;

type Pull<Item> = {
  syncLog: SyncLogRepository;
  transaction: Transaction;
  entity: SyncLogEntry["entity"];
  logName: string;
  pageSize?: number;
  /** How many rows are stored at once. All else has to wait meanwhile, so it is less than a page for long ones. */
  batchSize?: number;
  getPage: (request: PageRequest) => Promise<ListPage<Item>>;
  /** Brings one row into the database, as a part of a transaction. Null for one that the list should not have. */
  store: (item: Item) => Promise<Outcome | null>;
  rows: ListedRows & RemovableRows;
  /** Takes away the rows that the list lacks. Without it they go as they are, unless they have changed. */
  removeMissing?: (missing: { id: number }[]) => Promise<unknown>;
};

/** Brings a whole list of the server into the database and takes away what is no longer on it. */
export async function pullList<Item extends ServerRow>(pull: Pull<Item>) {
  const { syncLog, transaction, entity, logName, pageSize, getPage, store, rows } = pull;
  const { batchSize = PAGE_SIZE } = pull;
  const { removeMissing = (missing) => removeSynced(missing, { transaction, rows }) } = pull;

  return logRun(syncLog, { entity, direction: "pull", logName }, async (report) => {
    const outcomes = { new: 0, updated: 0, skipped: 0, partial: 0 };
    const uuids = new Set<string>();
    const takeNote: TakeNote<Item> = ({ uuid }, outcome) => {
      if (!outcome) return;
      outcomes[outcome] += 1;
      report.count += 1;
      if (uuid) uuids.add(uuid);
    };
    // Whatever becomes synced from now on may be newer than the page on which it would stand.
    const syncedBefore = await rows.getSyncedIds();
    const read = await readList(getPage, (items) => storePage(items, takeNote), { limit: pageSize });
    const list = { ...read, uuids };
    console.log(
      `[${logName}] pull: ${report.count} items (new=${outcomes.new}, upd=${outcomes.updated}, skip=${outcomes.skipped})`,
    );
    const missing = await findMissing(list, syncedBefore);
    if (missing.length) report.error = await doubtsAbout(list, missing.length);
    if (!report.error) await removeMissing(missing);
    if (list.tooLongCount) {
      report.status = "partial";
      report.error = TOO_LONG + list.tooLongCount;
    } else if (outcomes.partial) {
      // The list itself is good, and the next one may be measured by it.
      report.error ??= NOT_KEPT + outcomes.partial;
    }
    return { pulled: report.count, seen: uuids.size, missing: missing.length };
  });

  async function storePage(items: Item[], takeNote: TakeNote<Item>) {
    for (let start = 0; start < items.length; start += batchSize) {
      await storeBatch(items.slice(start, start + batchSize), takeNote);
      await setImmediate();
    }
  }

  async function storeBatch(items: Item[], takeNote: TakeNote<Item>) {
    async function storeTogether(some: Item[]) {
      const stored = new Map<Item, Outcome | null>();
      await transaction(async () => {
        for (const item of some) stored.set(item, await store(item));
      });
      for (const [item, outcome] of stored) takeNote(item, outcome);
    }

    try {
      await storeTogether(items);
    } catch {
      // One row has undone the others. On their own they stay, and it fails once more.
      for (const item of items) {
        try {
          await storeTogether([item]);
        } catch (error) {
          if (!isRefusedByTable(error)) throw error;
          console.warn(`[${logName}] row ${item.id} can't be kept:`, errorMessage(error));
          takeNote(item, "partial");
        }
      }
    }
  }

  async function findMissing({ uuids, ids }: SeenList, syncedBefore: Set<number>) {
    const unlisted = await rows.findLocallySyncedMissingFromServer([...uuids], [...ids]);
    const syncedNow = await rows.getSyncedIds();
    return unlisted.filter(({ id }) => syncedBefore.has(id) && syncedNow.has(id));
  }

  /** The note about a list that is no reason to delete anything, null for a good one. */
  async function doubtsAbout({ uuids, hasGaps }: SeenList, missingCount: number) {
    const previousCleanCount = await syncLog.getLastCleanPullCount(entity);
    const seenCount = uuids.size;
    if (!hasGaps && !shouldDeferMassDeletion({ seenCount, missingCount, previousCleanCount })) return null;
    const note = `${REAP_DEFERRED}: ${missingCount} из ${seenCount + missingCount} (прошлый чистый pull: ${previousCleanCount})`;
    console.warn(`[${logName}] ${note}`);
    return note;
  }
}

/** Takes the rows away, but for those that have changed since somebody found them missing. Answers which have gone. */
export async function removeSynced<Missing extends { id: number }>(
  missing: Missing[],
  { transaction, rows }: { transaction: Transaction; rows: RemovableRows },
) {
  const removed: Missing[] = [];
  for (let start = 0; start < missing.length; start += PAGE_SIZE) {
    await transaction(async () => {
      for (const found of missing.slice(start, start + PAGE_SIZE)) {
        const row = await rows.getById(found.id);
        if (row?.sync_state !== "synced") continue;
        await rows.hardDelete(found.id);
        removed.push(found);
      }
    });
  }
  return removed;
}
