import type { SQLiteDatabase } from "../../platform/SQLite.ts";

export type Migration = { version: number; sql: string };

export const MigrationService = {
  /**
   * Applies what is newer than the highest version that the database has seen, lowest first. After a failure the
   * versions before stay, and the next call begins with the one that failed.
   */
  async apply(db: SQLiteDatabase, migrations: readonly Migration[]) {
    await db.execAsync(
      "CREATE TABLE IF NOT EXISTS schema_version (version INTEGER PRIMARY KEY, applied_at TEXT NOT NULL)",
    );
    const newest = await db.getFirstAsync<{ version: number | null }>(
      "SELECT MAX(version) AS version FROM schema_version",
    );
    const current = newest?.version ?? 0;
    const pending = migrations
      .filter(({ version }) => version > current)
      .sort((one, other) => one.version - other.version);
    if (pending.length === 0) return;

    // A rebuilt table is dropped on the way, which would delete the rows that refer to it. The switch has no
    // effect within a transaction. And nobody needs to wait for the disk after each version: one that a power
    // failure takes back is applied again.
    await db.execAsync("PRAGMA foreign_keys = OFF; PRAGMA synchronous = NORMAL");
    try {
      for (const { version, sql } of pending) {
        await db.withTransactionAsync(async () => {
          await db.execAsync(sql);
          await db.runAsync("INSERT INTO schema_version (version, applied_at) VALUES (?, ?)", [
            version,
            new Date().toISOString(),
          ]);
        });
      }
    } finally {
      await db.execAsync("PRAGMA foreign_keys = ON; PRAGMA synchronous = FULL");
    }
  },
};
