import type { OpenDb } from "../db/OpenDb.ts";
import { REAP_DEFERRED } from "../utils/syncNotes.ts";

export type SyncLogEntry = {
  entity: "tag" | "article" | "conference" | "document" | "dialog" | "cycle";
  direction: "pull" | "push";
  status: "ok" | "error" | "partial";
  count?: number | null;
  error?: string | null;
};

export type SyncLogRow = Required<SyncLogEntry> & { id: number; created_at: string };

const KEPT_OF_A_KIND = 20;
const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

/** What every pull and push of the current group came to. */
export class SyncLogRepository {
  readonly #openDb: OpenDb;

  constructor(openDb: OpenDb) {
    this.#openDb = openDb;
  }

  async log({ entity, direction, status, count = null, error = null }: SyncLogEntry) {
    const db = await this.#openDb();
    await db.runAsync(
      `INSERT INTO sync_log (entity, direction, status, count, error, created_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
      [entity, direction, status, count, error, new Date().toISOString()],
    );
    if (direction === "pull" && status === "ok") return;
    // The table is limited, and each minute without a connection adds some: they must not push out the last complete pull.
    await db.runAsync(
      `DELETE FROM sync_log WHERE id IN (
         SELECT id FROM sync_log WHERE entity = ? AND direction = ? AND status = ? ORDER BY id DESC LIMIT -1 OFFSET ?
       )`,
      [entity, direction, status, KEPT_OF_A_KIND],
    );
  }

  async getRecent(limit = 20) {
    const db = await this.#openDb();
    return db.getAllAsync<SyncLogRow>("SELECT * FROM sync_log ORDER BY created_at DESC, id DESC LIMIT ?", [
      limit,
    ]);
  }

  /** How many rows the last complete pull listed; null when no recent pull can tell. */
  async getLastCleanPullCount(entity: SyncLogEntry["entity"], maxAgeMs = WEEK_MS) {
    const db = await this.#openDb();
    const pulls = await db.getAllAsync<SyncLogRow>(
      `SELECT * FROM sync_log WHERE entity = ? AND direction = 'pull' AND status = 'ok'
       ORDER BY id DESC LIMIT 100`,
      [entity],
    );
    for (const pull of pulls) {
      const isRecent = Date.parse(pull.created_at) >= Date.now() - maxAgeMs;
      if (!isRecent) return null;
      // A pull that put off its deletions saw a doubtful list; that list must not confirm the next.
      if (!pull.error?.startsWith(REAP_DEFERRED)) return pull.count;
    }
    return null;
  }
}
