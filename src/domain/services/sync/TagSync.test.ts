/*
 * Drives the tag sync through pulls and pushes and checks that the server's tags, the local rows
 * with their links, and the log agree. `group.tags` holds the server's tags and can be changed
 * directly, `service.switches` make chosen requests fail or wait, and `pushDuring` acts while a
 * push has a request under way. Several tests set `group.clockAheadMs`: the server's dates then
 * contradict the order in which things happened, and a sync that went by dates alone would pick
 * the wrong side.
 */
import { expect, test } from "vitest";
import { addTag, linkTags, tagsOf } from "../../../../testing/service/tags.ts";
import { startSync } from "../../../../testing/startSync.ts";

/**
 * Far longer than a test takes, so the two clocks stay apart in a known direction.
 */
const HOUR_MS = 60 * 60 * 1000;

/** The synced tags of the sales group, and the last row of the log. */
async function startPulled() {
  const sync = await startSync();
  await sync.tagSync.pull();
  const names = async () => (await sync.tags.getAll()).map(({ name }) => name);
  const lastLog = async () => (await sync.syncLog.getRecent(1))[0];
  // Reads the table anew, so it needs the name that the row has at that moment, not the one the
  // server has got since.
  const find = async (name: string) => {
    const tag = (await sync.tags.getAll()).find((row) => row.name === name);
    if (!tag) throw new Error(`No tag ${name}`);
    return tag;
  };
  // `act` falls between the sending of a row and the storing of the answer to it, which is where a
  // change could get lost.
  const pushDuring = (request: string, act: () => Promise<unknown>) =>
    sync.actDuring(request, sync.tagSync.push, act);
  return { ...sync, names, lastLog, find, pushDuring };
}

test("a pull brings what has changed on the server, and writes nothing when nothing has", async () => {
  const { group, tagSync, names, find, db, lastLog } = await startPulled();
  const [changed, deleted] = group.tags;
  expect(await names()).toHaveLength(group.tags.length);

  Object.assign(changed ?? {}, { name: "Архив", updated_at: "2030-01-01T00:00:00Z" });
  // One tag leaves and another comes, so the list is as long as before, and the missing one is
  // believed to be deleted.
  group.tags = group.tags.filter((tag) => tag !== deleted);
  addTag(group, { name: "Акции" });
  await tagSync.pull();
  expect((await names()).sort()).toEqual(group.tags.map(({ name }) => name).sort());
  expect(await find("Архив")).toMatchObject({ server_id: changed?.id, sync_state: "synced" });
  // The count is that of the tags on the list, whether they have changed or not.
  expect(await lastLog()).toMatchObject({ direction: "pull", status: "ok", count: 7, error: null });

  // Writing equal values again would count as well, so the second pull has to compare before it
  // writes.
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
  // The server is an hour behind, so its dates are older than the changes made here. The rows must
  // take them nevertheless.
  group.clockAheadMs = -HOUR_MS;
  await tags.update((await find(changed.name)).id, { description: "Новое" });
  await tags.softDelete((await find(deleted.name)).id);
  const { id } = await tags.create({ name: "Акции" });
  await tags.addParent(id, (await find(parent.name)).id);

  // One change, one deletion and one new tag make 3. The link to the parent goes along uncounted.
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
  // The server stores Акции while the row already says Скидки. The row must still count as unsent
  // after the answer, or the new name would never go out.
  await pushDuring("POST /g/sales/api/tags", () => tags.update(id, { name: "Скидки" }));
  const [first] = group.tags;
  const known = await find(first?.name ?? "");
  await tags.update(known.id, { description: "1" });
  await pushDuring(`PATCH /g/sales/api/tags/${first?.id}`, () => tags.update(known.id, { description: "2" }));

  // The list shows the earlier words with dates an hour ahead of the user's. The pull must leave
  // both rows alone so that the push can send them.
  await tagSync.pull();
  await tagSync.push();
  expect(group.tags.at(-1)).toMatchObject({ name: "Скидки" });
  expect(first?.description).toBe("2");
  expect(await tags.getPendingPush()).toEqual([]);
  // The renamed tag must not have come in a second time under its first name.
  expect(await tags.getAll()).toHaveLength(group.tags.length);
});

