import type { SQLiteDatabase, SQLiteValue } from "../../platform/SQLite.ts";
import { insertRow } from "../db/insertRow.ts";
import type { OpenDb } from "../db/OpenDb.ts";
import { writeAccepted } from "../db/refusedValues.ts";
import { updateRow } from "../db/updateRow.ts";
import { changedAtMs } from "../utils/compareByUpdatedAt.ts";
import { type Changes, changedFields, type Merge, mergeChanges } from "./changedFields.ts";

/** The columns of every table whose rows the server has, too. */
export type SyncedRow = {
  id: number;
  /** Null, as the server's id, until the row has reached the server. */
  uuid: string | null;
  server_id: number | null;
  created_at: string;
  updated_at: string;
  deleted_at: string | null;
  sync_state: "synced" | "pending_push" | "pending_delete" | "conflict";
};

/** What the server says of every row. */
export type ServerRow = {
  id: number;
  uuid: string;
  created?: string | null;
  updated_at?: string | null;
};

type Identity = Pick<ServerRow, "id" | "uuid">;

/** What tells who has changed a row last. */
export type RowVersion = Pick<SyncedRow, "id" | "updated_at" | "sync_state">;

type Columns = Record<string, SQLiteValue>;

type Table<FromServer> = {
  name: string;
  /** What messages call one row, as "Tag". */
  rowName: string;
  /** The columns that the user writes. */
  fields: readonly string[];
  /** The one of which no text may be lost when two have written. */
  textField?: string;
  /** The server's row as columns. One that is undefined was not told, and keeps its value. */
  fromServer: (serverRow: FromServer) => Columns;
  /** What goes together with a row: other tables, with the column that names it. */
  dependents: readonly (readonly [table: string, column: string])[];
};

/** What has waited longer to be sent may be older than what a colleague has done. */
const LONG_UNSENT_MS = 60_000;

export type SyncedRows<Row extends SyncedRow, FromServer extends ServerRow> = ReturnType<
  typeof syncedRows<Row, FromServer>
>;

