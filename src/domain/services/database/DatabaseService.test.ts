/*
 * Runs DatabaseService against real SQLite files in a temporary folder, with the real gate,
 * migrations and file system; only the check for group credentials is faked. The tests cover which
 * file a group works on, how first calls share one opening, and how calls, transactions and file
 * replacements wait for each other. Several of them start promises without awaiting them at once,
 * because the order in which calls begin is what they test.
 */
import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { FileSystem } from "../../../platform/FileSystem.ts";
import { SQLite } from "../../../platform/SQLite.ts";
import { Database } from "../../db/Database.ts";
import { DatabaseGate } from "../../db/DatabaseGate.ts";
import { insertRow } from "../../db/insertRow.ts";
import { MigrationService } from "../../db/MigrationService.ts";
import { GROUP_MIGRATIONS } from "../../db/migrationFiles.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";
import { DatabaseService } from "./DatabaseService.ts";
import { SharedDatabase } from "./SharedDatabase.ts";

const times = { created_at: "2026-03-14T09:30:05.042Z", updated_at: "2026-03-14T09:30:05.042Z" };

function createService() {
  const dataFolder = temporaryFolder();
  const folder = join(dataFolder, "documents", "SQLite");
  // The same gate goes to all three objects, so that calls and replacements meet at one place.
  // With separate gates they would not wait for each other.
  const gate = new DatabaseGate();
  const databases = new Database({ sqlite: new SQLite({ folder }), gate });
  const shared = new SharedDatabase({ files: new FileSystem({ dataFolder }), databases, gate });
  // Each name except "forgotten" counts as connected.
  const groupCredentials = { has: async (shortName: unknown) => shortName !== "forgotten" };
  const database = new DatabaseService({ shared, databases, gate, groupCredentials });
  return { folder, databases, database };
}

test.each([
  { group: "abc", expected: "qel_abc.db" },
  { group: "dunmara", expected: "qel.db" },
])("a call of $group works on $expected", async ({ group, expected }) => {
  const { database } = createService();
  const db = await withWindowGroup(group, async () => {
    // The pause makes the rest run in a later turn of the event loop, which shows that the
    // window's group survives an await.
    await setTimeout(1);
    return database.groupDb();
  });
  expect(db.name).toBe(expected);
});

test("without a connected group there is no database, and none is made", async () => {
  const { database, folder } = createService();
  for (const group of [null, "forgotten"]) {
    const call = withWindowGroup(group, () => database.groupDb());
    await expect(call).rejects.toMatchObject({ name: "AuthError", message: "Missing baseUrl/group" });
  }
  // Counting, unlike groupDb, does not reject for a group without credentials but reports 0, and
  // the next line checks that no file was created along the way.
  expect(await database.documentsCountByGroup(["forgotten", ""])).toEqual({ forgotten: 0, "": 0 });
  expect(readdirSync(folder)).not.toContain("qel_forgotten.db");
});

test("the first calls for a group wait for its tables and share one database", async () => {
  const { database } = createService();
  // The names differ only in case and must lead to the same database. All three calls start before
  // any has finished, so an insert that did not wait for the migrations would find no tags table.
  const names = ["abc", "ABC", "abc"];
  const counts = names.map(async (name) => {
    const db = await database.groupDbByName(name);
    await insertRow(db, "tags", { name, ...times });
    return db;
  });
  const [db, ...others] = await Promise.all(counts);
  expect(others).toEqual([db, db]);
  expect(await db?.getFirstAsync("SELECT COUNT(*) AS count FROM tags")).toEqual({ count: 3 });
});

test("a transaction under way is finished before the files are replaced", async () => {
  const { database } = createService();
  await withWindowGroup("abc", async () => {
    const db = await database.groupDb();
    const transaction = db.withTransactionAsync(async () => {
      // The transaction asks for the database again for each row, so the replacement is requested
      // while such calls are still to come. A count of 100 shows that they were let through and
      // committed.
      for (let row = 0; row < 100; row++)
        await insertRow(await database.groupDb(), "tags", { name: "а", ...times });
    });
    await Promise.all([transaction, database.replaceFiles(async () => {})]);
    // The handle is fetched again, because the replacement closes the databases that were open
    // before.
    const reopened = await database.groupDb();
    expect(await reopened.getFirstAsync("SELECT COUNT(*) AS count FROM tags")).toEqual({ count: 100 });
  });
});

