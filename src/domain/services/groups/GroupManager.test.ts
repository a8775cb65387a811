/*
 * Drives the manager over real SQLite files in a temporary folder, with the stores and the test
 * service that startClient provides. Each test calls the manager as a command would, then checks
 * the order of the list, the active group, the stored connections and whether a group's database
 * file exists. The client starts with two groups, sales being active and logistika not. Several
 * tests depend on the manager's queue, on the moment a group was last used, or on flags in the
 * preferences that let a job run only once.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { startClient } from "../../../../testing/startClient.ts";
import { temporaryFolder } from "../../../../testing/temporaryFolder.ts";
import { SQLite } from "../../../platform/SQLite.ts";
import { Database } from "../../db/Database.ts";
import { DatabaseGate } from "../../db/DatabaseGate.ts";
import { insertRow } from "../../db/insertRow.ts";
import { MigrationService } from "../../db/MigrationService.ts";
import { MIGRATIONS } from "../../db/migrationFiles.ts";
import { GroupManager } from "./GroupManager.ts";

async function startGroups() {
  const client = await startClient();
  const folder = temporaryFolder();
  const databases = new Database({ sqlite: new SQLite({ folder }), gate: new DatabaseGate() });
  onTestFinished(async () => {
    await databases.closeAllGroups();
    await databases.closeShared();
  });
  // The client that signs in is set after the spread, so it wins over any member of the same name.
  const groups = new GroupManager({ ...client, databases, client: client.savrionClient });
  // Looks at the disk itself, so a removal counts only when the file is gone.
  const hasDatabase = (shortName: string) => existsSync(join(folder, `qel_${shortName}.db`));
  const order = async () => (await groups.listConnections()).map(({ short_name }) => short_name).join(" ");
  return { ...client, databases, groups, hasDatabase, order };
}

test("groups are listed as they were used, and the first by name follows a removed one", async () => {
  const { groups, hasDatabase, order } = await startGroups();
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  // The faked clock stands still. Without this step p, q and r would share one last_used_at and be
  // listed by name instead.
  const later = () => vi.setSystemTime(Date.now() + 1000);
  // Never used: after the active one, by name.
  expect(await order()).toBe("sales logistika");
  for (const short_name of ["p", "q", "r"]) {
    later();
    await groups.addConnection({ short_name });
  }
  // sales was active at the start without ever being touched, so once it loses that place it
  // counts as never used and comes by name after logistika.
  expect(await order()).toBe("r q p logistika sales");
  later();
  await groups.switchActive("p");
  expect(await order()).toBe("p r q logistika sales");
  expect(await groups.getActive()).toMatchObject({ short_name: "p" });

  expect(hasDatabase("p")).toBe(true);
  await groups.removeConnection("p");
  expect(hasDatabase("p")).toBe(false);
  // The successor is the first by name, although r was used more recently.
  expect(await groups.getActiveId()).toBe("logistika");
  await groups.removeConnection("q");
  expect(await groups.getActiveId()).toBe("logistika");
  // Each of these is the active group when its turn comes: logistika hands over to r, r to sales,
  // and after sales nothing is left to activate.
  for (const shortName of ["logistika", "r", "sales"]) await groups.removeConnection(shortName);
  expect([await groups.getActive(), await groups.hasActive()]).toEqual([null, false]);

  // An unknown name is passed over quietly, while an empty one is an error.
  await groups.removeConnection("unknown");
  await expect(groups.removeConnection("")).rejects.toThrow("short_name required");
  await expect(groups.switchActive("p")).rejects.toThrow('Group "p" is not connected');
});

test("a switch to a group that is being removed does not leave it active", async () => {
  const { groups } = await startGroups();
  // Not awaited on purpose: the removal takes its place in the queue first, and the switch behind
  // it finds no connection. Side by side, the switch could still find the group and make it active
  // just before it disappears.
  const removal = groups.removeConnection("logistika");
  await expect(groups.switchActive("logistika")).rejects.toThrow('Group "logistika" is not connected');
  await removal;
  expect(await groups.getActive()).toMatchObject({ short_name: "sales" });
});

test("a switch learns who the user is there, once, and needs no server for it", async () => {
  const { service, groups, groupCredentials } = await startGroups();
  await service.goAway();
  // The sign-in fails here, which is only logged; the group was made active before it was tried.
  await groups.switchActive("logistika");
  expect(await groups.getActiveId()).toBe("logistika");
  await service.comeBack();
  await groups.switchActive("logistika");
  // The user's id is known by now, so this switch asks the server nothing and the log keeps its
  // single entry.
  await groups.switchActive("logistika");
  expect(await groupCredentials.get("logistika")).toMatchObject({ user_id_on_server: 2 });
  expect(service.log).toHaveLength(1);
});

test("the default group leaves no rows in the shared database, and the first version's connection goes too", async () => {
  const { groups, databases, groupCredentials, savrionCredentials } = await startGroups();
  const shared = await databases.openShared();
  await MigrationService.apply(shared, MIGRATIONS);
  await insertRow(shared, "tags", { name: "Договоры", created_at: "", updated_at: "" });
  // Saved without a group, the record still counts as that of dunmara, and removing that group
  // clears it below.
  await savrionCredentials.save({
    email: "a@example.org",
    password: "x",
    sessionCookie: "s=1",
    syncIntervalSec: 60,
  });
  // The user's id is written into the database as the mark of its owner.
  await groups.addConnection({ short_name: "dunmara", user_id_on_server: 1 });
  await groups.removeConnection("dunmara");
  // With the connection gone, the answer comes from the mark in the data. Had the 1 stayed there,
  // user 2 would count as another.
  expect(await groups.isOfAnother({ short_name: "dunmara", user_id_on_server: 2 })).toBe(false);
  expect(await groupCredentials.has("dunmara")).toBe(false);
  expect(await shared.getAllAsync("SELECT name FROM tags")).toEqual([]);
  // Only the sign-in is blanked; the interval belongs to no group and stays.
  expect(await savrionCredentials.load()).toMatchObject({
    email: "",
    password: "",
    sessionCookie: "",
    syncIntervalSec: 60,
  });
});

// Both spellings lead to the same database as archive, one by its capital letter, the other by its
// dot.
test.each(["Archive", "archive."])("%s leaves the common database to archive", async (shortName) => {
  const { groups, hasDatabase } = await startGroups();
  await groups.addConnection({ short_name: shortName });
  await groups.addConnection({ short_name: "archive" });
  // The data must stay as long as another connected group shares them; the removal of the last one
  // deletes the file.
  await groups.removeConnection(shortName);
  expect(hasDatabase("archive")).toBe(true);
  await groups.removeConnection("archive");
  expect(hasDatabase("archive")).toBe(false);
});

test("names missing at the time of connecting are fetched until all are there", async () => {
  const { service, groups, order } = await startGroups();
  // One failure for logistika. The first round names sales only, so one of two attempts succeeds
  // and the job is not marked as done. The second asks for logistika alone and finishes, the third
  // returns at once: 2 + 1 + 0 requests.
  service.switches.push({ match: "validate/logistika", times: 1, status: 500 });
  expect(await groups.refreshDisplayNames()).toBe(1);
  expect(await groups.refreshDisplayNames()).toBe(1);
  expect(await groups.refreshDisplayNames()).toBe(0);
  expect(service.log).toHaveLength(3);
  expect((await groups.listConnections()).map((group) => group.display_name)).toEqual([
    "Отдел продаж",
    "Логистика",
  ]);
  expect(await order()).toBe("sales logistika");
});

// A first connection is taken over only with address, password and group. It never overwrites a
// group already known, and it becomes active only where none is.
test.each([
  { what: "becomes a group", first: {}, active: null, expected: { active: "old", email: "a@example.org" } },
  {
    what: "leaves the active group",
    first: {},
    active: "sales",
    expected: { active: "sales", email: "a@example.org" },
  },
  { what: "without a password is left", first: { password: "" }, active: null, expected: { active: null } },
  {
    what: "does not touch a known group",
    first: { group: "sales" },
    active: null,
    expected: { active: "sales", email: "anna@example.org" },
  },
])("the first version's connection $what", async ({ first, active, expected }) => {
  const { groups, groupCredentials, savrionCredentials, preferences } = await startGroups();
  // Replaces the active group that the client starts with, so that each case decides for itself.
  await preferences.save({ activeGroupId: active });
  const { group } = await savrionCredentials.save({
    group: "old",
    email: "a@example.org",
    password: "x",
    ...first,
  });
  // Every command asks for it, and the first ones come together.
  expect(await Promise.all([groups.migrateFromV1(), groups.migrateFromV1()])).toEqual([true, true]);
  // The shared run is over, so this answer comes from the flag in the preferences.
  expect(await groups.migrateFromV1()).toBe(false);
  // Where nothing was taken over the address is undefined, which toEqual treats like a missing
  // member.
  expect({ active: await groups.getActiveId(), email: (await groupCredentials.get(group))?.email }).toEqual(
    expected,
  );
});
