/*
 * Checks that everything up to the last reported step is still stored, then writes numbered steps
 * without end until the process is killed. Each step touches the preferences, the group
 * credentials and the group databases, and its number is reported only after all of them are
 * written. A kill can therefore leave one step partly written and unreported; the next process
 * checks the reported ones and repeats that step under the same number.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { createStringEncryption } from "../shell/desktop/stringEncryption.ts";
import { MigrationService } from "../src/domain/db/MigrationService.ts";
import { GROUP_MIGRATIONS } from "../src/domain/db/migrationFiles.ts";
import {
  database,
  databases,
  groupCredentials,
  installHost,
  preferences,
  secureStore,
} from "../src/main-domain/services.ts";
import { fakeHost } from "./fakeHost.ts";

// Started by killedProcess.test.ts with the number of the last step that an earlier process has reported.

const GROUP_COUNT = 3;
const dataFolder = process.env.KORVAN_DATA_DIR ?? "";
const now = new Date().toISOString();

/**
 * Must bear repetition, as a step cut short is run again: hence INSERT OR REPLACE with the step as
 * the id. Credentials rotate over three groups, so step 10 overwrites what step 7 left in
 * `group1`.
 */
async function write(step: number) {
  await preferences.save({ lastSeenUpdateTime: step });
  await groupCredentials.upsert(`group${step % GROUP_COUNT}`, { user_id_on_server: step });
  for (const group of ["", "abc"]) {
    const db = await database.groupDbByName(group);
    await db.runAsync(
      "INSERT OR REPLACE INTO tags (id, name, created_at, updated_at) VALUES (?, 'tag', ?, ?)",
      [step, now, now],
    );
  }
  if (step % 4 === 0) await writeOldDatabase(`old${step}`);
}

/** A group database of an earlier version, which is brought up to date by its first use. */
async function writeOldDatabase(group: string) {
  await groupCredentials.upsert(group, {});
  const old = await databases.openGroup(group);
  // Stops at version 7, so that the later migrations are left for `groupDbByName` below and a kill
  // may strike in the middle of them.
  await MigrationService.apply(
    old,
    GROUP_MIGRATIONS.filter(({ version }) => version <= 7),
  );
  await old.execAsync(`
    INSERT OR IGNORE INTO dialogs (id, mode, created_at, updated_at) VALUES (1, 'direct', '', '');
    INSERT OR IGNORE INTO messages (id, dialog_id, dialog_uuid, role, content, created_at)
      VALUES (1, 1, '', 'user', 'Привет', '');
  `);
  await database.groupDbByName(group);
}

async function verify(lastStep: number) {
  // Nothing in this module writes the password, so it has to be in the store before the first
  // check.
  const password = await secureStore.getItemAsync("password");
  if (password !== "secret") throw new Error(`Lost the password with the old key: ${password}`);
  const { lastSeenUpdateTime } = await preferences.load();
  expectAtLeast(lastSeenUpdateTime, lastStep, "preference");
  // Only the last three steps can still be found in the credentials: for 10 these are 8, 9 and 10
  // in `group2`, `group0` and `group1`. A higher number passes too, since an unreported step 11
  // may have replaced 8.
  for (let step = Math.max(1, lastStep - GROUP_COUNT + 1); step <= lastStep; step++) {
    const connection = await groupCredentials.get(`group${step % GROUP_COUNT}`);
    expectAtLeast(connection?.user_id_on_server, step, "connection");
  }
  for (const group of ["", "abc"]) {
    const db = await database.groupDbByName(group);
    // Steps start at 1 and each adds one id, so the count has to reach `lastStep`. Later ids are
    // left out, or an unreported step could hide a lost one.
    const tags = await db.getFirstAsync<{ count: number }>(
      "SELECT COUNT(*) AS count FROM tags WHERE id <= ?",
      [lastStep],
    );
    expectAtLeast(tags?.count, lastStep, `tags of "${group}"`);
  }
  for (const name of readdirSync(process.env.KORVAN_DB_DIR ?? "")) {
    // Names that don't match, such as a journal beside a database, give NaN and are skipped.
    const step = Number(/^qel_old(\d+)\.db$/.exec(name)?.[1]);
    if (!step) continue;
    const db = await database.groupDbByName(`old${step}`);
    const schema = await db.getFirstAsync<{ version: number }>(
      "SELECT MAX(version) AS version FROM schema_version",
    );
    expectAtLeast(schema?.version, 24, `version of ${name}`);
    // An unreported step may have been cut off before its message was inserted, so only its schema
    // is checked.
    if (step > lastStep) continue;
    const messages = await db.getFirstAsync<{ count: number }>("SELECT COUNT(*) AS count FROM messages");
    expectAtLeast(messages?.count, 1, `messages of ${name}`);
  }
}

/**
 * A missing row or value counts as 0, and so fails as soon as at least 1 is expected.
 */
function expectAtLeast(value: number | null | undefined, least: number, what: string) {
  if ((value ?? 0) < least) throw new Error(`Lost ${what}: ${value} instead of ${least}`);
}

const encryption = createStringEncryption(join(dataFolder, "keys"));
installHost(fakeHost({ folder: dataFolder, encryption }));
await groupCredentials.upsert("abc", {});
const lastStep = Number(process.argv[2]);
await verify(lastStep);
// With 0 as the argument the first step is 1. A failed check throws before this loop, so nothing
// more is written over the evidence.
for (let step = lastStep + 1; ; step++) {
  await write(step);
  process.send?.(step);
}
