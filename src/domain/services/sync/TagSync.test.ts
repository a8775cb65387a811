import { expect, test } from "vitest";
import { addTag, tagsOf } from "../../../../testing/service/tags.ts";
import { startSync } from "../../../../testing/startSync.ts";

const HOUR_MS = 60 * 60 * 1000;

/** The synced tags of the sales group, and the last row of the log. */
async function startPulled() {
  const sync = await startSync();
  await sync.tagSync.pull();
  const names = async () => (await sync.tags.getAll()).map(({ name }) => name);
  const lastLog = async () => (await sync.syncLog.getRecent(1))[0];
  const find = async (name: string) => {
    const tag = (await sync.tags.getAll()).find((row) => row.name === name);
    if (!tag) throw new Error(`No tag ${name}`);
    return tag;
  };
  const pushDuring = (request: string, act: () => Promise<unknown>) =>
    sync.actDuring(request, sync.tagSync.push, act);
  return { ...sync, names, lastLog, find, pushDuring };
}

test("a pull brings what has changed on the server, and writes nothing when nothing has", async () => {
  const { group, tagSync, names, find, db, lastLog } = await startPulled();
  const [changed, deleted] = group.tags;
  expect(await names()).toHaveLength(group.tags.length);

  Object.assign(changed ?? {}, { name: "Архив", updated_at: "2030-01-01T00:00:00Z" });
  group.tags = group.tags.filter((tag) => tag !== deleted);
  addTag(group, { name: "Акции" });
  await tagSync.pull();
  expect((await names()).sort()).toEqual(group.tags.map(({ name }) => name).sort());
  expect(await find("Архив")).toMatchObject({ server_id: changed?.id, sync_state: "synced" });
  expect(await lastLog()).toMatchObject({ direction: "pull", status: "ok", count: 7, error: null });

  const changes = () => db.getFirstAsync<{ count: number }>("SELECT total_changes() AS count");
  const before = await changes();
  await tagSync.pull();
  // The row in the log.
  expect(await changes()).toEqual({ count: (before?.count ?? 0) + 1 });
});

test("what the user has done reaches the server, and the rows carry its time", async () => {
  const { group, tags, tagSync, find, lastLog } = await startPulled();
  const [changed, deleted, parent] = group.tags;
  if (!changed || !deleted || !parent) throw new Error("The sample groups have changed");
  group.clockAheadMs = -HOUR_MS;
  await tags.update((await find(changed.name)).id, { description: "Новое" });
  await tags.softDelete((await find(deleted.name)).id);
  const { id } = await tags.create({ name: "Акции" });
  await tags.addParent(id, (await find(parent.name)).id);

  expect(await tagSync.push()).toEqual({ pushed: 3, rejected: [] });
  expect(group.tags).not.toContain(deleted);
  expect(changed.description).toBe("Новое");
  const created = group.tags.at(-1);
  expect(created).toMatchObject({ name: "Акции" });
  expect(tagsOf(group, "tags", created?.id ?? 0)).toEqual([parent]);
  expect(await tags.getById(id)).toMatchObject({
    server_id: created?.id,
    uuid: created?.uuid,
    updated_at: created?.updated_at,
    sync_state: "synced",
  });
  expect(await lastLog()).toMatchObject({ direction: "push", status: "ok", count: 3, error: null });
  expect(await tags.getPendingParentPushes()).toEqual([]);
});

test("a change made while a tag is being sent stays, and goes out next time", async () => {
  const { group, tags, tagSync, find, pushDuring } = await startPulled();
  // By the clock of the service everything that it answers is newer than what happens here.
  group.clockAheadMs = HOUR_MS;
  const { id } = await tags.create({ name: "Акции" });
  await pushDuring("POST /g/sales/api/tags", () => tags.update(id, { name: "Скидки" }));
  const [first] = group.tags;
  const known = await find(first?.name ?? "");
  await tags.update(known.id, { description: "1" });
  await pushDuring(`PATCH /g/sales/api/tags/${first?.id}`, () => tags.update(known.id, { description: "2" }));

  await tagSync.pull();
  await tagSync.push();
  expect(group.tags.at(-1)).toMatchObject({ name: "Скидки" });
  expect(first?.description).toBe("2");
  expect(await tags.getPendingPush()).toEqual([]);
  expect(await tags.getAll()).toHaveLength(group.tags.length);
});

test("a tag that is deleted while it is being sent goes from the server, too", async () => {
  const { group, tags, tagSync, find, pushDuring } = await startPulled();
  group.clockAheadMs = HOUR_MS;
  const count = group.tags.length;
  const { id } = await tags.create({ name: "Акции" });
  await pushDuring("POST /g/sales/api/tags", () => tags.softDelete(id));
  expect(group.tags).toHaveLength(count);

  const [first] = group.tags;
  const known = await find(first?.name ?? "");
  await tags.update(known.id, { description: "1" });
  await pushDuring("PATCH", () => tags.softDelete(known.id));
  await tagSync.pull();
  expect(group.tags).not.toContain(first);
  expect(await tags.getAll()).toHaveLength(count - 1);
});

test.each([
  { fate: "is sent again", deletes: false, count: 1 },
  { fate: "was deleted", deletes: true, count: 0 },
])(
  "a tag whose create was never answered and that $fate is there $count times",
  async ({ deletes, count }) => {
    const { group, tags, tagSync, service } = await startPulled();
    const { id } = await tags.create({ name: "Акции" });
    service.switches.push({ match: "POST", times: 1, fault: "drop-in-header" });
    await expect(tagSync.push()).rejects.toMatchObject({ name: "NetworkError" });
    expect(group.tags.at(-1)?.name).toBe("Акции");
    if (deletes) await tags.softDelete(id);

    await tagSync.push();
    const isIt = ({ name }: { name: string }) => name === "Акции";
    expect(group.tags.filter(isIt)).toHaveLength(count);
    expect((await tags.getAll()).filter(isIt).map((tag) => tag.id)).toEqual(deletes ? [] : [id]);
    expect(service.log.filter(({ method }) => method === "POST")).toHaveLength(1 + 1);
  },
);

test("refused rows and links are passed over, and a refused deletion is taken back", async () => {
  const { group, tags, tagSync, service, find, syncLog } = await startPulled();
  const [first, second, third] = group.tags;
  if (!first || !second || !third) throw new Error("The sample groups have changed");
  const refused = await find(first.name);
  const changed = await find(second.name);
  await tags.update(refused.id, { description: "Моё" });
  await tags.softDelete(refused.id);
  await tags.update(changed.id, { description: "Моё" });
  await tags.addParent(changed.id, (await find(third.name)).id);
  await tags.addParent(changed.id, refused.id);
  await tags.create({ name: "Акции" });
  for (const match of [`DELETE /g/sales/api/tags/${first.id}`, `PATCH /g/sales/api/tags/${second.id}`]) {
    service.switches.push({ match, status: 403, body: '{"detail":"Forbidden"}' });
  }

  const names = [first.name, second.name];
  expect(await tagSync.push()).toEqual({
    pushed: 1,
    rejected: names.map((name) => ({ name, reason: "Forbidden" })),
  });
  expect(group.tags.at(-1)?.name).toBe("Акции");
  expect(await tags.getById(refused.id)).toMatchObject({
    description: first.description,
    updated_at: first.updated_at,
    sync_state: "synced",
    deleted_at: null,
  });
  const [, push] = await syncLog.getRecent();
  expect(push).toMatchObject({ status: "partial", error: `Rejected: "${first.name}", "${second.name}"` });
  expect(tagsOf(group, "tags", second.id)).toEqual([first, third]);
});
