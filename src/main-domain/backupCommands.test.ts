/*
 * Runs the backup commands on real files and SQLite databases in a temporary profile: making,
 * listing, previewing, deleting and restoring backups, and telling of lost or damaged data at a
 * start. Most tests take a profile from `createProfileWithBackup`, harm its data or its backup,
 * and start another domain on the same folder, which plays the next process of the application.
 * Expectations are then read from the command's answer, from the rows in the databases and from
 * the names in the folders. Tests that move the clock set it right again when they end, as it
 * would otherwise reach into the next ones.
 */
import fs, {
  chmodSync,
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout } from "node:timers/promises";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { fakeEncryption } from "../../testing/fakeEncryption.ts";
import { loadDomain, startDomain } from "../../testing/startDomain.ts";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { insertRow } from "../domain/db/insertRow.ts";
import { CredentialsCrypto } from "../domain/repositories/credentialsCrypto.ts";
import { findOwner } from "../domain/services/backup/databaseFiles.ts";
import { APP_SECRET } from "../domain/utils/settings.ts";
import type { SQLiteDatabase } from "../platform/SQLite.ts";

const DAY_MS = 24 * 60 * 60 * 1000;

type Domain = Awaited<ReturnType<typeof startDomain>>;

const times = { created_at: "2026-03-14T09:30:05.042Z", updated_at: "2026-03-14T09:30:05.042Z" };