/** What the repositories of all mirrored tables can do. Table and column names come from the code, never from data. */
export function syncedRows<Row extends SyncedRow, FromServer extends ServerRow>(
  openDb: OpenDb,
  { name: table, rowName, fields, textField, fromServer, dependents }: Table<FromServer>,
) {
  const changed = changedFields(table, fields);

  async function change<Result>(task: (db: SQLiteDatabase) => Promise<Result>) {
    const db = await openDb();
    return db.withTransactionAsync(() => task(db));
  }

  async function first<Found = Row>(db: SQLiteDatabase, id: number, columns = "*") {
    return db.getFirstAsync<Found>(`SELECT ${columns} FROM ${table} WHERE id = ?`, [id]);
  }

  async function inState(state: SyncedRow["sync_state"]) {
    const db = await openDb();
    return db.getAllAsync<Row>(`SELECT * FROM ${table} WHERE sync_state = ? ORDER BY updated_at, id`, [
      state,
    ]);
  }

  async function remove(db: SQLiteDatabase, id: number) {
    for (const [dependent, column] of dependents) {
      await db.runAsync(`DELETE FROM ${dependent} WHERE ${column} = ?`, [id]);
    }
    await changed.forget(db, id);
    await db.runAsync(`DELETE FROM ${table} WHERE id = ?`, [id]);
  }

  /**
   * For the row that the server's is here. Another one with this id is gone from there: a server that was put back to a
   * backup gives its ids anew.
   */
  async function removeOthers(db: SQLiteDatabase, id: number, { id: serverId, uuid }: Identity) {
    const others = await db.getAllAsync<{ id: number }>(
      `SELECT id FROM ${table} WHERE id <> ? AND (server_id = ? OR uuid = ?)`,
      [id, serverId, uuid],
    );
    for (const other of others) await remove(db, other.id);
  }

  /** For a row that has just become as on the server, but for these changes. */
  async function keepUnsent(db: SQLiteDatabase, before: RowVersion, serverRow: ServerRow, changes: Changes) {
    const takenMs = changedAtMs(serverRow);
    const updated_at = new Date(Math.max(changedAtMs(before), takenMs)).toISOString();
    await updateRow(db, table, before.id, { updated_at, sync_state: "pending_push" });
    await changed.set(db, { id: before.id, updated_at }, { takenMs, changes });
  }

  async function findVersion({ uuid, id }: ServerRow) {
    const db = await openDb();
    // Earlier versions stored some rows without their uuid.
    return db.getFirstAsync<RowVersion>(
      `SELECT id, updated_at, sync_state FROM ${table}
       WHERE uuid = ? OR (server_id = ? AND uuid IS NULL) ORDER BY uuid IS NULL LIMIT 1`,
      [uuid, id],
    );
  }

  return {
    /** In whatever state the row is. */
    async getById(id: number) {
      return first(await openDb(), id);
    },

    async getByUuid(uuid: string) {
      const db = await openDb();
      return db.getFirstAsync<Row>(`SELECT * FROM ${table} WHERE uuid = ?`, [uuid]);
    },

    async getByServerId(serverId: number) {
      const db = await openDb();
      return db.getFirstAsync<Row>(`SELECT * FROM ${table} WHERE server_id = ?`, [serverId]);
    },

    /** Which row here is that of the server. */
    findVersion,

    getPendingPush: () => inState("pending_push"),

    getPendingDelete: () => inState("pending_delete"),

    /** What must not be sent before the server's list was read. A row waits since its first change, not its last. */
    async getLongUnsent() {
      const db = await openDb();
      const unsent = await db.getAllAsync<RowVersion>(
        `SELECT id, updated_at, sync_state FROM ${table} WHERE sync_state IN ('pending_push', 'pending_delete')`,
      );
      const waiting: RowVersion[] = [];
      for (const row of unsent) {
        const { changes } = await changed.get(db, row);
        const firstMs = Math.min(changedAtMs(row), ...[...changes.values()].flat().map(({ atMs }) => atMs));
        // The clock may have been set back since.
        if (Math.abs(Date.now() - firstMs) > LONG_UNSENT_MS) waiting.push(row);
      }
      return waiting;
    },

    async getSyncedIds() {
      const db = await openDb();
      const rows = await db.getAllAsync<{ id: number }>(
        `SELECT id FROM ${table} WHERE sync_state = 'synced'`,
      );
      return new Set(rows.map(({ id }) => id));
    },

    async findLocallySyncedMissingFromServer(serverUuids: string[]) {
      const db = await openDb();
      return db.getAllAsync<{ id: number; uuid: string }>(
        `SELECT id, uuid FROM ${table} WHERE uuid IS NOT NULL AND sync_state IN ('synced', 'conflict')
         AND uuid NOT IN (SELECT value FROM json_each(?))`,
        [JSON.stringify(serverUuids)],
      );
    },

    /** Stores what the user has made; it waits for the next push. */
    async insertPending<Fields extends Columns>(values: Fields) {
      const db = await openDb();
      const now = new Date().toISOString();
      const row = { ...values, created_at: now, updated_at: now, sync_state: "pending_push" };
      const { lastInsertRowId: id } = await insertRow(db, table, row);
      return { id, ...values };
    },

    /**
     * Changes what is given, null included. Answers the row as it was, with the new values. What is `isDerived` from the
     * server's row is no newer than that, and goes when a newer one comes.
     */
    async update(id: number, changes: Partial<Row>, { isDerived = false } = {}): Promise<Row> {
      return change(async (db) => {
        const row = await first(db, id);
        if (!row) throw new Error(`${rowName} ${id} not found`);
        if (row.sync_state === "pending_delete") {
          throw new Error(`${rowName} ${id} is pending delete; cannot update`);
        }
        const given = Object.entries(changes).filter(
          ([field, value]) => fields.includes(field) && value !== undefined,
        );
        const values: Columns = Object.fromEntries(given);
        const updated_at = laterThan(row);
        await changed.add(db, row, Object.keys(values), { updated_at, isDerived });
        await updateRow(db, table, id, { ...values, updated_at, sync_state: "pending_push" });
        return { ...row, ...values };
      });
    },

    /** The part of a row that has to be sent: the rest may be older here than what others have written. */
    async getChanges(row: Row) {
      const { changes } = await changed.get(await openDb(), row);
      return Object.fromEntries(Object.entries(row).filter(([name]) => changes.has(name))) as Partial<Row>;
    },

    /** Whether the server's row tells nothing new. What an unsent row has taken last is no news to it. */
    async isOutdated(serverRow: ServerRow, version: RowVersion) {
      const { takenMs } = await changed.get(await openDb(), version);
      const serverMs = changedAtMs(serverRow);
      return version.sync_state === "pending_push" ? serverMs <= takenMs : serverMs < takenMs;
    },

    /** What becomes of the changes here when the server lists a row, or answers to it as it was `sent`. */
    async planMerge(
      serverRow: FromServer,
      version: RowVersion,
      { sent, wasPerhapsThere }: { sent?: Pick<RowVersion, "updated_at">; wasPerhapsThere?: boolean } = {},
    ): Promise<Merge> {
      const db = await openDb();
      const { changes } = await changed.get(db, version);
      if (changes.size === 0) return { staying: changes, lost: [] };
      return mergeChanges({
        changes,
        here: (await first<object>(db, version.id)) ?? {},
        server: fromServer(serverRow),
        serverMs: changedAtMs(serverRow),
        sentMs: changedAtMs(sent),
        wasPerhapsThere,
        textField,
      });
    },

    /** Marks the row for deletion on the server. One that never got there is gone at once. */
    async softDelete(id: number) {
      await change(async (db) => {
        const row = await first<SyncedRow>(db, id, "server_id, updated_at");
        if (!row) return;
        if (row.server_id === null) return remove(db, id);
        const now = laterThan(row);
        await updateRow(db, table, id, { deleted_at: now, updated_at: now, sync_state: "pending_delete" });
      });
    },

    /** Takes the row away together with what belongs to it. */
    async hardDelete(id: number) {
      await change((db) => remove(db, id));
    },

    /** For a row that stays as it is here: it alone has the server's id. */
    async removeOthers(id: number, identity: Identity) {
      await change((db) => removeOthers(db, id, identity));
    },

    async markSynced(id: number, serverId: number, uuid: string) {
      const now = new Date().toISOString();
      const identity = { server_id: serverId, uuid };
      await change(async (db) => {
        await removeOthers(db, id, { id: serverId, uuid });
        await updateRow(db, table, id, { ...identity, updated_at: now, sync_state: "synced" });
      });
    },

    /**
     * For a row to which the server has answered: it learns who it is there, and stays unsent until the answer is taken. What
     * the user may have done to it meanwhile came after the change that the server has just dated.
     */
    async markAnswered(id: number, serverRow: ServerRow) {
      await change(async (db) => {
        const row = await first<SyncedRow>(db, id, "updated_at");
        if (!row) return;
        const changedAt = changedAtMs(row) > changedAtMs(serverRow) ? row.updated_at : laterThan(serverRow);
        const identity = { server_id: serverRow.id, uuid: serverRow.uuid };
        await removeOthers(db, id, serverRow);
        await updateRow(db, table, id, { ...identity, updated_at: changedAt });
      });
    },

    /** Takes back a deletion or change that the server refuses. The next pull brings all that it has of the row. */
    async restore(id: number) {
      const row = { deleted_at: null, updated_at: new Date(0).toISOString(), sync_state: "synced" };
      await updateRow(await openDb(), table, id, row);
    },

    /**
     * Stores the server's row whatever is here, but for the changes that stay; who wins is the caller's decision. A row
     * that says the same already is not written, and a value that the table refuses is left out. Answers its local id.
     */
    async upsertFromServer(serverRow: FromServer, staying: Changes = new Map()): Promise<number> {
      const { uuid, id: server_id, created, updated_at } = serverRow;
      const now = new Date().toISOString();
      const facts = { uuid, server_id, updated_at: updated_at || now, sync_state: "synced" };
      const told = Object.entries(fromServer(serverRow)).filter(
        ([name, value]) => isColumnValue(value) && !staying.has(name),
      );
      const row = { ...Object.fromEntries(told), ...facts };
      return change(async (db) => {
        const known = await findVersion(serverRow);
        await removeOthers(db, known?.id ?? 0, serverRow);
        if (known) {
          await writeAccepted({ ...row, deleted_at: null }, (values) =>
            updateRow(db, table, known.id, values),
          );
          if (staying.size > 0) await keepUnsent(db, known, serverRow, staying);
          return known.id;
        }
        const { lastInsertRowId } = await writeAccepted({ ...row, created_at: created || now }, (values) =>
          insertRow(db, table, values),
        );
        return lastInsertRowId;
      });
    },
  };
}

/** What wasn't told is none, nor is a list or record that a newer server has made of a text. */
const isColumnValue = (value: unknown) =>
  value === null || (value !== undefined && typeof value !== "object");

/** Now, or right after the row's last change where the clock is behind: an older server row would win otherwise. */
export function laterThan(row: { updated_at?: string | null }) {
  return new Date(Math.max(Date.now(), changedAtMs(row) + 1)).toISOString();
}