test("calls wait while the files are replaced and then see the new ones", async () => {
  const { folder, database } = createService();
  const addTag = async (group: string, name: string) => {
    const db = await database.groupDbByName(group);
    await insertRow(db, "tags", { name, ...times });
  };
  await addTag("abc", "old");
  await addTag("", "kept");

  // Not awaited here, so that the replacement is requested while this call is under way. Its row
  // still goes into the old file and disappears with it.
  const early = addTag("abc", "early");
  let isReplaced = false;
  const replaced = database.replaceFiles(async () => {
    await setTimeout(20);
    // The -wal and -shm files belong to the database file and have to go with it, or SQLite could
    // meet an old log beside a new file. With force, one that does not exist is no error.
    for (const ending of ["", "-wal", "-shm"]) rmSync(join(folder, `qel_abc.db${ending}`), { force: true });
    isReplaced = true;
  });
  await early;
  // This call starts during the replacement and may finish only after it, so its row is the one
  // found in the new file. The second replacement has to wait for the first in the same way.
  const late = addTag("abc", "late").then(() => expect(isReplaced).toBe(true));
  const second = database.replaceFiles(async () => expect(isReplaced).toBe(true));
  await Promise.all([replaced, late, second]);

  const tagsOf = async (group: string) =>
    (await database.groupDbByName(group)).getAllAsync("SELECT name FROM tags");
  expect(await tagsOf("abc")).toEqual([{ name: "late" }]);
  expect(await tagsOf("")).toEqual([{ name: "kept" }]);
});

test("a database of the newest version gets the indexes that came later", async () => {
  const { databases, database } = createService();
  // The migrations are applied past the service, so the database is already at the newest version
  // when the service first opens it.
  await MigrationService.apply(await databases.openGroup("abc"), GROUP_MIGRATIONS);
  const db = await database.groupDbByName("abc");
  for (const query of [
    "SELECT id FROM documents ORDER BY updated_at DESC",
    "SELECT id FROM messages WHERE dialog_id = 1 ORDER BY created_at",
  ]) {
    const steps = await db.getAllAsync<{ detail: string }>(`EXPLAIN QUERY PLAN ${query}`);
    // Exactly one step is expected: a separate sort for the ORDER BY would show up as a second
    // one.
    expect(steps.map(({ detail }) => detail)).toEqual([expect.stringContaining("USING COVERING INDEX")]);
  }
});

test("a long row of calls lets timers fire, and keeps its order", async () => {
  const { database } = createService();
  await database.groupDbByName("abc");
  let hasFired = false;
  // The global function is named in full because setTimeout is imported here as the version that
  // returns a promise.
  globalThis.setTimeout(() => {
    hasFired = true;
  });
  const order: number[] = [];
  const call = async (number: number) => {
    await (await database.groupDbByName("abc")).getFirstAsync("SELECT 1");
    order.push(number);
  };
  const startedAt = performance.now();
  // Awaits that settle without leaving the microtask queue would keep the timer from ever firing.
  // The limit of five seconds turns that into a failed expectation instead of an endless loop.
  while (!hasFired && performance.now() - startedAt < 5000) {
    await Promise.all([call(order.length), call(order.length + 1)]);
  }
  expect(hasFired).toBe(true);
  expect(order).toEqual(order.map((_, index) => index));
});

test("a long transaction does not hold up the replacement, even when it asks for its database again", async () => {
  const { database } = createService();
  const db = await database.groupDbByName("abc");
  const { promise: replacement, resolve: begin } = Promise.withResolvers<void>();
  const transaction = db.withTransactionAsync(async () => {
    // The transaction goes on only once the replacement has begun, and then asks for its database.
    // If each waited for the other, the test would hang; instead the transaction is rejected and
    // the replacement completes.
    await replacement;
    await insertRow(await database.groupDbByName("abc"), "tags", { name: "late", ...times });
  });
  await Promise.all([
    expect(transaction).rejects.toThrow("not open"),
    database.replaceFiles(async () => {
      begin();
      await setTimeout(20);
    }),
  ]);
});

test("a replacement that fails leaves the databases in use", async () => {
  const { database } = createService();
  const failed = database.replaceFiles(() => Promise.reject(new Error("disk full")));
  await expect(failed).rejects.toThrow("disk full");
  // The error reaches the caller, yet the databases can be opened again afterwards.
  expect((await database.sharedDb()).isOpen).toBe(true);
});

test("a shared database that cannot be opened stops neither the start nor the groups, until it is replaced", async () => {
  const { folder, database } = createService();
  // A folder in the place of the file makes opening fail.
  mkdirSync(join(folder, "qel.db"), { recursive: true });
  await database.init();
  await expect(database.sharedDb()).rejects.toThrow("Не удалось открыть базу данных");
  expect((await database.groupDbByName("abc")).isOpen).toBe(true);

  // The replacement takes the folder away, and the next call opens the database anew instead of
  // repeating the earlier failure.
  await database.replaceFiles(async () => rmSync(join(folder, "qel.db"), { recursive: true }));
  expect((await database.sharedDb()).isOpen).toBe(true);
});

test("documents are counted group by group, whatever happens to one of them", async () => {
  const { folder, database } = createService();
  const document = { title: "Устав", ...times };
  const db = await database.groupDbByName("abc");
  await insertRow(db, "documents", document);
  await insertRow(db, "documents", { ...document, sync_state: "pending_push" });
  // A document waiting to be deleted is not counted, so abc has 2 of its 3 rows. The group bad has
  // a folder where its file should be and yields 0 without spoiling the other counts.
  await insertRow(db, "documents", { ...document, sync_state: "pending_delete" });
  mkdirSync(join(folder, "qel_bad.db"));
  expect(await database.documentsCountByGroup(["bad", "abc", ""])).toEqual({ bad: 0, abc: 2, "": 0 });
});
