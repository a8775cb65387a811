/*
 * Checks that work begun for one group keeps to that group's session and database while the active
 * group changes or the group is removed. Each test starts its own connected domain, gets some work
 * going that cannot finish yet, and only then switches or removes a group. The outcome is read
 * from the databases themselves and from the folder that holds their files.
 */
import { readdirSync } from "node:fs";
import { expect, test } from "vitest";
import { startConnectedDomain } from "../../testing/startConnectedDomain.ts";

test("while the active group changes, each database gets only the rows of its own group", async () => {
  const { service, savrionClient, database, groupManager, tagSync, withWindowGroup } =
    await startConnectedDomain();
  const { inGroupOfCall } = await import("./callGroup.ts");
  service.switches.push({ match: "/api/tags", delayMs: 200 });

  // Each pull still waits for its server when the other group becomes the active one.
  const pulls: Promise<unknown>[] = [];
  for (const [group, next] of [
    ["sales", "logistika"],
    ["logistika", "sales"],
  ] as const) {
    // Not awaited, since the switch must come while the pull is open. No shown group is passed, so
    // the call takes the group that is active now, and the poll below waits for a request on that
    // group's path.
    pulls.push(inGroupOfCall(() => tagSync.pull()));
    const isAsked = () => service.log.some(({ path }) => path.startsWith(`/g/${group}/api/tags`));
    await expect.poll(isAsked, { timeout: 20_000 }).toBe(true);
    await groupManager.switchActive(next);
  }
  await Promise.all(pulls);

  for (const [group, first, count] of [
    ["sales", "Договоры", 7],
    ["logistika", "Маршруты", 4],
  ] as const) {
    const db = await database.groupDbByName(group);
    const tags = await db.getAllAsync<{ name: string }>("SELECT name FROM tags ORDER BY server_id");
    expect(tags).toHaveLength(count);
    expect(tags[0]?.name).toBe(first);
  }
  const shared = await database.sharedDb();
  expect(await shared.getAllAsync("SELECT name FROM tags")).toEqual([]);

  // Work that names no group gets neither the active group's session nor its data.
  const missing = { name: "AuthError", message: "Missing baseUrl/group" };
  // Kept as functions so that each one starts inside `withWindowGroup(null, …)` and not while this
  // list is built.
  const works: (() => Promise<unknown>)[] = [() => savrionClient.getTags(), () => database.groupDb()];
  for (const work of works) {
    await expect(withWindowGroup(null, work)).rejects.toMatchObject(missing);
  }
});

test("work that outlives its group does not bring the deleted database back", async () => {
  const { database, groupManager, withWindowGroup } = await startConnectedDomain();
  // The loop has no exit of its own: it ends only when `groupDb()` rejects, because failures of
  // the statement are swallowed.
  const work = withWindowGroup("logistika", async () => {
    while (true) {
      const db = await database.groupDb();
      // A statement on the closed database fails; the next round asks for it anew.
      await db.getFirstAsync("SELECT 1").catch(() => {});
    }
  });
  await database.groupDbByName("logistika");
  // The rejection is expected alongside the removal, so that it has a handler even if it comes
  // before the removal is done.
  await Promise.all([
    groupManager.removeConnection("logistika"),
    expect(work).rejects.toThrow("Missing baseUrl"),
  ]);
  expect(readdirSync(process.env.KORVAN_DB_DIR ?? "")).not.toContain("qel_logistika.db");
});

test("a pull whose group is removed meanwhile ends without its database", async () => {
  const { service, groupManager, tagSync, withWindowGroup } = await startConnectedDomain();
  service.switches.push({ match: "/g/logistika/api/tags", delayMs: 500 });
  const pull = withWindowGroup("logistika", () => tagSync.pull());
  const isAsked = () => service.log.some(({ path }) => path.startsWith("/g/logistika/api/tags"));
  await expect.poll(isAsked).toBe(true);

  await Promise.all([
    groupManager.removeConnection("logistika"),
    expect(pull).rejects.toMatchObject({ name: "AuthError", message: "Missing baseUrl/group" }),
  ]);
  expect(readdirSync(process.env.KORVAN_DB_DIR ?? "")).not.toContain("qel_logistika.db");
});
