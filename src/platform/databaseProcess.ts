/*
 * Serves slow database work through serveCalls, with each call opening its own connection by path
 * and closing it before it returns. A failure in compact reaches the caller, inspect turns one
 * into a text, and the two lookups treat it as nothing found.
 */
import type { DatabaseSync } from "node:sqlite";
import { serveCalls } from "./BackgroundCalls.ts";
import { NO_TABLES, openExisting } from "./SQLite.ts";

export type DatabaseProcess = typeof functions;

/** Each blocks until it has read or written the whole file, or at least until a sleeping disk has woken up. */
const functions = {
  compact(path: string) {
    const engine = openExisting(path);
    try {
      // The order matters: VACUUM rewrites the file, and the checkpoint then moves what the
      // write-ahead log still holds into it and cuts the log to zero bytes.
      engine.exec("PRAGMA secure_delete = ON; VACUUM; PRAGMA wal_checkpoint(TRUNCATE)");
    } finally {
      engine.close();
    }
  },

  // Gives null for a sound file with a row in the table, otherwise the reason as text.
  inspect(path: string, table: string) {
    let engine: DatabaseSync | null = null;
    try {
      engine = openExisting(path);
      const finding = engine.prepare("PRAGMA quick_check(1)").get()?.quick_check;
      if (finding !== "ok") return String(finding);
      if (!engine.prepare("SELECT 1 FROM sqlite_schema LIMIT 1").get()) return NO_TABLES;
      return engine.prepare(`SELECT 1 FROM ${table} LIMIT 1`).get() ? null : `no rows in ${table}`;
    } catch (error) {
      return error instanceof Error ? error.message : String(error);
    } finally {
      engine?.close();
    }
  },

  lookForRows(path: string, tables: readonly string[]) {
    const hasRows = read(path, (db) => {
      const names = db.prepare("SELECT name FROM sqlite_schema").all();
      // Selecting from an absent table would throw, and read would then turn a row found elsewhere
      // into "no rows".
      const present = tables.filter((table) => names.some(({ name }) => name === table));
      return present.some((table) => db.prepare(`SELECT 1 FROM ${table} LIMIT 1`).get() !== undefined);
    });
    return hasRows ?? false;
  },

  lookForText(path: string, sql: string) {
    return read(path, (db) => {
      const [text] = Object.values(db.prepare(sql).get() ?? {});
      return typeof text === "string" ? text : null;
    });
  },
};

void serveCalls(functions);

/** Null when the file cannot be read. */
function read<Answer>(path: string, look: (db: DatabaseSync) => Answer) {
  let engine: DatabaseSync | null = null;
  try {
    engine = openExisting(path);
    return look(engine);
  } catch {
    return null;
  } finally {
    engine?.close();
  }
}