test("a tag that is deleted while it is being sent goes from the server, too", async () => {
  const { group, tags, tagSync, find, pushDuring } = await startPulled();
  group.clockAheadMs = HOUR_MS;
  const count = group.tags.length;
  const { id } = await tags.create({ name: "Акции" });
  await pushDuring("POST /g/sales/api/tags", () => tags.softDelete(id));
  // The push that made the tag has also deleted it again, without a further call.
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
    // The server carries the request out, but the answer is lost, so the row here does not learn
    // its server id.
    service.switches.push({ match: "POST", times: 1, fault: "drop-in-header" });
    await expect(tagSync.push()).rejects.toMatchObject({ name: "NetworkError" });
    expect(group.tags.at(-1)?.name).toBe("Акции");
    if (deletes) await tags.softDelete(id);

    await tagSync.push();
    const isIt = ({ name }: { name: string }) => name === "Акции";
    expect(group.tags.filter(isIt)).toHaveLength(count);
    expect((await tags.getAll()).filter(isIt).map((tag) => tag.id)).toEqual(deletes ? [] : [id]);
    // One lost and one repeated. The tag that was deleted meanwhile needs the repetition, too,
    // since its server id is unknown here.
    expect(service.log.filter(({ method }) => method === "POST")).toHaveLength(1 + 1);
  },
);

test("what was done after a change whose answer was lost stays, though the server dates that change later", async () => {
  const { group, tags, tagSync, service, find } = await startPulled();
  group.clockAheadMs = HOUR_MS;
  const [changed, deleted] = group.tags;
  const [changedId, deletedId] = [await find(changed?.name ?? ""), await find(deleted?.name ?? "")].map(
    ({ id }) => id,
  );
  for (const [id = 0, act] of [
    [changedId, () => tags.update(changedId ?? 0, { description: "2" })],
    [deletedId, () => tags.softDelete(deletedId ?? 0)],
  ] as const) {
    await tags.update(id, { description: "1" });
    service.switches.push({ match: "PATCH", times: 1, fault: "drop-in-header" });
    await expect(tagSync.push()).rejects.toMatchObject({ name: "NetworkError" });
    await act();
    // The list now shows description "1", dated an hour after what the user did next. By dates
    // alone it would replace "2" and bring the deleted tag back.
    await tagSync.pull();
    await tagSync.push();
  }
  expect(changed?.description).toBe("2");
  expect(group.tags).not.toContain(deleted);
});

test("refused rows and links are passed over, and a refused deletion is taken back", async () => {
  const { group, tags, tagSync, service, find, syncLog } = await startPulled();
  const [first, second, third] = group.tags;
  if (!first || !second || !third) throw new Error("The sample groups have changed");
  const refused = await find(first.name);
  const changed = await find(second.name);
  // The change comes before the deletion, so taking the deletion back has to drop it as well: the
  // row ends with the server's description, not with Моё.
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
  const reason = "Client 403: Forbidden";
  expect(await tagSync.push()).toEqual({ pushed: 1, rejected: names.map((name) => ({ name, reason })) });
  expect(group.tags.at(-1)?.name).toBe("Акции");
  expect(await tags.getById(refused.id)).toMatchObject({
    description: first.description,
    updated_at: first.updated_at,
    sync_state: "synced",
    deleted_at: null,
  });
  // The push is the second newest entry, as another one is logged after it.
  const [, push] = await syncLog.getRecent();
  // Both refusals give the same reason, so the log joins the two names under it.
  const note = `Rejected: ${JSON.stringify([{ names, reason }])}`;
  expect(push).toMatchObject({ status: "partial", error: note });
  // The links go out though the tag's own change was refused, even the one to the tag whose
  // deletion was taken back.
  expect(tagsOf(group, "tags", second.id)).toEqual([first, third]);
});

test("a list too short to be true deletes nothing, and does not confirm the next", async () => {
  const { group, tagSync, names, lastLog } = await startPulled();
  const count = group.tags.length;
  const [first, ...others] = group.tags.splice(0);
  // With seven tags and one of them seen this says 6 из 7. The last number stays 7 because a short
  // list does not become the new measure.
  const note = (seen: number) => `reap deferred: ${count - seen} из ${count} (прошлый чистый pull: ${count})`;
  await tagSync.pull();
  expect(await lastLog()).toMatchObject({ status: "ok", count: 0, error: note(0) });
  if (first) group.tags.push(first);
  // The second list is as short as the first, and even this agreement must not pass as proof.
  for (let pull = 0; pull < 2; pull++) {
    await tagSync.pull();
    expect(await lastLog()).toMatchObject({ status: "ok", count: 1, error: note(1) });
  }
  expect(await names()).toHaveLength(count);

  // Six of seven are listed again. One missing tag is believable, so this time its row goes.
  group.tags.push(...others.slice(1));
  await tagSync.pull();
  expect(await names()).toHaveLength(count - 1);
});

