/*
 * Times two things on SQLite files in a temporary folder: opening and migrating a new group
 * database, and reading 10,000 documents through the application's database layer. The second part
 * goes on with the last database of the first, so their order matters. A bare connection to the
 * same file gives the time to compare with.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { Database } from "../../src/domain/db/Database.ts";
import { DatabaseGate } from "../../src/domain/db/DatabaseGate.ts";
import { MigrationService } from "../../src/domain/db/MigrationService.ts";
import { GROUP_MIGRATIONS } from "../../src/domain/db/migrationFiles.ts";
import { SQLite } from "../../src/platform/SQLite.ts";
import { medianDurationOf } from "../durations.ts";

type Report = (name: string, value: number, unit: string, goal?: number) => void;

const ALL_DOCUMENTS = "SELECT * FROM documents ORDER BY id";

export async function bench(report: Report) {
  const folder = mkdtempSync(join(tmpdir(), "korvan-bench-"));
  const databases = new Database({ sqlite: new SQLite({ folder }), gate: new DatabaseGate() });
  try {
    let newest = 0;
    const openingMs = await medianDurationOf(async () => {
      // Counting up gives each run a new name, so that none finds a database which an earlier one
      // has migrated.
      const db = await databases.openGroup(`group${++newest}`);
      await MigrationService.apply(db, GROUP_MIGRATIONS);
    });
    report("Open and migrate a new group database", openingMs, "ms", 50);

    const db = await databases.openGroup(`group${newest}`);
    // The recursive query counts from 1 to 10,000, and each number becomes one row with a content
    // of 500 letters.
    await db.execAsync(`
      WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < 10000)
      INSERT INTO documents (uuid, server_id, title, content, filename, filesize, created_at, updated_at)
        SELECT 'document-' || n, n, 'Договор № ' || n, printf('%.500c', 'т'), n || '.pdf', n * 1000,
          '2026-03-14T09:30:05.042Z', '2026-03-14T09:30:05.042Z' FROM numbers
    `);
    const bare = new DatabaseSync(join(folder, db.name));
    // Preparing is inside the timed function, so each bare run pays for it too.
    const bareMs = await medianDurationOf(async () => bare.prepare(ALL_DOCUMENTS).all());
    const readingMs = await medianDurationOf(() => db.getAllAsync(ALL_DOCUMENTS));
    bare.close();
    report("Read 10,000 documents", readingMs, "ms");
    report("Read 10,000 documents against the bare statement", readingMs / bareMs, "times", 1.3);
  } finally {
    // The databases are closed first, as Windows does not delete open files.
    await databases.closeAllGroups();
    rmSync(folder, { recursive: true });
  }
}
