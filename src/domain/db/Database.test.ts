/*
 * Checks how group names become file names and how databases are opened, shared, closed and
 * deleted. The tests use the real SQLite wrapper, and those that need files on disk work in a
 * temporary folder.
 */
import { mkdirSync, rmdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../../testing/temporaryFolder.ts";
import { SQLite } from "../../platform/SQLite.ts";
import { Database, groupDbName } from "./Database.ts";
import { DatabaseGate } from "./DatabaseGate.ts";

const openRegistry = (folder?: string) =>
  new Database({ sqlite: new SQLite({ folder }), gate: new DatabaseGate() });

test.each([
  { shortName: "AbC-1", expected: "qel_abc-1.db" },
  { shortName: "a b.c", expected: "qel_abc.db" },
  { shortName: "../x", expected: "qel_x.db" },
])("the file of $shortName is $expected", ({ shortName, expected }) => {
  // Dots, slashes and blanks vanish and capitals become small, so "../x" can't lead out of the
  // folder.
  expect(groupDbName(shortName)).toBe(expected);
});

test.each([
  { shortName: "!!!", message: "Invalid group short_name: !!!" },
  { shortName: "", message: "Group short_name required" },
])("'$shortName' names no file", ({ shortName, message }) => {
  expect(() => groupDbName(shortName)).toThrow(message);
});

test("the default group lives in the shared database, which nobody deletes", async () => {
  const databases = openRegistry();
  // Capitals don't matter, and both calls must return the same connection object, not just the
  // same file.
  expect(await databases.openGroup("DUNMARA")).toBe(await databases.openShared());
  await databases.closeGroup("dunmara");
  // Closing the default group does nothing, since other groups use this connection too.
  expect((await databases.openShared()).isOpen).toBe(true);
  await expect(databases.deleteGroupDb("Dunmara")).rejects.toThrow(
    'Refusing to delete shared DB for default group "dunmara"',
  );
});

test("an opening is shared, and after a failure the next call opens", async () => {
  const folder = temporaryFolder();
  const databases = openRegistry(folder);
  // A folder under the database's file name makes the opening fail until it is removed.
  mkdirSync(join(folder, "qel_abc.db"));
  await expect(databases.openGroup("abc")).rejects.toThrow("unable to open");
  rmdirSync(join(folder, "qel_abc.db"));

  // Both calls start before either opening has ended, and both names lead to the same file.
  const [one, other] = await Promise.all([databases.openGroup("abc"), databases.openGroup("ABC")]);
  expect(one).toBe(other);
  expect(await one.getFirstAsync("PRAGMA journal_mode")).toEqual({ journal_mode: "wal" });
  expect(await one.getFirstAsync("PRAGMA foreign_keys")).toEqual({ foreign_keys: 1 });

  // A background task may open the database again between the closing and the deletion.
  await databases.deleteGroupDb("abc");
  const reopened = await databases.openGroup("abc");
  // Writing shows that the new connection works after its file was deleted under the earlier one,
  // which was never closed here.
  await reopened.execAsync("CREATE TABLE works (id)");
  await databases.closeAllGroups();
});