test("what was unsent or unknown when the list was asked for is not missing on it", async () => {
  const { group, tags, tagSync, service, find, db } = await startPulled();
  // Three tags leave the server. One gets an unsent change here and one is in conflict, so both
  // must stay; the third is plainly synced and shows that the pull does delete.
  const [changed, inConflict, gone] = group.tags.splice(0, 3);
  await db.runAsync("UPDATE tags SET sync_state = 'conflict' WHERE server_id = ?", [inConflict?.id]);
  const { id } = await find(changed?.name ?? "");
  await tags.update(id, { description: "Моё" });
  service.switches.push({ match: "GET", times: 1, delayMs: 300 });
  const pull = tagSync.pull();
  const asked = service.log.length;
  // Waits until the service has the request. Changes made any sooner would belong to what was
  // known when the list was asked for, and the case would not be tested.
  await expect.poll(() => service.log.length).toBeGreaterThan(asked);
  // As another call stores what it has just sent.
  await tags.markSynced(id, changed?.id ?? 0, changed?.uuid ?? "");
  // When the list arrives, this row and the one just marked are synced and not on it. Judged by
  // their state at that time they would be deleted.
  await tags.upsertFromServer({ id: 900, uuid: "u-900", name: "Новый" });
  await pull;

  const left = (await tags.getAll()).map((tag) => tag.server_id);
  expect(left).toEqual(expect.arrayContaining([changed?.id, inConflict?.id, 900]));
  expect(left).not.toContain(gone?.id);
});

test("a tag that was made on both sides is one, with the links and the words of the user", async () => {
  const { group, tags, tagSync, find } = await startPulled();
  const [parent] = group.tags;
  group.clockAheadMs = -HOUR_MS;
  const pulled = addTag(group, { name: "Акции", description: "Летние" });
  await tagSync.pull();
  const unknown = addTag(group, { name: "Скидки", description: "Зимние" });
  const ownIds: number[] = [];
  // The first has a synced namesake here, the second has one on the server that was not pulled
  // yet, and the third differs from the second in its capitals alone.
  for (const tag of [{ name: "Акции" }, { name: "Скидки", description: "Мои" }, { name: "СКИДКИ" }]) {
    const { id } = await tags.create(tag);
    await tags.addParent(id, (await find(parent?.name ?? "")).id);
    ownIds.push(id);
  }
  const count = group.tags.length;

  expect(await tagSync.push()).toEqual({ pushed: 3, rejected: [] });
  // СКИДКИ becomes a tag of its own, hence one more. The other two join the tags that the server
  // already has.
  expect(group.tags).toHaveLength(count + 1);
  // The user gave Акции no description, so the server's stays. For Скидки the user's Мои replaces
  // Зимние.
  expect([pulled.description, unknown.description]).toEqual(["Летние", "Мои"]);
  for (const { id } of [pulled, unknown]) expect(tagsOf(group, "tags", id)).toEqual([parent]);
  // Two local rows stood for one server tag, and the one that was pulled remains. Скидки had just
  // the user's row, which gets the server id.
  expect(await tags.getById(ownIds[0] ?? 0)).toBeNull();
  expect(await tags.getById(ownIds[1] ?? 0)).toMatchObject({ server_id: unknown.id, description: "Мои" });
});

test("a tag that somebody has no right to make is his as soon as a colleague has made it for him", async () => {
  const { group, tags, tagSync, service, told } = await startPulled();
  service.switches.push({ match: "POST /g/sales/api/tags", status: 403 });
  await tags.create({ name: "Акции" });
  await tagSync.push();
  expect(told).toHaveLength(1);
  const made = addTag(group, { name: "Акции", description: "Летние" });
  for (const run of [tagSync.pull, tagSync.push, tagSync.pull]) await run();
  const here = (await tags.getAll()).filter(({ name }) => name === "Акции");
  // The unsent row and the colleague's tag have become one, with the server's id and description,
  // and nothing is left to send.
  expect(here).toMatchObject([{ server_id: made.id, description: "Летние", sync_state: "synced" }]);
  expect(told).toHaveLength(1);
});

test("a tag that is made again while the deletion of the old one waits takes its place on the server", async () => {
  const { group, tags, tagSync, service, find } = await startPulled();
  const [parent, old] = group.tags;
  if (!parent || !old) throw new Error("The sample groups have changed");
  group.clockAheadMs = HOUR_MS;
  await tags.softDelete((await find(old.name)).id);
  const { id } = await tags.create({ name: old.name });
  await tags.addParent(id, (await find(parent.name)).id);
  // The deletion fails once, so the old tag is still on the server when the runs below deal with
  // its namesake.
  service.switches.push({ match: "DELETE", times: 1, status: 500 });
  await tagSync.push();
  expect(group.tags).toContain(old);

  for (const run of [tagSync.pull, tagSync.push, tagSync.pull]) await run();
  const [made, ...others] = group.tags.filter(({ name }) => name === old.name);
  expect(others).toEqual([]);
  // A different object, so the new tag was created and did not settle on the old one, whose
  // waiting deletion could have taken it along.
  expect(made).not.toBe(old);
  expect(tagsOf(group, "tags", made?.id ?? 0)).toEqual([parent]);
  expect(await tags.getById(id)).toMatchObject({ server_id: made?.id, sync_state: "synced" });
});

