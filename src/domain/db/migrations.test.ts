/*
 * Takes databases at older versions, fills them with rows and applies the remaining migrations, to
 * prove that data survives or disappears as intended. The helper openAt stops at a chosen version
 * and fill writes rows that fit that version; a second call of MigrationService.apply then does
 * the upgrade under test. The last two tests look at the service's handling of a failure and at
 * the trigger that limits the sync log.
 */
import { expect, test } from "vitest";
import { SQLite, type SQLiteDatabase } from "../../platform/SQLite.ts";
import { insertRow } from "./insertRow.ts";
import { type Migration, MigrationService } from "./MigrationService.ts";
import { GROUP_MIGRATIONS, MIGRATIONS } from "./migrationFiles.ts";

/**
 * The tables require both dates and have no default for them; fixed values can also be compared
 * after the upgrade.
 */
const times = { created_at: "2026-03-14T09:30:05.042Z", updated_at: "2026-03-14T09:30:05.042Z" };

/**
 * With version 0 and no migrations only the schema_version table is created.
 */
async function openAt(version: number, migrations: Migration[]) {
  const db = await new SQLite({ folder: undefined }).openDatabaseAsync("test.db");
  await db.execAsync("PRAGMA foreign_keys = ON");
  await MigrationService.apply(
    db,
    migrations.filter((migration) => migration.version <= version),
  );
  return db;
}

/**
 * Needs a database of at least version 7, where dialogs and messages exist. The ids are fixed so
 * that the links between rows can be checked later.
 */
async function fill(db: SQLiteDatabase, version: number) {
  await insertRow(db, "tags", { id: 3, name: "Договоры", ...times });
  await insertRow(db, "documents", { id: 5, title: "Устав", content: "текст", ...times });
  await insertRow(db, "document_tags", { document_id: 5, tag_id: 3, sync_state: "pending_push" });
  const conference = { title: "Планёрка", recording_mode: "off", status: "live", ...times };
  await insertRow(db, "conferences", { id: 8, server_id: 80, ...conference });
  await insertRow(db, "conference_recordings", { id: 900, local_conference_id: 8, state: "published" });
  // Version 8 changes which modes the dialogs table takes, so older databases must be filled with
  // the older names.
  const modes = version < 8 ? ["graph_rag", "rag", "direct"] : ["agent_pattern", "agent_llm", "direct"];
  for (const [index, mode] of modes.entries()) {
    await insertRow(db, "dialogs", { id: index + 1, uuid: `dialog-${index}`, mode, ...times });
    const message = { dialog_id: index + 1, dialog_uuid: `dialog-${index}`, role: "user" };
    await insertRow(db, "messages", { ...message, content: "Привет", created_at: times.created_at });
  }
}

// Starting points on both sides of the changes matter: 7 still has the old dialog modes, while 23
// has just one step to go.
test.each([7, 10, 17, 21, 23])("a group database of version %i keeps its data", async (version) => {
  const db = await openAt(version, GROUP_MIGRATIONS);
  await fill(db, version);
  await MigrationService.apply(db, GROUP_MIGRATIONS);

  expect(await db.getFirstAsync("SELECT MAX(version) AS version FROM schema_version")).toEqual({
    version: 24,
  });
  expect(await db.getAllAsync("SELECT id, title, content, created_at, sync_state FROM documents")).toEqual([
    { id: 5, title: "Устав", content: "текст", created_at: times.created_at, sync_state: "synced" },
  ]);
  expect(await db.getAllAsync("SELECT * FROM document_tags")).toEqual([
    { document_id: 5, tag_id: 3, sync_state: "pending_push" },
  ]);
  // The join finds a row only if the conference kept its id 8, which the recording refers to.
  // Columns that came later are null for old rows.
  expect(
    await db.getAllAsync(
      `SELECT conferences.id, server_id, title, recording_mode, status, notify_on_start, state, media_url
       FROM conferences JOIN conference_recordings ON local_conference_id = conferences.id`,
    ),
  ).toEqual([
    {
      id: 8,
      server_id: 80,
      title: "Планёрка",
      recording_mode: "off",
      status: "live",
      notify_on_start: null,
      state: "published",
      media_url: null,
    },
  ]);
  // From version 7 this shows the renaming, graph_rag to agent_pattern and rag to agent_llm; from
  // later versions the modes merely stay. The inner SELECT leaves out the uuid of messages, which
  // would make the plain name uuid ambiguous.
  expect(
    await db.getAllAsync(
      "SELECT dialogs.id, uuid, mode, content FROM dialogs JOIN (SELECT dialog_id, content FROM messages) ON dialog_id = dialogs.id",
    ),
  ).toEqual([
    { id: 1, uuid: "dialog-0", mode: "agent_pattern", content: "Привет" },
    { id: 2, uuid: "dialog-1", mode: "agent_llm", content: "Привет" },
    { id: 3, uuid: "dialog-2", mode: "direct", content: "Привет" },
  ]);

  // The table of version 4 allows only 'possible' and 'off', so this insert succeeds only if the
  // rule was widened.
  await insertRow(db, "conferences", { title: "Запись", recording_mode: "always_on", ...times });
  await db.runAsync("DELETE FROM dialogs WHERE id = 1");
  // Each of the three dialogs had one message, and the one of the deleted dialog must go with it:
  // 3 - 1 = 2.
  expect(await db.getFirstAsync("SELECT COUNT(*) AS count FROM messages")).toEqual({ count: 2 });
});

