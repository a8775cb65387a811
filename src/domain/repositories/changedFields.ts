import type { SQLiteDatabase } from "../../platform/SQLite.ts";
import type { SyncedRow } from "./syncedRows.ts";

type ChangedRow = Pick<SyncedRow, "id" | "sync_state">;

/**
 * Remembers what was changed of the rows of one table since they were as on the server. It stands beside their ids, under
 * a type of its own.
 */
export function changedFields(table: string) {
  const type = `${table} changed`;

  /** Undefined when nobody knows. */
  async function get(db: SQLiteDatabase, id: number) {
    const note = await db.getFirstAsync<{ uuid: string }>(
      "SELECT uuid FROM entity_sync_map WHERE entity_type = ? AND local_id = ?",
      [type, id],
    );
    return note?.uuid.split(" ").slice(1);
  }

  return {
    get,

    /** For a row as it was before. */
    async note(db: SQLiteDatabase, { id, sync_state }: ChangedRow, names: string[]) {
      const before = sync_state === "synced" ? [] : await get(db, id);
      // A new row, or one that an earlier version of the application has changed.
      if (!before) return;
      const all = new Set([...before, ...names]);
      await db.runAsync(
        `INSERT OR REPLACE INTO entity_sync_map (entity_type, local_id, server_id, uuid, last_synced_at)
         VALUES (?, ?, 0, ?, '')`,
        // The column takes no text twice.
        [type, id, [id, ...all].join(" ")],
      );
    },

    async forget(db: SQLiteDatabase, id: number) {
      await db.runAsync("DELETE FROM entity_sync_map WHERE entity_type = ? AND local_id = ?", [type, id]);
    },
  };
}
