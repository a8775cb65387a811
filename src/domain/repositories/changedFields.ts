import { createHash } from "node:crypto";
import type { SQLiteDatabase } from "../../platform/SQLite.ts";
import { plainValue } from "../utils/plainValue.ts";
import type { SyncedRow } from "./syncedRows.ts";

/**
 * Remembers what was changed of the rows of one table since they were as on the server, and what stood there before. It
 * lies beside the ids of the rows, under a type of its own.
 */
export function changedFields(table: string) {
  const type = `${table} changed`;

  /** The names with the marks of their old values. Null when nobody knows. */
  async function get(db: SQLiteDatabase, id: number): Promise<Map<string, string> | null> {
    const note = await db.getFirstAsync<{ uuid: string }>(
      "SELECT uuid FROM entity_sync_map WHERE entity_type = ? AND local_id = ?",
      [type, id],
    );
    return note && new Map(Object.entries(JSON.parse(note.uuid).fields));
  }

  return {
    get,

    /** For a row as it was before. */
    async note(db: SQLiteDatabase, row: SyncedRow, names: string[]) {
      const { id, sync_state } = row;
      const earlier = sync_state === "synced" ? new Map<string, string>() : await get(db, id);
      // A new row, or one that an earlier version of the application has changed.
      if (!earlier) return;
      const old = new Map<string, unknown>(Object.entries(row));
      const fields = {
        ...Object.fromEntries(names.map((name) => [name, markOf(old.get(name))])),
        ...Object.fromEntries(earlier),
      };
      await db.runAsync(
        `INSERT OR REPLACE INTO entity_sync_map (entity_type, local_id, server_id, uuid, last_synced_at)
         VALUES (?, ?, 0, ?, '')`,
        // The column takes no text twice.
        [type, id, JSON.stringify({ id, fields })],
      );
    },

    async forget(db: SQLiteDatabase, id: number) {
      await db.runAsync("DELETE FROM entity_sync_map WHERE entity_type = ? AND local_id = ?", [type, id]);
    },
  };
}

/** Tells one value from another. */
export const markOf = (value: unknown) =>
  createHash("sha256")
    .update(String(plainValue(value)))
    .digest("base64url")
    .slice(0, 16);