test("of equal messages the one that the server knows stays, else the oldest", async () => {
  // Version 9 is the last one before the cleanup of duplicates, so equal messages can still be
  // inserted.
  const db = await openAt(9, GROUP_MIGRATIONS);
  await insertRow(db, "dialogs", { id: 1, ...times });
  const messages = [
    { id: 1, content: "known" },
    { id: 2, content: "known" },
    { id: 3, content: "known", uuid: "a" },
    { id: 4, content: "unknown" },
    { id: 5, content: "unknown" },
    { id: 6, content: "Unknown" },
    { id: 7, content: "unknown", role: "assistant" },
  ];
  for (const message of messages) {
    const common = { dialog_id: 1, dialog_uuid: "d", role: "user", created_at: times.created_at };
    // The message is spread last, so its own role replaces the common "user" for id 7.
    await insertRow(db, "messages", { ...common, ...message });
  }
  await MigrationService.apply(db, GROUP_MIGRATIONS);
  const left = await db.getAllAsync("SELECT id FROM messages ORDER BY id");
  // Of 1, 2 and 3 the one with a uuid stays; of 4 and 5 the lower id. Number 6 differs by its
  // capital letter and 7 by its role, so neither is a duplicate.
  expect(left.map(({ id }) => id)).toEqual([3, 4, 6, 7]);
});

test("the shared database of version 10 loses old data of groups and keeps the contact book", async () => {
  // Version 11, which belongs to the shared list alone, is the first still to come and clears the
  // group data.
  const db = await openAt(10, MIGRATIONS);
  await fill(db, 10);
  await insertRow(db, "organizations", { uuid: "o", name: "Ромашка", ...times });
  await MigrationService.apply(db, MIGRATIONS);

  const counts = await db.getFirstAsync(
    `SELECT (SELECT COUNT(*) FROM messages) AS messages, (SELECT COUNT(*) FROM documents) AS documents,
     (SELECT COUNT(*) FROM organizations) AS organizations`,
  );
  expect(counts).toEqual({ messages: 0, documents: 0, organizations: 1 });
});

test("a group database lacks the tables of the shared one", async () => {
  const db = await openAt(24, GROUP_MIGRATIONS);
  const shared = await db.getAllAsync(
    "SELECT name FROM sqlite_schema WHERE name IN ('organizations', 'preferences_mirror', 'push_notifications')",
  );
  expect(shared).toEqual([]);
});

test("a failed version leaves nothing behind and is the first of the next run", async () => {
  const db = await openAt(0, []);
  // The first two statements succeed before the third fails, so there is a new table and a row to
  // take back.
  const broken = {
    version: 2,
    sql: "CREATE TABLE b (id); INSERT INTO a VALUES (2); INSERT INTO missing VALUES (1)",
  };
  const first = { version: 1, sql: "CREATE TABLE a (id)" };
  const last = { version: 3, sql: "INSERT INTO a VALUES (3)" };
  // The list is given in reverse; version 1 can only have been applied first because apply sorts
  // it.
  await expect(MigrationService.apply(db, [last, broken, first])).rejects.toThrow("no such table: missing");
  expect(await db.getAllAsync("SELECT version FROM schema_version")).toEqual([{ version: 1 }]);
  // The switch is turned off for the run, and must be on again after an error too.
  expect(await db.getFirstAsync("PRAGMA foreign_keys")).toEqual({ foreign_keys: 1 });

  await MigrationService.apply(db, [last, { version: 2, sql: "CREATE TABLE b (id)" }, first]);
  // Creating b again would fail had the first attempt left it, and a 2 would appear here had its
  // insert stayed.
  expect(await db.getAllAsync("SELECT id FROM a")).toEqual([{ id: 3 }]);
});

test("the sync log keeps its 500 newest entries, whatever the order of writing", async () => {
  const db = await openAt(2, GROUP_MIGRATIONS);
  const log = (minute: number) =>
    insertRow(db, "sync_log", {
      entity: "tag",
      direction: "pull",
      status: "ok",
      created_at: new Date(Date.UTC(2026, 2, 14, 0, minute)).toISOString(),
    });
  // Written from newest to oldest, 500 entries fill the log exactly. Minute 0 is then the 501st
  // and the oldest, so it is removed at once; minute 501 pushes out minute 1, which leaves 2 to
  // 501. A limit by id would have dropped minute 500 first.
  for (let minute = 500; minute > 0; minute--) await log(minute);
  await log(0);
  await log(501);
  expect(await db.getFirstAsync("SELECT COUNT(*) AS count, MIN(created_at) AS oldest FROM sync_log")).toEqual(
    { count: 500, oldest: "2026-03-14T00:02:00.000Z" },
  );
});
