/*
 * Runs the import of a JSON contact book against a database that has all of the migrations, and
 * looks at the rows, at the file and at the returned result. Both tests begin with openShared,
 * which puts the book into a temporary folder and hands back the path, the database and the
 * migrator. The first follows one database through three runs, so its steps depend on their order;
 * the second shows the rollback.
 */
import { existsSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../../testing/temporaryFolder.ts";
import { FileSystem } from "../../platform/FileSystem.ts";
import { SQLite } from "../../platform/SQLite.ts";
import { JsonToSqliteMigrator } from "./JsonToSqliteMigrator.ts";
import { MigrationService } from "./MigrationService.ts";
import { MIGRATIONS } from "./migrationFiles.ts";

/**
 * Foreign keys must be on here, since the test with the bad link counts on SQLite to refuse it.
 */
async function openShared(book: unknown) {
  const files = new FileSystem({ dataFolder: temporaryFolder() });
  const path = `${files.documentDirectory}calllog_data.json`;
  if (book) writeFileSync(path, JSON.stringify(book));
  const db = await new SQLite({ folder: undefined }).openDatabaseAsync("qel.db");
  await db.execAsync("PRAGMA foreign_keys = ON");
  await MigrationService.apply(db, MIGRATIONS);
  return { db, path, migrator: new JsonToSqliteMigrator({ files }) };
}

/**
 * The gaps are deliberate input: dates, uuids, a phone id and a link id are absent, and one phone
 * has "normalized" in place of "normalized_number". The importer never reads "calls", so that
 * entry must do no harm.
 */
const book = {
  organizations: [{ id: 10, uuid: "o", name: "Ромашка", inn: "123", created_at: "2020-01-01T00:00:00.000Z" }],
  contacts: [{ id: 20, name: "Анна", position: "Директор" }],
  phones: [
    { id: 30, phone_number: "+7 495", normalized: "7495" },
    { phone_number: "1", normalized_number: "1", is_active: false, metadata: { source: "sim" } },
  ],
  organizationPhones: [{ organization_id: 10, phone_id: 30 }],
  contactPhones: [
    { contact_id: 20, phone_id: 30 },
    { id: 7, contact_id: 20, phone_id: 31 },
  ],
  calls: [{ id: 1 }],
};

test("the book is imported once, with its ids and links", async () => {
  const { db, path, migrator } = await openShared(book);
  expect(await migrator.run(db)).toEqual({ migrated: true });
  expect(
    await db.getAllAsync("SELECT id, uuid, name, inn, updated_at, sync_state FROM organizations"),
  ).toEqual([
    {
      id: 10,
      uuid: "o",
      name: "Ромашка",
      inn: "123",
      updated_at: "2020-01-01T00:00:00.000Z",
      sync_state: "synced",
    },
  ]);
  // The second phone came without an id, so SQLite gave it the highest one plus one, 30 + 1 = 31,
  // which the contact link with phone_id 31 relies on.
  expect(await db.getAllAsync("SELECT id, normalized_number, is_active, metadata FROM phones")).toEqual([
    { id: 30, normalized_number: "7495", is_active: 1, metadata: "{}" },
    { id: 31, normalized_number: "1", is_active: 0, metadata: '{"source":"sim"}' },
  ]);
  expect(await db.getAllAsync("SELECT id FROM organization_phones")).toEqual([{ id: -1 }]);
  // The counter runs on across the link tables: the organization link took -1, so this one gets
  // -2, while 7 is kept.
  expect(await db.getAllAsync("SELECT id, phone_id FROM contact_phones ORDER BY id")).toEqual([
    { id: -2, phone_id: 30 },
    { id: 7, phone_id: 31 },
  ]);
  expect([existsSync(path), existsSync(`${path}.bak`)]).toEqual([false, true]);
  expect(await migrator.run(db)).toEqual({ migrated: false, reason: "no_json_file" });

  // A second file does not touch a book that is in use.
  writeFileSync(path, "not even JSON");
  // Text that cannot be parsed raises no error here, because the look at organizations comes
  // before the parsing.
  expect(await migrator.run(db)).toEqual({ migrated: false, reason: "already_migrated" });
  expect(existsSync(path)).toBe(false);
});

test("a file with one bad record imports nothing and stays", async () => {
  const { db, path, migrator } = await openShared({
    ...book,
    contactPhones: [{ contact_id: 20, phone_id: 99 }],
  });
  await expect(migrator.run(db)).rejects.toThrow("FOREIGN KEY");
  // Organizations are inserted long before the link to phone 99 fails, so an empty table proves
  // the rollback.
  expect(await db.getAllAsync("SELECT id FROM organizations")).toEqual([]);
  expect(existsSync(path)).toBe(true);
});
