/*
 * Runs connections, transactions and the whole-file functions against real databases, in memory or
 * in a temporary folder. `openNotes` supplies the connection and its helpers, and its unique
 * column makes a repeated text the means to fail a transaction. Tests that reopen, copy or delete
 * a database pass a folder, since one in memory ends with its connection.
 */
import { writeFileSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { copyDatabase, findDamage, SQLite } from "./SQLite.ts";

async function openNotes(folder?: string) {
  const sqlite = new SQLite({ folder });
  const db = await sqlite.openDatabaseAsync("notes.db");
  await db.execAsync("PRAGMA journal_mode = WAL; CREATE TABLE notes (text TEXT UNIQUE)");
  const add = (text: string | number | undefined) => db.runAsync("INSERT INTO notes VALUES (?)", [text]);
  const texts = async () => (await db.getAllAsync("SELECT text FROM notes")).map((row) => row.text);
  return { sqlite, db, add, texts };
}

test("values keep their kind", async () => {
  const { add, texts } = await openNotes();
  await add("05");
  await add(5);
  // Too large for 32 bits but still a safe integer, so it is bound as a BigInt and the text column
  // keeps its plain digits.
  await add(2 ** 40);
  await add(undefined);
  expect(await texts()).toEqual(["05", "5", "1099511627776", null]);
});

test("a table whose defaults stand in double quotes can be rebuilt", async () => {
  const { db } = await openNotes();
  await db.execAsync('CREATE TABLE tags_new (id INTEGER, sync_state TEXT DEFAULT "synced")');
  await db.execAsync("ALTER TABLE tags_new RENAME TO tags; INSERT INTO tags (id) VALUES (1)");
  expect(await db.getAllAsync("SELECT * FROM tags")).toEqual([{ id: 1, sync_state: "synced" }]);
});

test("a failed transaction takes back its own rows and nobody else's", async () => {
  const { db, add, texts } = await openNotes();
  const transaction = db.withTransactionAsync(async () => {
    await add("inside");
    // The transaction has begun and holds its first row when `withTransactionAsync` returns. This
    // pause lets the two calls below arrive while it is open; a row that did not wait would be
    // rolled back with it.
    await setImmediate();
    await add("inside");
  });
  const outside = add("outside");
  const next = db.withTransactionAsync(() => add("next"));

  await expect(transaction).rejects.toThrow("UNIQUE");
  // Both waited for the same end and go on in the order of their calls, so "outside" is stored
  // before "next" begins its transaction.
  await Promise.all([outside, next]);
  expect(await texts()).toEqual(["outside", "next"]);
});

test("what can't be undone waits until its transaction is kept", async () => {
  const { db, add } = await openNotes();
  const told: string[] = [];
  async function addAndTell(text: string) {
    await add(text);
    db.whenKept(() => told.push(text));
  }
  await db.withTransactionAsync(async () => {
    // The inner call joins the outer transaction, so its follow-up goes on the outer list and runs
    // only after the outer COMMIT.
    await db.withTransactionAsync(() => addAndTell("first"));
    expect(told).toEqual([]);
  });
  await expect(
    db.withTransactionAsync(async () => {
      await addAndTell("second");
      // "first" is already stored, so this insert throws before its own `whenKept`. The rollback
      // also drops the follow-up noted for "second".
      await addAndTell("first");
    }),
  ).rejects.toThrow("UNIQUE");
  // Outside a transaction the follow-up runs at once.
  await addAndTell("third");
  expect(told).toEqual(["first", "third"]);
});

test("closing ends a transaction that is under way", async () => {
  const { sqlite, db, add } = await openNotes(temporaryFolder());
  const transaction = db.withTransactionAsync(async () => {
    await add("inside");
    await setImmediate();
    // Still counts as part of its transaction, so it doesn't wait but meets the closed engine,
    // whose error the test expects below.
    await add("too late");
  });
  await db.closeAsync();
  await expect(transaction).rejects.toThrow("not open");

  // Closing took the old connection out of the map, so this opens the file anew and shows what
  // really reached it.
  const reopened = await sqlite.openDatabaseAsync("notes.db");
  expect(await reopened.getAllAsync("SELECT text FROM notes")).toEqual([]);
  await reopened.closeAsync();
});

test("a copy holds what still stands in the log of an open database", async () => {
  const folder = temporaryFolder();
  const { add } = await openNotes(folder);
  await add("kept");
  // The source is still open in WAL mode here, so copying the bytes of notes.db alone could miss
  // the row.
  await copyDatabase({ from: join(folder, "notes.db"), to: join(folder, "copy.db") });
  expect(await findDamage(join(folder, "copy.db"), { table: "notes" })).toBeNull();

  const copy = await new SQLite({ folder }).openDatabaseAsync("copy.db");
  expect(await copy.getAllAsync("SELECT text FROM notes")).toEqual([{ text: "kept" }]);
  await copy.closeAsync();
});

test("what is no database with rows is damaged, and looking for a missing one creates none", async () => {
  const folder = temporaryFolder();
  const damageOf = (name: string) => findDamage(join(folder, name), { table: "notes" });
  writeFileSync(join(folder, "text.db"), "not a database".repeat(100));
  // To SQLite a file of zero bytes is a valid database without tables, unlike the text above.
  writeFileSync(join(folder, "empty.db"), "");
  expect(await damageOf("text.db")).toContain("not a database");
  expect(await damageOf("empty.db")).toBe("no tables");
  expect(await damageOf("missing.db")).toContain("unable to open");
  // The source is opened with `mode=rw` and fails before the backup starts, so neither missing.db
  // nor b.db appears in the folder.
  await expect(
    copyDatabase({ from: join(folder, "missing.db"), to: join(folder, "b.db") }),
  ).rejects.toThrow();
  expect(await readdir(folder)).toEqual(["empty.db", "text.db"]);
});

test("a deleted database leaves no file and begins anew", async () => {
  const folder = temporaryFolder();
  const { sqlite, add } = await openNotes(folder);
  await add("old");
  await sqlite.deleteDatabaseAsync("notes.db");
  expect(await readdir(folder)).toEqual([]);
  const db = await sqlite.openDatabaseAsync("notes.db");
  expect(await db.getFirstAsync("SELECT name FROM sqlite_schema")).toBeNull();
  await db.closeAsync();
});