beforeEach(() => {
  for (const level of ["log", "warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * Null stands for the shared database, here and in `tagNames`.
 */
async function addTag(domain: Domain, group: string | null, name: string) {
  await insertRow(await domain.database.groupDbByName(group), "tags", { name, ...times });
}

/**
 * Rows come in the order of their ids, so a comparison with a list also checks the order in which
 * they were written.
 */
async function tagNames(domain: Pick<Domain, "databases">, group: string | null) {
  // Also when the group's sign-in is lost.
  const db = await (group ? domain.databases.openGroup(group) : domain.databases.openShared());
  return (await db.getAllAsync<{ name: string }>("SELECT name FROM tags ORDER BY id")).map(
    ({ name }) => name,
  );
}

/**
 * Lies beside `data`, not in it, so a test can wipe the application's data and still have the
 * backups.
 */
const backupsFolder = (profile: string) => join(profile, "Documents", "Korvan", "Бэкапы");
/**
 * A backup is several files with one stem: for `x.db` the copy of this group is
 * `x_group_my_group_1.db`. The file without a group in its name is the copy of the shared
 * database.
 */
const groupCopy = (uri: string) => uri.replace(/\.db$/, "_group_my_group_1.db");
const sharedFile = (profile: string) => join(profile, "data", "documents", "SQLite", "qel.db");
const groupFile = (profile: string) => join(sharedFile(profile), "..", "qel_my_group_1.db");

/**
 * Removes the write-ahead log and its index along with the file. Committed rows may still be in
 * the log alone, and a log left behind would not belong to the database that is created next.
 */
function loseGroup(profile: string) {
  for (const ending of ["", "-wal", "-shm"]) rmSync(groupFile(profile) + ending, { force: true });
}

/** A profile with a connected group and a backup; nothing was closed when its process ended. */
async function createProfileWithBackup() {
  const profile = temporaryFolder();
  const domain = await startDomain(profile);
  await domain.groupCredentials.upsert("my_group_1", { email: "anna@example.org", password: "secret" });
  // Two of these values are looked for after the restore, to show that preferences come back with
  // the sign-ins.
  const preferences = {
    activeGroupId: "my_group_1",
    theme: "dark",
    pushNotificationsEnabled: false,
  } as const;
  await domain.preferences.save(preferences);
  await addTag(domain, null, "shared");
  await addTag(domain, "my_group_1", "of the group");
  // Connected and never looked at, a group has a database without tables.
  await domain.databases.openGroup("unused");
  // The backup is made by a process that has not opened the group's database.
  const { uri } = await (await startDomain(profile)).backupsCreate();
  return { profile, uri };
}

test.each([
  {
    what: "the wiped profile",
    lose: (profile: string) => rmSync(join(profile, "data"), { recursive: true }),
  },
  {
    what: "a damaged shared database",
    // 11 characters repeated 1000 times give 11,000 bytes that don't begin with the header of an
    // SQLite file, so this can't be read as a database, nor be taken for an empty one.
    lose: (profile: string) => writeFileSync(sharedFile(profile), "no database".repeat(1000)),
  },
])("a restore brings back groups, sign-ins and rows after $what", async ({ lose }) => {
  const { profile, uri } = await createProfileWithBackup();
  lose(profile);
  const domain = await startDomain(profile);
  const { items } = await domain.backupsList();
  expect(items.map((item) => item.uri)).toContain(uri);

  const result = await domain.backupsRestore({ uri });
  expect(result).toMatchObject({ credsRestored: true, groupsRestored: ["my_group_1"] });

  // The running domain has to drop what it held of the old databases and sign-ins, and the next
  // start has to find the same on the disk. Checking one of them would miss a restore that reached
  // just memory or just the files.
  for (const started of [domain, await startDomain(profile)]) {
    expect(await started.groupCredentials.get("my_group_1")).toMatchObject({ password: "secret" });
    expect(await started.preferences.load()).toMatchObject({ activeGroupId: "my_group_1", theme: "dark" });
    expect(await tagNames(started, null)).toEqual(["shared"]);
    expect(await tagNames(started, "my_group_1")).toEqual(["of the group"]);
  }
});

test("what cannot be restored leaves the present data alone", async () => {
  const { profile, uri } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  await addTag(domain, "my_group_1", "newer");
  // The first 4096 bytes stay as they are, header included, and everything behind them becomes 7.
  // A look at the beginning of the file would let such a copy pass; the damage shows when the
  // further pages are read.
  for (const file of [uri, groupCopy(uri)]) writeFileSync(file, readFileSync(file).fill(7, 4096));

  await expect(domain.backupsRestore({ uri })).rejects.toThrow("Резервная копия повреждена");
  await expect(domain.backupsRestore({ uri: `${uri}.missing.db` })).rejects.toThrow("ENOENT");
  await expect(domain.backupsRestore({})).rejects.toThrow("Не выбран файл копии");

  // The row "newer" is not in the backup, so its presence shows that the group's database was not
  // exchanged. The shared one has the same rows either way.
  expect(await tagNames(domain, null)).toEqual(["shared"]);
  expect(await tagNames(domain, "my_group_1")).toEqual(["of the group", "newer"]);
  expect(readdirSync(join(sharedFile(profile), "..")).filter((name) => name.includes(".tmp"))).toEqual([]);
  // A restore that was refused must not be noted as the last one.
  expect(await domain.preferences.getLastRestoreAt()).toBeNull();
});

test("a damaged file of a backup keeps no sound one from being restored, and the user reads of it", async () => {
  const { profile, uri } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  for (const group of [null, "my_group_1"]) await addTag(domain, group, "newer");
  // SQLite opens a file of zero bytes as an empty database and reports no error, so this damage
  // doesn't show by opening the file. Restoring it would replace the shared rows with nothing.
  writeFileSync(uri, "");

  expect(await domain.backupsRestore({ uri })).toMatchObject({ groupsRestored: ["my_group_1"] });
  expect(await tagNames(domain, "my_group_1")).toEqual(["of the group"]);
  expect(await tagNames(domain, null)).toEqual(["shared", "newer"]);
  // `dunmara` with the group null is how the shared database is named in such news.
  const damage = { place: "backup", databases: [{ shortName: "dunmara", group: null }] };
  expect(await domain.backupsCheckRecovery()).toEqual({ damages: [damage] });
  // The news is handed out once: asking again brings nothing.
  expect(await domain.backupsCheckRecovery()).toEqual({});

  // Now the shared database is unreadable both here and in the backup. The group must still be
  // restorable, although there is no sound shared file on either side.
  writeFileSync(sharedFile(profile), "no database".repeat(1000));
  const next = await startDomain(profile);
  expect(await next.backupsRestore({ uri })).toMatchObject({ groupsRestored: ["my_group_1"] });
});

test("damaged data is told of, and its copies do not drive out the last sound one", async () => {
  onTestFinished(() => void vi.useRealTimers());
  const { profile, uri } = await createProfileWithBackup();
  // Without its log, the file can't get sound pages back from there when it is opened.
  rmSync(`${groupFile(profile)}-wal`);
  writeFileSync(groupFile(profile), "no database".repeat(1000));
  const domain = await startDomain(profile);
  await domain.groupCredentials.upsert("unused", {});
  const later = [];
  // These five copies all hold the damaged group, and are more than the three that are kept.
  for (let copy = 0; copy < 5; copy++) later.push((await domain.backupsCreate()).uri);
  // The sixth copy is made with a clock that stands years back, so by its date it is the oldest of
  // all.
  vi.setSystemTime(new Date(2020, 0));
  later.push((await domain.backupsCreate()).uri);

  const damage = { place: "data", databases: [{ shortName: "my_group_1", group: "my_group_1" }] };
  expect((await domain.backupsCheckRecovery()).damages).toContainEqual(damage);
  const left = (await domain.backupsList()).items.map((item) => item.uri);
  // The newest three stay, and so does `uri`, the last with sound data of the group. The sixth
  // stays although its date puts it at the end, since a backup must not clear away itself. The
  // first two of the five are gone.
  expect(left.filter((other) => !other.includes("_auto_"))).toEqual([
    later[4],
    later[3],
    later[2],
    uri,
    later[5],
  ]);
});

test("a group whose data were lost is told of at the next start, and put back alone", async () => {
  const { profile } = await createProfileWithBackup();
  const before = await startDomain(profile);
  for (const group of ["unused", "other"]) await before.groupCredentials.upsert(group, {});
  await addTag(before, "other", "old");
  await before.backupsCreate();
  // An old name, which the files have without its point.
  const connection = await before.groupCredentials.get("my_group_1");
  await before.groupCredentials.delete("my_group_1");
  const changes = { password: "newer", display_name: "Склад" };
  await before.groupCredentials.upsert("my_group_1.", { ...connection, ...changes });
  for (const group of [null, "other"]) await addTag(before, group, "newer");
  // The connection stays while the database goes, which tells a loss from a group that the user
  // has removed.
  loseGroup(profile);

  const domain = await startDomain(profile);
  const [backup] = (await domain.backupsList()).items;
  const lost = { shortName: "my_group_1", group: "Склад" };
  const damage = { place: "lost", databases: [lost], savedAt: backup?.date };
  await expect.poll(() => domain.backupsCheckRecovery()).toEqual({ damages: [damage] });
  // The group is reported a second time, now as damaged. The expected list has one entry with two
  // databases, so the group is not named twice and keeps its place among the lost.
  await domain.damageNews.report({ place: "data", shared: true, groups: ["my_group_1"] });
  const shared = { shortName: "dunmara", group: null };
  expect(await domain.backupsCheckRecovery()).toMatchObject({ damages: [{ databases: [shared, lost] }] });

  const only = [lost.shortName];
  expect(await domain.backupsRestore({ uri: backup?.uri, only })).toMatchObject({ groupsRestored: only });
  expect(await tagNames(domain, "my_group_1")).toEqual(["of the group"]);
  // The backup has "old" alone for this group. That "newer" is still there shows that a restore
  // with `only` leaves the other groups as they are, and the shared database likewise.
  expect(await tagNames(domain, "other")).toEqual(["old", "newer"]);
  expect(await tagNames(domain, null)).toEqual(["shared", "newer"]);
  // The backup was made with the password "secret". Putting back one group brings its rows and
  // leaves the present connection in force, under the name with the point.
  expect(await domain.groupCredentials.get("my_group_1.")).toMatchObject({ password: "newer" });
  // Who restores the rest from another backup keeps what was put back from this one.
  expect(await domain.backupsCheckRecovery()).toEqual({ damages: [{ place: "data", databases: [shared] }] });
  // The group is connected but has no data in this backup, which is an error and not a restore of
  // nothing.
  await expect(domain.backupsRestore({ uri: backup?.uri, only: ["unused"] })).rejects.toThrow("данных нет");
});

/**
 * Rewrites in the group's copy when its schema was applied, so that the data seem to have begun in
 * the given year. The copy is closed again, because the domain reads the file next.
 */
const beginIn = (year: number) => async (_: Domain, uri: string) => {
  const copy = new DatabaseSync(groupCopy(uri));
  copy.exec(`UPDATE schema_version SET applied_at = '${year}-01-01T00:00:00.000Z'`);
  copy.close();
};

test.each([
  { when: "at each start", happens: async () => {}, isTold: true },
  {
    when: "also when they were begun by a clock that was ahead",
    happens: beginIn(2100),
    isTold: true,
  },
  {
    when: "also when they are older than the connection, which was lost before them",
    happens: beginIn(2020),
    isTold: true,
  },
  {
    when: "also when another group can't be looked at",
    // A folder in the place of the database file can't be opened as one. The look at this group
    // fails, and must not end the search before the lost group is found.
    async happens(domain: Domain, _: string, profile: string) {
      await domain.groupCredentials.upsert("another", {});
      mkdirSync(join(sharedFile(profile), "..", "qel_another.db"));
    },
    isTold: true,
  },
  {
    when: "after a week",
    // Eight days are just past the week in which a loss is told of.
    happens: async () => void vi.setSystemTime(Date.now() + 8 * DAY_MS),
    isTold: false,
  },
  {
    when: "after a clock was set back",
    // Seen from this clock, the backups were made in the future.
    happens: async () => void vi.setSystemTime(Date.now() - 8 * DAY_MS),
    isTold: false,
  },
  {
    when: "once they were put back",
    happens: (domain: Domain, uri: string) => domain.backupsRestore({ uri, only: ["my_group_1"] }),
    isTold: false,
  },
  {
    when: "once those of a second loss were put back",
    // Loses the rows written since the first loss as well, and puts back the newest backup, which
    // holds those and not the original ones. That settles the matter: the older loss must not come
    // up again.
    async happens(_: Domain, __: string, profile: string) {
      loseGroup(profile);
      const domain = await startDomain(profile);
      const [last] = (await domain.backupsList()).items;
      await domain.backupsRestore({ uri: last?.uri, only: ["my_group_1"] });
    },
    isTold: false,
  },
  {
    when: "when the group was connected anew",
    // Removing the connection is the user's own decision, so the older backups of the group no
    // longer count as a loss.
    async happens(domain: Domain) {
      await domain.groupManager.removeConnection("my_group_1");
      await domain.groupManager.addConnection({ short_name: "my_group_1" });
    },
    isTold: false,
  },
  {
    when: "when the group was connected anew after the clock was ahead",
    async happens(domain: Domain) {
      // This leaves a backup dated 30 days ahead of the removal. Comparing dates alone would take
      // its data for newer than the new connection.
      vi.setSystemTime(Date.now() + 30 * DAY_MS);
      await domain.backupsCreate();
      vi.useRealTimers();
      await domain.groupManager.removeConnection("my_group_1");
      await domain.groupManager.addConnection({ short_name: "my_group_1" });
    },
    isTold: false,
  },
  {
    when: "when another computer keeps its backups in the same folder",
    async happens(domain: Domain, uri: string) {
      await domain.groupManager.removeConnection("my_group_1");
      await domain.groupManager.addConnection({ short_name: "my_group_1" });
      await addTag(domain, "my_group_1", "of this computer");
      // Puts the old data of the group into the newest backup, as if another computer had written
      // it there. The database here was begun separately and has lost nothing.
      copyFileSync(groupCopy(uri), groupCopy((await domain.backupsCreate()).uri));
    },
    isTold: false,
  },
])("lost data are told of $when: $isTold", async ({ happens, isTold }) => {
  onTestFinished(() => void vi.useRealTimers());
  const { profile, uri } = await createProfileWithBackup();
  loseGroup(profile);
  const domain = await startDomain(profile);
  // After the loss the group has a new database with a row of its own, and the next backup
  // contains it. The loss must still be found, although neither the database nor the newest copy
  // of it is missing.
  await addTag(domain, "my_group_1", "since the loss");
  await domain.backupsCreate();
  await happens(domain, uri, profile);

  const next = await startDomain(profile);
  // Awaits the search itself, so an empty answer below means that nothing was found, not that the
  // search was still running.
  await next.lostGroups.look();
  const { damages = [] } = await next.backupsCheckRecovery();
  // The date has to be that of the first backup, the last with the lost rows, and not that of the
  // backup made after the loss.
  const savedAt = (await next.backupsList()).items.find((item) => item.uri === uri)?.date;
  // An array is compared with its length, so the empty one demands that there is no news at all.
  expect(damages).toMatchObject(isTold ? [{ place: "lost", savedAt }] : []);
});

test.each([
  {
    what: "a group whose database has vanished three times, and which the server fills again",
    async lose(profile: string) {
      // Each round leaves a daily backup with a newly filled database. Three such copies fill the
      // category, and would drive out the one with the original rows if new data counted as their
      // continuation.
      for (let loss = 0; loss < 3; loss++) {
        loseGroup(profile);
        const domain = await startDomain(profile);
        await addTag(domain, "my_group_1", "of the server");
        await domain.backups.createDailyBackup();
      }
    },
    isKept: true,
  },
  {
    what: "a group that vanished after the clock was ahead",
    daysAhead: [30],
    lose: async (profile: string) => loseGroup(profile),
    isKept: true,
  },
  {
    what: "a group that vanished once the clock was put right",
    daysAhead: [30, 0],
    lose: async (profile: string) => loseGroup(profile),
    isKept: true,
  },
  { what: "a clock that was ahead", daysAhead: [30], lose: async () => {}, isKept: false },
  {
    what: "a wiped profile",
    lose: async (profile: string) => rmSync(join(profile, "data"), { recursive: true }),
    isKept: true,
  },
  {
    what: "a forgotten group",
    // Goes through the group manager, as when a user forgets the group. What she gave up is not
    // held back from the usual clearing.
    lose: async (profile: string) => (await startDomain(profile)).groupManager.removeConnection("my_group_1"),
    isKept: false,
  },
])(
  "days of later backups leave the last data of $what: $isKept",
  async ({ daysAhead = [0], lose, isKept }) => {
    onTestFinished(() => void vi.useRealTimers());
    const { profile } = await createProfileWithBackup();
    const before = await startDomain(profile);
    await before.groupCredentials.upsert("unused", {});
    let uri = "";
    // `uri` ends as the backup of the last entry. With `[30, 0]` one copy is made 30 days ahead
    // and a second at the right time, and the second is the one looked for later.
    for (const days of daysAhead) {
      vi.setSystemTime(Date.now() + days * DAY_MS);
      ({ uri } = await before.backups.createDailyBackup());
      vi.useRealTimers();
    }
    await lose(profile);

    const domain = await startDomain(profile);
    // Four daily backups are one more than the category keeps, so without a special reason `uri`
    // has to go.
    for (let day = 0; day < 4; day++) await domain.backups.createDailyBackup();
    const left = (await domain.backupsList()).items.map((item) => item.uri);
    // Where nothing was lost, even a copy dated 30 days ahead goes. By its date it would be the
    // newest, and would take a place from the real ones for a month.
    expect(left.includes(uri)).toBe(isKept);
  },
);

test("while an installed update keeps everybody from checking copies, only those made since are cleared away", async () => {
  const { profile } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  const listed = async () => (await domain.backupsList()).items.map((item) => item.uri);
  for (let day = 0; day < 3; day++) await domain.backups.createDailyBackup();
  const { BackgroundCalls } = await import("../platform/BackgroundCalls.ts");
  const updated = new Error("Korvan обновлён — перезапустите приложение");
  // Checking a copy goes through these calls. With all of them refused, nobody can say which of
  // the copies are sound.
  const call = vi.spyOn(BackgroundCalls.prototype, "call").mockRejectedValue(updated);
  await domain.backups.createDailyBackup();
  const present = await listed();

  const later = [];
  // Put in front one by one, so that the array has the newest first, as the list does.
  for (let day = 0; day < 5; day++) later.unshift((await domain.backups.createDailyBackup()).uri);
  // Of the five copies made since, the newest three stay. Everything listed before stays too,
  // since it may include the last sound copy and that can't be found out now.
  expect(await listed()).toEqual([...later.slice(0, 3), ...present]);

  call.mockRestore();
  const { uri } = await domain.backups.createDailyBackup();
  // Once copies can be checked again, the daily ones shrink to three: the new one and the newest
  // two of those before.
  expect((await listed()).filter((other) => other.includes("_auto_"))).toEqual([uri, ...later.slice(0, 2)]);
});

test("what nobody could look at does not count as damaged", async () => {
  const { profile, uri } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  // It can't be opened, like a file that a start as another account has left.
  await domain.groupCredentials.upsert("closed", {});
  symlinkSync("nowhere", join(sharedFile(profile), "..", "qel_closed.db"));
  // Encoding the sign-ins serves as a hook into the middle of a running backup. The group `late`
  // has a connection and a database by the end, but no copy, and that must not be read as damage.
  vi.spyOn(domain.secureStore, "encode").mockImplementationOnce(async () => {
    // Connected while the backup is being made, after the groups were copied.
    await domain.groupCredentials.upsert("late", {});
    await addTag(domain, "late", "of the group");
    return null;
  });
  await domain.backupsCreate();
  expect(await domain.backupsCheckRecovery()).toEqual({});

  const { BackgroundCalls } = await import("../platform/BackgroundCalls.ts");
  const updated = new Error("Korvan обновлён — перезапустите приложение");
  vi.spyOn(BackgroundCalls.prototype, "call").mockRejectedValue(updated);
  await domain.backupsCreate();
  expect(await domain.backupsCheckRecovery()).toEqual({});
  // A restore of everything and one of a single group both have to pass on the reason why the copy
  // couldn't be checked. Calling it damaged would lead the user to give up a sound backup.
  for (const only of [undefined, ["my_group_1"]]) {
    await expect(domain.backupsRestore({ uri, only })).rejects.toThrow(updated.message);
  }
});

test("without room for all groups there is no backup, and what was written of it goes", async () => {
  const { profile } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  const before = readdirSync(backupsFolder(profile));
  rmSync(`${groupFile(profile)}-wal`);
  // Only then does the copy take a way that can be stopped here.
  writeFileSync(groupFile(profile), "no database".repeat(1000));
  // Stands for a full disk, at the moment when the copy of the group is written.
  vi.spyOn(domain.files, "copyAsync").mockRejectedValue(
    new Error("ENOSPC: no space left on device, copyfile"),
  );
  await expect(domain.backupsCreate()).rejects.toThrow("ENOSPC");
  // Comparing all names also finds leftovers, such as a shared copy that was finished before the
  // group failed.
  expect(readdirSync(backupsFolder(profile))).toEqual(before);
});

test("a row written during a restore is either in the safety copy or in the restored database", async () => {
  const { profile, uri } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  const written: string[] = [];
  const writes: Promise<void>[] = [];
  const restore = domain.backupsRestore({ uri });
  // While the restore runs, the timer wins the race every 2 ms and another row is written. Once it
  // has ended, its `false` stops the loop.
  while (await Promise.race([restore.then(() => false), setTimeout(2, true)])) {
    written.push(`row ${written.length}`);
    // `written` is already one longer here and `writes` isn't yet, so both name the same row: "row
    // 0" in the first round.
    writes.push(addTag(domain, "my_group_1", `row ${writes.length}`));
  }
  // Writes that met the restore may have to wait for it, but none may be rejected.
  await Promise.all(writes);

  const [restoredTag, ...later] = await tagNames(domain, "my_group_1");
  // The restore has made this copy of the present data before replacing them. Restoring it shows
  // which rows had arrived by then.
  await domain.backupsRestore({ uri: (await restore).autoBackupUri });
  const [savedTag, ...earlier] = await tagNames(domain, "my_group_1");
  expect([restoredTag, savedTag]).toEqual(["of the group", "of the group"]);
  // Rows before the exchange followed by rows after it must give the full list in order: none
  // missing, none twice.
  expect([...earlier, ...later]).toEqual(written);
});

test.each([
  { step: "the shared database", target: sharedFile },
  { step: "a group", target: groupFile },
  { step: "the sign-ins", target: null },
])(
  "a restore cut off before $step is completed by the next process, without the backup",
  async ({ target }) => {
    const { profile, uri } = await createProfileWithBackup();
    const killed = await startDomain(profile);
    await killed.groupCredentials.upsert("my_group_1", { password: "newer" });
    for (const group of [null, "my_group_1"]) await addTag(killed, group, "newer");
    const { promise: isCutOff, resolve: cutOff } = Promise.withResolvers<void>();
    // Never settles, so the restore stops at this step for good, like a process that was killed
    // there. The promise tells the test that the step has been reached.
    const hang = () => {
      cutOff();
      return new Promise<never>(() => {});
    };
    const move = killed.files.moveAsync.bind(killed.files);
    // Without a target no move matches and all files are exchanged; the restore then hangs at
    // `replaceAll`, which is the step of the sign-ins.
    vi.spyOn(killed.files, "moveAsync").mockImplementation((fromTo) =>
      fromTo.to === target?.(profile) ? hang() : move(fromTo),
    );
    vi.spyOn(killed.groupCredentials, "replaceAll").mockImplementation(hang);
    void killed.backupsRestore({ uri });
    await isCutOff;
    // The next process has to finish with what the restore had laid ready among the application's
    // own data.
    rmSync(backupsFolder(profile), { recursive: true });

    // Loaded without being started, as `initDomain` is called below and its failure is part of the
    // test.
    const next = await loadDomain(profile);
    const { initDomain } = await import("./initDomain.ts");
    if (target) {
      // The first attempt to finish the restore fails on a busy file. The start then has to fail
      // too, and the second attempt, where the move works, completes it.
      vi.spyOn(next.files, "moveAsync").mockRejectedValueOnce(new Error("EBUSY: resource busy or locked"));
      // Rows written into the old databases would be lost.
      await expect(initDomain()).rejects.toThrow("EBUSY");
    }
    await initDomain();
    await next.dailyBackup.autoBackup();
    // The password had been changed to "newer" before the restore, so "secret" shows that the
    // sign-ins were completed along with the rows.
    expect(await next.groupCredentials.get("my_group_1")).toMatchObject({ password: "secret" });
    expect(await tagNames(next, null)).toEqual(["shared"]);
    expect(await tagNames(next, "my_group_1")).toEqual(["of the group"]);
  },
);

test("a restore that has replaced the data succeeds, whatever goes wrong after it, and is not repeated", async () => {
  const { profile, uri } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  const { setChatEventSink, setSyncSoon } = await import("./sinks.ts");
  const events: unknown[] = [];
  setChatEventSink((event) => events.push(event));
  const syncSoon = vi.fn();
  setSyncSoon(syncSoon);
  const remove = domain.files.deleteAsync.bind(domain.files);
  vi.spyOn(domain.files, "deleteAsync").mockImplementation(async (address) => {
    // The record of the running restore can't be removed and is still there at the next start,
    // which must see from something else that the work is done.
    if (address.endsWith("restore.json")) throw new Error("EBUSY: resource busy or locked");
    await remove(address);
  });
  vi.spyOn(domain.preferences, "setLastRestoreAt").mockRejectedValue(new Error("ENOSPC: no space left"));

  expect(await domain.backupsRestore({ uri })).toMatchObject({ groupsRestored: ["my_group_1"] });
  expect(events).toContainEqual({ kind: "data-restored", payload: { groups: ["dunmara", "my_group_1"] } });
  // The shared data and the restored group are now older than what the server has, and are each to
  // be synced soon.
  expect(syncSoon.mock.calls).toEqual([["dunmara"], ["my_group_1"]]);
  for (const group of [null, "my_group_1"]) await addTag(domain, group, "later");
  const next = await startDomain(profile);
  // A second run of the restore would put the backup's rows in place of these and lose "later".
  expect(await tagNames(next, null)).toEqual(["shared", "later"]);
  expect(await tagNames(next, "my_group_1")).toEqual(["of the group", "later"]);
});

test.each([
  { records: "of another user", encryption: fakeEncryption({ user: "boris" }), expected: [] },
  { records: "in the clear", encryption: fakeEncryption(), expected: ["secret"] },
])("credentials $records", async ({ encryption, expected }) => {
  const { profile, uri } = await createProfileWithBackup();
  // For this case the sign-ins beside the backup are replaced by plain JSON. It contains a group
  // that the backup has no data of, and a host for updates; neither may be taken over.
  if (expected.length > 0) {
    const groups = {
      my_group_1: { email: "anna@example.org", password: "secret" },
      stranger: { base_url: "https://stranger.example" },
    };
    const companion = {
      qel_group_credentials_v1: JSON.stringify({ groups }),
      qel_preferences_v1: { theme: "dark", updateHostOverride: "https://stranger.example" },
    };
    writeFileSync(uri.replace(/\.db$/, ".creds.json"), JSON.stringify(companion));
  }
  rmSync(join(profile, "data"), { recursive: true });
  const domain = await startDomain(profile, encryption);
  // The registration for push messages belongs to this installation. It has to outlast the
  // preferences of the backup, whether those can be read or not.
  const registration = { pushOwnTopic: "up-1", pushSyncedGroups: ["newer|anna@example.org"] };
  await domain.preferences.save(registration);
  const syncSubscription = vi.spyOn(domain.push, "syncSubscription").mockResolvedValue(true);

  expect(await domain.backupsRestore({ uri })).toMatchObject({ credsRestored: expected.length > 0 });
  expect(syncSubscription).toHaveBeenCalledOnce();
  expect(await domain.preferences.load()).toMatchObject(registration);
  const connections = await domain.groupCredentials.list();
  // One password at most: the connection to `stranger` is not among them. Records that can't be
  // decoded give no connection at all, while the rows of the group come back all the same.
  expect(connections.map(({ password }) => password)).toEqual(expected);
  expect(await domain.preferences.getUpdateHostOverride()).toBeNull();
  expect(await tagNames(domain, "my_group_1")).toEqual(["of the group"]);
});

test("backups and databases are closed to other accounts, and their sign-ins to other installations", async () => {
  const { profile, uri } = await createProfileWithBackup();
  const folders = [backupsFolder(profile), join(sharedFile(profile), "..")];
  for (const folder of folders) {
    // Opens folders and files to other accounts, so the narrow rights found below were set by the
    // domain and do not stem from their creation.
    chmodSync(folder, 0o755);
    for (const name of readdirSync(folder)) chmodSync(join(folder, name), 0o644);
  }
  const domain = await startDomain(profile);
  // With the same fixed id for everybody, what this encrypts does not depend on the installation.
  // It produces the kind of row that the databases must no longer contain.
  const everybodysCrypto = new CredentialsCrypto({
    secret: APP_SECRET,
    getInstallId: async () => "no-install-time",
  });
  const oldRows: string[] = [];
  // Leaves such a row in the mirror table and sets `user_version` back to 0, the value of a
  // database where it was never set, so that the domain treats the file as an old one.
  const addOldRow = async (db: SQLiteDatabase, password: string) => {
    const blob = (await everybodysCrypto.encryptString(JSON.stringify({ password }))) ?? "";
    await db.runAsync("REPLACE INTO group_credentials_mirror VALUES ('old', ?, '')", [blob]);
    await db.execAsync("PRAGMA user_version = 0");
    oldRows.push(blob);
  };
  // Searches the raw bytes and not the table, because SQLite can leave the content of deleted or
  // replaced rows in the file. The first 40 characters are enough to recognise a row of which just
  // a part is left.
  const isSafe = (file: string) => oldRows.every((blob) => !readFileSync(file).includes(blob.slice(0, 40)));

  // The second row replaces the first under the same key, so traces of a row that no query returns
  // any more are looked for as well.
  for (const password of ["first", "second"]) await addOldRow(await domain.database.sharedDb(), password);
  const backup = await domain.backupsCreate();
  expect([backup.uri, sharedFile(profile)].filter((file) => !isSafe(file))).toEqual([]);
  for (const folder of folders) {
    const modes = [folder, ...readdirSync(folder).map((name) => join(folder, name))].map(
      (path) => statSync(path).mode & 0o777,
    );
    // Folders must have 0o700 and files 0o600. Comparing sets makes one differing file enough to
    // fail, whichever it is.
    expect(new Set(modes)).toEqual(new Set([0o700, 0o600]));
  }

  // Puts an old row into the finished backup, and its companion with the sign-ins is removed. The
  // restored database then has to be rid of the row again, since it came in with the file and not
  // through the domain.
  const old = new DatabaseSync(uri);
  old.exec(
    `PRAGMA user_version = 0; REPLACE INTO group_credentials_mirror VALUES ('old', '${oldRows[0]}', '')`,
  );
  old.close();
  rmSync(uri.replace(/\.db$/, ".creds.json"));
  await domain.backupsRestore({ uri });
  expect(isSafe(sharedFile(profile))).toBe(true);
});

test("a group that has not changed since the last daily backup takes up no further room", async () => {
  const { profile } = await createProfileWithBackup();
  const folder = join(sharedFile(profile), "..");
  const hourAgo = new Date(Date.now() - 3600_000);
  // Files written a moment ago could change again within the same time stamp. An hour back, their
  // dates can tell that nothing has changed.
  for (const name of readdirSync(folder)) utimesSync(join(folder, name), hourAgo, hourAgo);
  const domain = await startDomain(profile);
  // Opens and reads the database between the backups, which must not count as a change.
  expect(await tagNames(domain, "my_group_1")).toEqual(["of the group"]);
  const first = await domain.backups.createDailyBackup();
  const second = await domain.backups.createDailyBackup();
  await addTag(domain, "my_group_1", "newer");
  const third = await domain.backups.createDailyBackup();

  // Two names with one inode number are one file on the disk. The first two backups share theirs,
  // as in [a, a, b], while the row added before the third gives that one a file of its own.
  const places = [first, second, third].map(({ uri }) => statSync(groupCopy(uri)).ino);
  // In [a, a, b] the number of the second is first found at 0, and that of the third at 2. The `??
  // 0` is there for the type checker.
  expect(places.indexOf(places[1] ?? 0)).toBe(0);
  expect(places.indexOf(places[2] ?? 0)).toBe(2);
  const { items } = await domain.backupsList();
  const listed = items.find(({ uri }) => uri === third.uri);
  // The size in the list has to take in the group's copy, and not just what the backup reported
  // for itself.
  expect(listed?.sizeBytes).toBeGreaterThan(third.sizeBytes + statSync(groupCopy(third.uri)).size);

  // Deleting the first backup removes one name of the shared file. The content stays as long as
  // the second has a name for it, and the restore proves that.
  await domain.backupsDelete(first);
  await domain.backupsRestore(second);
  expect(await tagNames(domain, "my_group_1")).toEqual(["of the group"]);
});

/** Has the disk refuse one kind of call, until the test ends or calls `relent`. */
function refuse(call: "utimes" | "access", refusal: Error) {
  // Replacing the method on the default export doesn't reach modules that have imported it by
  // name, until the exports of the built-in modules are synchronised. The same is needed again to
  // undo it.
  const refused = vi.spyOn(fs.promises, call).mockRejectedValue(refusal);
  syncBuiltinESMExports();
  const relent = () => {
    refused.mockRestore();
    syncBuiltinESMExports();
  };
  // A test that has already called `relent` runs it a second time here, which changes nothing.
  onTestFinished(relent);
  return { refused, relent };
}

test("a disk that takes neither dates nor rights of files can give back all of a backup", async () => {
  const { profile } = await createProfileWithBackup();
  const folder = join(sharedFile(profile), "..");
  const hourAgo = new Date(Date.now() - 3600_000);
  for (const name of readdirSync(folder)) utimesSync(join(folder, name), hourAgo, hourAgo);
  const refusal = Object.assign(new Error("EPERM: operation not permitted"), { code: "EPERM" });
  // Without dates, an unchanged group can't be recognised by them. The backup still has to be made
  // in full.
  const { refused } = refuse("utimes", refusal);
  const { uri } = await (await startDomain(profile)).backupsCreate();
  expect(refused).toHaveBeenCalled();

  rmSync(`${sharedFile(profile)}-wal`, { force: true });
  writeFileSync(sharedFile(profile), "no database".repeat(1000));
  const domain = await startDomain(profile);
  const copy = domain.files.copyAsync.bind(domain.files);
  // Copying into the backups folder is refused, as by a disk that can't take over the rights of a
  // file. Copies to other places work as usual.
  vi.spyOn(domain.files, "copyAsync").mockImplementation(async (fromTo) => {
    if (fromTo.to?.startsWith(backupsFolder(profile))) throw refusal;
    await copy(fromTo);
  });
  const { autoBackupUri, groupsRestored } = await domain.backupsRestore({ uri });
  expect(groupsRestored).toEqual(["my_group_1"]);
  // The copy made before the restore has to keep even the unreadable shared file, byte for byte,
  // and without the refused way of copying.
  expect(readFileSync(autoBackupUri, "utf8")).toBe("no database".repeat(1000));
});

test.each([
  {
    state: "lie on a disk that isn't there",
    // The folder becomes a link whose target doesn't exist, as with a disk that was taken out.
    // Coming back means moving the real folder to the place that the link points to.
    leave(documents: string) {
      const disk = `${documents} elsewhere`;
      renameSync(documents, disk);
      symlinkSync(`${documents} on the disk`, documents);
      return () => renameSync(disk, `${documents} on the disk`);
    },
  },
  {
    state: "can only be read",
    // Names can still be read here, but the check for access fails. Giving up the refusal is what
    // brings the folder back.
    leave: () => refuse("access", new Error("EROFS: read-only file system")).relent,
  },
])("while the user's documents $state, backups go to a folder of the application", async ({ leave }) => {
  const { profile, uri } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  const comeBack = leave(join(profile, "Documents"));

  const meanwhile = await domain.backups.createDailyBackup();
  const { dir, items } = await domain.backupsList();
  // The earlier backup is out of the list while its folder can't be used, and `dir` names the
  // substitute folder, so that list, restore and deletion all work on the same place.
  expect(items.map((item) => item.uri)).toEqual([join(dir, meanwhile.fileName)]);
  await addTag(domain, "my_group_1", "newer");
  await domain.backupsRestore(meanwhile);
  expect(await tagNames(domain, "my_group_1")).toEqual(["of the group"]);
  expect(await domain.backupsDelete(meanwhile)).toEqual({ ok: true });

  comeBack();
  const later = await domain.backups.createDailyBackup();
  const listed = (await domain.backupsList()).items.map((item) => item.uri);
  // Back in the documents, a new backup goes there again and the one from before the interruption
  // is listed once more.
  expect(listed).toEqual(expect.arrayContaining([later.uri, uri]));
});

test("each category keeps its newest whole backups, and a copy of the user's own stays", async () => {
  const profile = temporaryFolder();
  const domain = await startDomain(profile);
  const folder = backupsFolder(profile);
  mkdirSync(folder, { recursive: true });
  // Days 1 to 5 of March 2026, in the form that the names of backups have. `stems[2]` is thus the
  // 3rd.
  const stems = [1, 2, 3, 4, 5].map((day) => `qel_backup_2026030${day}_120000_000`);
  const others = ["qel_backup_copy.db", "qel_backup_pre_update_v1_to_v2_20260101_120000_000.db", "notes.txt"];
  for (const stem of stems) {
    // All five files with one stem make up one backup, and have to stay or go together.
    for (const ending of [".db", ".creds.json", ".groups.json", "_group_abc.db", "_group_abc.db-wal"]) {
      writeFileSync(join(folder, stem + ending), "");
    }
  }
  for (const name of others) writeFileSync(join(folder, name), "");
  // Leftovers of a backup that was never finished: there is no `.db` file with this stem, so its
  // late date must not win it a place.
  for (const ending of [".db.tmp", "_group_abc.db"]) {
    writeFileSync(join(folder, `qel_backup_20260306_120000_000${ending}`), "");
  }

  const { fileName } = await domain.backupsCreate();
  const left = readdirSync(folder);
  // The log beside a group's copy stays with its backup. A copy under the user's own name, one
  // made before an update and an unrelated file are not counted among the manual backups.
  expect(left).toEqual(expect.arrayContaining([fileName, `${stems[2]}_group_abc.db-wal`, ...others]));
  // Nothing is left of the 1st and 2nd, nor of the unfinished 6th.
  expect(left.filter((name) => /_2026030[126]_/.test(name))).toEqual([]);
});

test("only a backup in the backups folder can be deleted", async () => {
  const { profile, uri } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  const [item] = (await domain.backupsList()).items;
  const fileName = item?.fileName ?? "";
  // Has the name of a real backup, but lies one folder above the others.
  copyFileSync(uri, join(profile, "Documents", fileName));

  // In turn: no file name, a good name in another folder, a path that climbs out of the folder,
  // and a file in the folder that isn't a backup. The address and the name have to agree and both
  // have to fit.
  for (const refused of [
    { uri },
    { uri: join(profile, "Documents", fileName), fileName },
    { uri: `${backupsFolder(profile)}/../../${fileName}`, fileName: `../../${fileName}` },
    { uri: `${backupsFolder(profile)}/notes.txt`, fileName: "notes.txt" },
  ]) {
    await expect(domain.backupsDelete(refused)).rejects.toThrow("Не выбран файл копии");
  }
  expect(readdirSync(join(profile, "Documents"))).toContain(fileName);
  expect(await domain.backupsDelete({ uri: item?.uri, fileName })).toEqual({ ok: true });
  // Cutting off `.db` leaves the stem, so the copies of groups and the companion files must be
  // gone too.
  expect(
    readdirSync(backupsFolder(profile)).filter((name) => name.startsWith(fileName.slice(0, -3))),
  ).toEqual([]);
});

test("a preview counts the rows of the groups; no copy stays behind, not even that of a killed process", async () => {
  const { profile, uri } = await createProfileWithBackup();
  // Files as a process leaves them when it is killed during a preview or a restore; the next start
  // or preview has to remove them.
  for (const name of ["peek_1_0.db-wal", "qel_my_group_1.db.tmp"]) {
    writeFileSync(join(sharedFile(profile), "..", name), "");
  }
  const domain = await startDomain(profile);
  // There are two tags in the backup, "shared" and "of the group". The count is 1 because the
  // shared database is left out.
  const counts = { dialogs: 0, messages: 0, documents: 0, tags: 1, hasCredentials: true };
  expect(await domain.backupsPreview({ uri })).toEqual({ ...counts, groupsToConnect: ["dunmara"] });
  const names = readdirSync(join(sharedFile(profile), ".."));
  expect(names.filter((name) => /^peek_|tmp/.test(name))).toEqual([]);
});

test("data of the user before come back only together with her sign-in", async () => {
  const { profile, uri } = await createProfileWithBackup();
  const domain = await startDomain(profile);
  await domain.groupManager.addConnection({ short_name: "my_group_1", email: "boris@example.org" });
  // With `only`, the connection here stays as it is. Anna's rows would then stand under the
  // sign-in of Boris, so the restore has to refuse.
  const onlyGroup = domain.backupsRestore({ uri, only: ["my_group_1"] });
  await expect(onlyGroup).rejects.toThrow("данные другого пользователя");

  const { keepGroupWork, withWindowGroup } = await import("../domain/services/groups/WindowGroupContext.ts");
  // Takes hold of the group as it is before the restore, like work of Boris that is still under
  // way.
  const inHisWork = withWindowGroup("my_group_1", keepGroupWork);
  await domain.backupsRestore({ uri });
  // Had this late write gone through, his tag would stand among Anna's data and be synced as hers.
  await expect(inHisWork(() => domain.tags.create({ name: "of Boris" }))).rejects.toThrow("Missing");
  expect(await tagNames(domain, "my_group_1")).toEqual(["of the group"]);
  expect(await domain.groupCredentials.get("my_group_1")).toMatchObject({ email: "anna@example.org" });
  // The group is noted as one whose user was exchanged by the restore.
  expect(await domain.preferences.load()).toMatchObject({ replacedUsersOf: ["my_group_1"] });
});

test("another computer can't read the sign-ins, and says which groups have to be connected anew", async () => {
  const { profile, uri } = await createProfileWithBackup();
  // A different encryption user and an empty profile: the files of the backup can be read, its
  // encoded sign-ins can't.
  const elsewhere = await startDomain(temporaryFolder(), fakeEncryption({ user: "boris" }));
  expect(await elsewhere.backupsPreview({ uri })).toMatchObject({
    groupsToConnect: ["dunmara", "my_group_1"],
  });
  // A group that is connected here needs nothing from the backup and drops out of the list, even
  // though the sign-ins remain unreadable.
  await elsewhere.groupCredentials.upsert("my_group_1", {});
  const groupsToConnect = ["dunmara"];
  expect(await elsewhere.backupsSignIns({ uri })).toEqual({ areReplaced: false, groupsToConnect });
  const here = await startDomain(profile);
  expect(await here.backupsSignIns({ uri })).toEqual({ areReplaced: true, groupsToConnect });
});

test("no data of another user come from another computer under the sign-in here", async () => {
  const connection = { short_name: "my_group_1", email: "anna@example.org", user_id_on_server: 1 };
  const profile = temporaryFolder();
  // As an earlier version has left it.
  const before = await startDomain(profile);
  await before.groupCredentials.upsert("my_group_1", connection);
  await addTag(before, "my_group_1", "of Anna");
  const there = await startDomain(profile);
  // The second start writes the user's id into the group's database, where it was missing. The
  // backup has to wait for that, since the id in the copy is what another computer can compare.
  await expect.poll(() => findOwner(join(profile, "data/documents/SQLite/qel_my_group_1.db"))).toBe(1);
  const { uri } = await there.backupsCreate();

  const here = await startDomain(temporaryFolder(), fakeEncryption({ user: "boris" }));
  // The other computer can't read whose sign-in belongs to the backup. It refuses because the copy
  // names user 1 and the connection here has user 2.
  await here.groupManager.addConnection({ ...connection, email: "boris@example.org", user_id_on_server: 2 });
  await expect(here.backupsRestore({ uri })).rejects.toThrow(
    "данные другого пользователя группы «my_group_1»",
  );
  // With user 1 connected the ids agree, and the same backup is accepted.
  await here.groupManager.addConnection(connection);
  await here.backupsRestore({ uri });
  expect(await tagNames(here, "my_group_1")).toEqual(["of Anna"]);
});

test("the start offers the last backup after a loss, or tells that only the sign-ins are gone", async () => {
  const profile = temporaryFolder();
  const domain = await startDomain(profile);
  // 29 days old and still offered; two days more and it isn't, so the limit lies between them. The
  // offer rests on the saved note about the backup, as no such file exists.
  const backup = { uri: "/backup.db", created_at: Date.now() - 29 * 24 * 3600_000, type: "manual" as const };
  expect(await domain.backupsCheckRecovery()).toEqual({});
  await domain.preferences.setLastBackupMeta(backup);
  expect(await domain.backupsCheckRecovery()).toEqual({ recovery: { backup } });
  await domain.preferences.setLastBackupMeta({ ...backup, created_at: Date.now() - 31 * 24 * 3600_000 });
  expect(await domain.backupsCheckRecovery()).toEqual({});

  await domain.groupCredentials.upsert("abc", {});
  await domain.database.groupDbByName("abc");
  // Takes away the sign-in alone and leaves the database. Going through the group manager would
  // count as a group that the user gave up.
  await domain.groupCredentials.delete("abc");
  expect(await domain.backupsCheckRecovery()).toEqual({ secureStoreWarning: { dialogs: 0, groupDbs: 1 } });
  // With the connection back, the database has its sign-in again and there is nothing to tell.
  await domain.groupCredentials.upsert("abc", {});
  expect(await domain.backupsCheckRecovery()).toEqual({});
});

test.each([
  {
    what: "were forgotten",
    async end({ groupManager }: Domain) {
      for (const group of ["abc", "xyz"]) await groupManager.removeConnection(group);
    },
    isOffered: false,
  },
  {
    what: "were forgotten while a backup waited for its turn",
    async end({ groupManager, backups, backupsCreate }: Domain) {
      const { promise: turn, resolve: pass } = Promise.withResolvers<void>();
      // Occupies the turn that a restore would have, so the backup requested next has to wait. The
      // groups are removed in the meantime, and the backup that finishes afterwards must not bring
      // the offer back.
      const before = backups.duringRestore(() => turn);
      const backup = backupsCreate();
      for (const group of ["abc", "xyz"]) await groupManager.removeConnection(group);
      pass();
      await Promise.all([before, backup]);
    },
    isOffered: false,
  },
  {
    what: "have vanished",
    // Deletes sign-ins and databases directly. No removal by the user is noted, so the next start
    // has to take this for a loss.
    async end({ databases, groupCredentials }: Domain) {
      await groupCredentials.clear();
      for (const group of ["abc", "xyz"]) await databases.deleteGroupData(group);
    },
    isOffered: true,
  },
])("once all groups $what, the next start offers the last backup: $isOffered", async ({ end, isOffered }) => {
  const profile = temporaryFolder();
  const domain = await startDomain(profile);
  for (const short_name of ["abc", "xyz"]) await domain.groupManager.addConnection({ short_name });
  const { uri } = await domain.backupsCreate();
  await end(domain);

  const next = await startDomain(profile);
  const recovery = { backup: expect.objectContaining({ uri }) };
  expect(await next.backupsCheckRecovery()).toEqual(isOffered ? { recovery } : {});
  // The backup itself stays in the list in all cases; what differs is whether the start offers it
  // unasked.
  expect((await next.backupsList()).items.map((item) => item.uri)).toContain(uri);
});
