import { createHash } from "node:crypto";
import type { EntitySyncMapRepository, MappedType } from "../../repositories/EntitySyncMapRepository.ts";
import type { SyncLogRepository } from "../../repositories/SyncLogRepository.ts";
import type { ServerRow, SyncedRow, SyncedRows } from "../../repositories/syncedRows.ts";
import { groupRuns } from "./groupRuns.ts";
import { type ListedRows, pullList, type Transaction } from "./pullList.ts";
import { pushRows } from "./pushRows.ts";
import type { TagLinkCalls } from "./pushTagLinks.ts";
import type { ListPage, PageRequest } from "./readList.ts";
import { storeServerRows } from "./storeServerRows.ts";

export type SyncNeeds = {
  syncLog: SyncLogRepository;
  syncMap: EntitySyncMapRepository;
  transaction: Transaction;
};

/** One kind of row, and how the server takes it. */
export type SyncedEntity<Row extends SyncedRow, FromServer extends ServerRow> = {
  type: MappedType;
  /** Begins the lines in the console. */
  logName: string;
  rows: ListedRows & Omit<SyncedRows<Row, FromServer>, "insertPending" | "update" | keyof ListedRows>;
  nameOf: (row: Row) => string;

  getPage: (request: PageRequest) => Promise<ListPage<FromServer>>;
  deleteOnServer: (serverId: number, row: Row) => Promise<unknown>;
  /** Answers the row as the server has it now. */
  updateOnServer: (serverId: number, row: Row) => Promise<FromServer>;
  /** Answers the server's row. Without it, rows that the server doesn't know are left alone. */
  createOnServer?: (row: Row) => Promise<FromServer>;
  /** By this a row on the list is known again that was sent and never answered. */
  contentOf: (row: Row | FromServer) => unknown;
  /** For a row that was changed later here: takes what the server alone decides. */
  takeServerFields?: (id: number, serverRow: FromServer) => Promise<void>;
  /** The rows that were just deleted on the server from here: a list that was asked for before still has them. */
  tombstones?: { remember: (row: Row) => void; has: (serverRow: FromServer) => boolean };
  tagLinks: TagLinkCalls;
};

const DAY_MS = 24 * 60 * 60 * 1000;

/** Keeps the rows of one kind the same here and on the server. */
export function entitySync<Row extends SyncedRow, FromServer extends ServerRow>(
  needs: SyncNeeds,
  entity: SyncedEntity<Row, FromServer>,
) {
  const { syncLog, syncMap, transaction } = needs;
  const { type, logName, rows, getPage, takeServerFields, tombstones } = entity;
  const digestOf = (row: Row | FromServer) => digest(entity.contentOf(row));
  const { storeListed, storeAnswer } = storeServerRows({
    type,
    syncMap,
    rows,
    digestOf,
    takeServerFields,
    tombstones,
  });

  return { ...groupRuns({ pull, push }), applyServerRow };

  /** Takes a row that the server has answered elsewhere as a pull takes it. Answers its local id, null without one. */
  async function applyServerRow(serverRow: FromServer) {
    return transaction(async () => {
      await storeListed(serverRow);
      return (await rows.findVersion(serverRow))?.id ?? null;
    });
  }

  async function pull() {
    const sent = await syncMap.getUnanswered(type);
    const created = sent?.server_id === 0 ? sent : null;
    // An old row could say the same. The clocks of the two sides need not agree.
    const earliest = Date.parse(created?.updated_at ?? "") - DAY_MS;
    const isCreated = (row: FromServer) =>
      Date.parse(row.created ?? "") > earliest && digestOf(row) === created?.digest;

    async function store(serverRow: FromServer) {
      if (created && serverRow.uuid && isCreated(serverRow) && !(await rows.findVersion(serverRow))) {
        await storeAnswer(created, serverRow);
        return "new";
      }
      return storeListed(serverRow);
    }

    const list = { syncLog, transaction, entity: type, logName, getPage, store, rows };
    const { pulled, missing } = await pullList(list);
    if (missing) await syncMap.cleanupOrphans(type);
    if (sent) await syncMap.forgetSent(type);
    return { pulled };
  }

  async function push() {
    // The list tells what became of a row whose answer was lost, before anything is sent again.
    if (await syncMap.getUnanswered(type)) await pull();
    const { hasRestored, ...result } = await pushRows(needs, entity, { digestOf, storeAnswer });
    if (hasRestored) await pull();
    return result;
  }
}

function digest(content: unknown) {
  return createHash("sha256")
    .update(JSON.stringify([content]))
    .digest("hex");
}
