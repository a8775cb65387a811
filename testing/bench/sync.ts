/*
 * Measures the first sync of 10,000 documents: its time against bare requests and inserts, its
 * memory, and how long it holds up the event loop. It also counts what a second sync writes. One
 * group serves the single figures, and each timed round gets a new one, since a sync is a first
 * one only on an empty database. `openEmptyGroup` also makes the bare database that `copyBare`
 * fills from the same service.
 */
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { DatabaseSync } from "node:sqlite";
import { Database } from "../../src/domain/db/Database.ts";
import { DatabaseGate } from "../../src/domain/db/DatabaseGate.ts";
import { DatabaseService } from "../../src/domain/services/database/DatabaseService.ts";
import { SharedDatabase } from "../../src/domain/services/database/SharedDatabase.ts";
import { withWindowGroup } from "../../src/domain/services/groups/WindowGroupContext.ts";
import { createSyncServices } from "../../src/domain/services/sync/createSyncServices.ts";
import { SQLite } from "../../src/platform/SQLite.ts";
import { connectServiceProcess } from "../connectServiceProcess.ts";
import { durationOf, median } from "../durations.ts";
import { extraMemory } from "../extraMemory.ts";
import type { Report } from "./run.ts";

const DOCUMENTS = 10_000;
const ROUNDS = 7;

type Service = Awaited<ReturnType<typeof connectServiceProcess>>;

/** The first sync of a large group, and the next one, for which there is nothing to do. */
export async function bench(report: Report) {
  const { memory, longestWaitMs, writtenRows, rounds } = await measure();
  report("First sync of 10,000 documents", median(rounds.map(({ ownMs }) => ownMs)), "ms");
  report(
    "The same against bare requests and inserts",
    median(rounds.map(({ ownMs, bareMs }) => ownMs / bareMs)),
    "times",
    1.5,
  );
  report("Memory that it takes", memory / 1024 ** 2, "MB", 150);
  report("The longest that a window waits for an answer meanwhile", longestWaitMs, "ms", 100);
  report("Rows that the sync after it writes, besides that of the log", writtenRows, "rows", 0);
}

async function measure() {
  await using service = await connectServiceProcess({ documents: DOCUMENTS });
  const first = await openEmptyGroup(service, "first");
  // Samples about every 5 ms how late the event loop is. While it is held up, this process can
  // answer nobody, so the longest delay stands for the longest wait. It is enabled only around the
  // first pull.
  const waits = monitorEventLoopDelay({ resolution: 5 });
  waits.enable();
  const memory = await extraMemory(first.pull);
  waits.disable();
  const changes = await first.countChanges();
  await first.pull();
  // `total_changes()` counts from the opening of the connection, so the difference is what the
  // second pull wrote. With 20,500 before and 20,501 after, taking off the row of the log leaves
  // 0.
  const writtenRows = (await first.countChanges()) - changes - 1;
  await first.close();

  const rounds: { bareMs: number; ownMs: number }[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // The properties of the object below are evaluated in their written order, so the bare copy is
    // done before the pull begins.
    const group = await openEmptyGroup(service, `round${round}`);
    // In turn, so that other work on the machine slows both alike.
    rounds.push({
      bareMs: await durationOf(() => copyBare(service, group.bare)),
      ownMs: await durationOf(group.pull),
    });
    await group.close();
  }
  // The histogram holds nanoseconds: 12,000,000 becomes 12 ms.
  return { memory, longestWaitMs: waits.max / 1e6, writtenRows, rounds };
}

/** Two new databases for the sales group: one of the application, and a bare one with the same table. */
async function openEmptyGroup({ savrionClient, groupCredentials, files, folder }: Service, name: string) {
  const gate = new DatabaseGate();
  const databases = new Database({ sqlite: new SQLite({ folder: join(folder, name) }), gate });
  const shared = new SharedDatabase({ files, databases, gate });
  const database = new DatabaseService({ shared, databases, gate, groupCredentials });
  const { documentSync } = createSyncServices({ openDb: () => database.groupDb(), client: savrionClient });
  const db = await database.groupDbByName("sales");
  const bare = new DatabaseSync(join(folder, name, "bare.db"));
  // With a write-ahead log a commit costs less than with the default rollback journal, which keeps
  // the bare side fast.
  bare.exec("PRAGMA journal_mode = WAL");
  // In descending order "table" comes before "index", so the table exists when its indexes are
  // made. Indexes that SQLite makes by itself have no `sql`; they come with the table's own
  // statement.
  const schema = await db.getAllAsync<{ sql: string }>(
    "SELECT sql FROM sqlite_schema WHERE tbl_name = 'documents' AND sql IS NOT NULL ORDER BY type DESC",
  );
  for (const { sql } of schema) bare.exec(sql);

  return {
    bare,
    // The pull needs the window group around it, as `openDb` is not told which group is meant.
    pull: () => withWindowGroup("sales", documentSync.pull),
    async countChanges() {
      const row = await db.getFirstAsync<{ count: number }>("SELECT total_changes() AS count");
      return row?.count ?? 0;
    },
    async close() {
      bare.close();
      await databases.closeAllGroups();
      await databases.closeShared();
    },
  };
}

/** The least that anybody has to do for the same rows. */
async function copyBare({ bareFetch }: Service, bare: DatabaseSync) {
  const insert = bare.prepare(
    `INSERT INTO documents (uuid, server_id, title, description, content, filename, filepath, filesize, graph_indexed,
       graph_indexed_at, graph_chunk_count, has_embedding, created_at, updated_at)
     VALUES (:uuid, :id, :title, :description, :content, :filename, :filepath, :filesize, 1,
       :graph_indexed_at, :graph_chunk_count, 1, :created, :updated_at)`,
  );
  // Without this, `node:sqlite` throws when a document has a field that the statement does not
  // name.
  insert.setAllowUnknownNamedParameters(true);
  // The number of pages is known only from a reply, so `pages` starts at 1 to let the first
  // request through. At 200 a page, 10,000 documents take 50 requests.
  for (let page = 1, pages = 1; page <= pages; page++) {
    const list = await bareFetch(`api/documents?page=${page}&limit=200`);
    // One transaction for a page lets its inserts share a single commit.
    bare.exec("BEGIN");
    // The two flags are left out because the statement itself writes 1 for both.
    for (const { graph_indexed, has_embedding, ...document } of list.items) insert.run(document);
    bare.exec("COMMIT");
    pages = list.pages;
  }
}
