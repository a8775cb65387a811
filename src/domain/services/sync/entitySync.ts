import type {
  EntitySyncMapRepository,
  MappedType,
  UnansweredRow,
} from "../../repositories/EntitySyncMapRepository.ts";
import type { InheritedLinks } from "../../repositories/InheritedLinks.ts";
import type { SyncLogRepository } from "../../repositories/SyncLogRepository.ts";
import type { ServerRow, SyncedRow, SyncedRows } from "../../repositories/syncedRows.ts";
import { contentDigest } from "./contentDigest.ts";
import { groupRuns, type PushOptions } from "./groupRuns.ts";
import { type ListedRows, pullList, type Transaction } from "./pullList.ts";
import { pushRows } from "./pushRows.ts";
import type { TagLinkCalls } from "./pushTagLinks.ts";
import type { ListPage, PageRequest } from "./readList.ts";
import { createRefusals } from "./refusals.ts";
import { storeServerRows } from "./storeServerRows.ts";

export type SyncNeeds = {
  syncLog: SyncLogRepository;
  syncMap: EntitySyncMapRepository;
  inheritedLinks: InheritedLinks;
  transaction: Transaction;
  /** For what became of his work while he was away from it. */
  tellUser?: (news: { title: string; message: string }) => void;
};

/** One kind of row, and how the server takes it. */
export type SyncedEntity<Row extends SyncedRow, FromServer extends ServerRow> = {
  type: MappedType;
  /** Begins the lines in the console. */
  logName: string;
  rows: ListedRows & Omit<SyncedRows<Row, FromServer>, "insertPending" | keyof ListedRows>;
  nameOf: (row: Row) => string;

  getPage: (request: PageRequest) => Promise<ListPage<FromServer>>;
  deleteOnServer: (serverId: number, row: Row) => Promise<unknown>;
  /** Answers the row as the server has it now. */
  updateOnServer: (serverId: number, changes: Partial<Row>, row: Row) => Promise<FromServer>;
  /** Answers the server's row. Without it, rows that the server doesn't know are left alone. */
  createOnServer?: (row: Row) => Promise<FromServer>;
  /** For a row with unsent changes that is gone from the server, before it goes from here. */
  keepText?: (id: number) => Promise<void>;
  /** For a row that was changed later here: takes what the server alone decides. */
  takeServerFields?: (id: number, serverRow: FromServer) => Promise<void>;
  /** The rows that were just deleted on the server from here: a list that was asked for before still has them. */
  tombstones?: { remember: (row: Row) => void; has: (serverRow: FromServer) => boolean };
  tagLinks: TagLinkCalls;
};

/** Keeps the rows of one kind the same here and on the server. */
export function entitySync<Row extends SyncedRow, FromServer extends ServerRow>(
  needs: SyncNeeds,
  entity: SyncedEntity<Row, FromServer>,
) {
  const { syncLog, syncMap, inheritedLinks, transaction } = needs;
  const { type, logName, rows, getPage, takeServerFields, tombstones } = entity;
  const { storeListed, storeAnswer } = storeServerRows({ type, syncMap, rows, takeServerFields, tombstones });
  const refusals = createRefusals();

  return { ...groupRuns({ pull, push }), applyServerRow };

  /** Takes a row that the server has answered elsewhere as a pull takes it. Answers its local id, null without one. */
  async function applyServerRow(serverRow: FromServer) {
    return transaction(async () => {
      await storeListed(serverRow);
      return (await rows.findVersion(serverRow))?.id ?? null;
    });
  }

  async function pull() {
    await renewDigests();
    const sent = await syncMap.getUnanswered(type);

    async function store(serverRow: FromServer) {
      const created = await findCreated(serverRow);
      if (!created) return storeListed(serverRow);
      await storeAnswer(created, serverRow);
      await syncMap.forgetSent(type, [created]);
      return "new";
    }

    const list = { syncLog, transaction, entity: type, logName, getPage, store, rows };
    const { pulled, missing } = await pullList(list);
    if (missing) await syncMap.cleanupOrphans(type);
    await syncMap.forgetSent(type, sent);
    await inheritedLinks.putBack();
    return { pulled };
  }

  /** Another build may have made them in another way. A row that wasn't touched since still says what was sent. */
  async function renewDigests() {
    for (const sent of await syncMap.getUnanswered(type)) {
      const row = await rows.getById(sent.id);
      if (row?.updated_at !== sent.updated_at) continue;
      await syncMap.noteSent(type, { ...sent, digest: contentDigest(type, row) });
    }
  }

  /** The new row from here that the server lists, of which no answer has told. Null for one that is here already. */
  async function findCreated(serverRow: FromServer) {
    // Read for each row: a backup that is restored meanwhile brings notes of its own.
    const sent = (await syncMap.getUnanswered(type)).filter(isNew);
    if (!sent.length || !serverRow.uuid || (await rows.findVersion(serverRow))) return null;
    const digest = contentDigest(type, serverRow);
    return sent.find((row) => row.digest === digest) ?? null;
  }

  async function push({ isListed = false }: PushOptions = {}) {
    // The list tells what became of a row whose answer was lost, and what others have done while one was waiting here.
    const hasUnanswered = (await syncMap.getUnanswered(type)).length > 0;
    const waiting = isListed ? [] : await rows.getLongUnsent();
    const leftOut = new Set(waiting.filter(refusals.has).map(({ id }) => id));
    if (hasUnanswered || leftOut.size < waiting.length) await pull();
    const { hasRestored, ...result } = await pushRows(needs, entity, { storeAnswer, refusals, leftOut });
    if (hasRestored) await pull();
    return result;
  }
}

const isNew = ({ server_id }: UnansweredRow) => server_id <= 0;