// The words ALREADY EXISTS settle nothing by themselves: the server has no such tag, so the row
// has to stay unsent as after the other refusal.
test.each([
  { status: 400, detail: "Tag ALREADY EXISTS" },
  { status: 422, detail: "Too long" },
])("a new tag refused with $status waits for the next push", async ({ status, detail }) => {
  const { tags, tagSync, service, lastLog } = await startPulled();
  const { id } = await tags.create({ name: "Акции" });
  service.switches.push({ match: "POST", times: 1, status, body: JSON.stringify({ detail }) });
  const reason = `Client ${status}: ${detail}`;
  expect(await tagSync.push()).toEqual({ pushed: 0, rejected: [{ name: "Акции", reason }] });
  expect(await lastLog()).toMatchObject({ status: "partial", count: 0 });
  expect(await tags.getById(id)).toMatchObject({ sync_state: "pending_push" });
  expect(await tagSync.push()).toEqual({ pushed: 1, rejected: [] });
});

test("pushes that are asked for during one run as one, after it", async () => {
  const { group, tags, tagSync, syncLog, pushDuring } = await startPulled();
  const before = await syncLog.getRecent();
  await tags.create({ name: "Акции" });
  let later: ReturnType<typeof tagSync.push>[] = [];
  await pushDuring("POST", async () => {
    // Both are asked for before Скидки exists, but they run when the first push has ended and so
    // find it.
    later = [tagSync.push(), tagSync.push()];
    await tags.create({ name: "Скидки" });
  });
  // Both callers get the result of the same run, which sends one tag. The log gains two entries:
  // the push under way and the one that the two share.
  expect(await Promise.all(later)).toEqual([1, 1].map((pushed) => ({ pushed, rejected: [] })));
  expect(group.tags.slice(-2).map(({ name }) => name)).toEqual(["Акции", "Скидки"]);
  expect(await syncLog.getRecent()).toHaveLength(before.length + 2);
});

test("a parent that was linked elsewhere, taken away meanwhile or never sent holds up no other", async () => {
  const { group, tags, find, service, pushDuring } = await startPulled();
  const [child, linked, removed, added] = group.tags;
  if (!child || !linked || !removed || !added) throw new Error("The sample groups have changed");
  // The server has this link and the rows here do not know it, so the push sends a link that
  // already exists.
  linkTags(group, "tags", child.id, [linked.id]);
  const { id } = await find(child.name);
  const { id: removedId } = await find(removed.name);
  const { id: unsentId } = await tags.create({ name: "Акции" });
  // The POST that fails is the one that creates Акции. The tag stays without a server id, and its
  // link has to remain pending.
  service.switches.push({ match: "POST", times: 1, status: 422 });
  for (const { name } of [linked, removed, added]) await tags.addParent(id, (await find(name)).id);
  await tags.addParent(id, unsentId);

  // The parent is taken away while the links of this child are being sent. The server ends up
  // without it, and no removal is left waiting.
  await pushDuring(`/tags/${child.id}/tags`, () => tags.removeParent(id, removedId));
  expect(tagsOf(group, "tags", child.id)).toEqual([linked, added]);
  expect(await tags.getPendingParentPushes()).toMatchObject([{ ownerId: id, tagId: unsentId }]);
  expect(await tags.getPendingParentDeletes()).toEqual([]);
});

test("a changed tag goes when the server has it no longer, and not when the server finds nothing at all", async () => {
  const { group, tags, tagSync, service, find } = await startPulled();
  const [first] = group.tags;
  const { id } = await find(first?.name ?? "");
  await tags.update(id, { description: "Моё" });
  // A 404 for one tag could mean that it is gone. When the next request gets a 404 as well, the
  // answer says nothing about the tag, so the push fails and the row stays.
  service.switches.push({ match: "/api/tags", times: 2, status: 404 });
  await expect(tagSync.push()).rejects.toMatchObject({ status: 404 });
  expect(await tags.getById(id)).toMatchObject({ description: "Моё" });

  // Now this tag alone is missing while the service still has the others. The user's change has
  // nothing left to apply to, so the row goes and counts neither as pushed nor as rejected.
  group.tags.shift();
  expect(await tagSync.push()).toEqual({ pushed: 0, rejected: [] });
  expect(await tags.getById(id)).toBeNull();
});
