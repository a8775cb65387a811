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
  /** For what became of his work while he was away from it. Within a transaction he hears of it when that is kept. */
  tellUser: (news: News) => Promise<void>;
};

export type News = { title: string; message: string };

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
  /**
   * For a row whose unsent changes go from here, since it is gone from the server, or they are forbidden. Answers whether
   * there was a text to keep.
   */
  keepText?: (id: number, why: { isGone: boolean }) => Promise<boolean>;
  /** For the texts of a row that somebody has replaced without having seen them. */
  keepLost?: (id: number, texts: string[]) => Promise<void>;
  /** Whether a change that the user has no right to stays here, and is sent again. */
  keepsForbidden?: boolean;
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
  const { type, logName, rows, getPage } = entity;
  const { storeListed, storeAnswer } = storeServerRows(needs, entity);
  const refusals = createRefusals();

  return { ...groupRuns({ pull, push }), applyServerRow, sendAfterList };

  /** Takes a row that the server has answered elsewhere as a pull takes it. Answers its local id, null without one. */
  async function applyServerRow(serverRow: FromServer) {
    return transaction(async () => {
      await storeListed(serverRow);
      return (await rows.findVersion(serverRow))?.id ?? null;
    });
  }

  /** For a row that was changed while nobody could tell how it stands on the server. */
  async function sendAfterList(id: number) {
    const row = await rows.getById(id);
    const isUnanswered = (await syncMap.getUnanswered(type)).some((sent) => sent.id === id);
    // Like one that was sent without an answer, but it can't have arrived.
    if (row?.server_id && !isUnanswered)
      await syncMap.noteSent(type, { ...row, server_id: row.server_id, digest: "" });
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
      if (!sent.digest || row?.updated_at !== sent.updated_at) continue;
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
