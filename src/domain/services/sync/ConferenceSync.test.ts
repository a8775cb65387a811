/*
 * Plays conference sync between a sample service and the local rows, from pulls that meet local
 * changes to creates whose answer is lost. A conference has parts with different owners: the title
 * may wait here for a push while members, recordings and state follow the server. A create takes
 * two requests, a POST and then a PUT with the logout page, whose address needs the link hash from
 * the first answer. Several tests therefore look at the bodies sent as well as at the rows.
 */
import { expect, test } from "vitest";
import { addRecording } from "../../../../testing/service/conferences.ts";
import { tagsOf } from "../../../../testing/service/tags.ts";
import { startSync } from "../../../../testing/startSync.ts";

const HOUR_MS = 60 * 60 * 1000;

/** The sales group, synced, with three of its conferences as the server and this computer have them. */
async function startPulled() {
  const sync = await startSync();
  await sync.tagSync.pull();
  await sync.conferenceSync.pull();
  const [first, second, third] = sync.group.conferences;
  if (!first || !second || !third) throw new Error("The sample groups have changed");
  // Gives 0 for a conference that isn't here, so that a check on its row fails instead of the
  // lookup.
  const idOf = async ({ id }: { id: number }) => (await sync.conferences.getByServerId(id))?.id ?? 0;
  /** What was sent with each request of this method. */
  const bodies = (method: string) =>
    sync.service.log.filter((call) => call.method === method).map(({ body }) => JSON.parse(body));
  return { ...sync, first, second, third, idOf, bodies };
}

test("a newer conference stays as it is here, with the members, recordings and state of the server", async () => {
  const { conferences, conferenceSync, db, group, first, second, third, idOf } = await startPulled();
  const [id, endedId] = [await idOf(first), await idOf(third)];
  expect(await conferences.getRecordings(await idOf(second))).toHaveLength(1);
  await conferences.update(id, { title: "Моё" });
  await conferences.markEndedById(endedId);
  // The title loses to the one that waits here for its push, but status and members are taken over
  // from the same answer.
  Object.assign(first, { title: "Чужое", status: "live", moderator_ids: [2] });
  // The meeting was marked as ended here while the server still calls it live. That late news must
  // not open it again.
  third.status = "live";
  addRecording(group, first, { bbb_record_id: "1" });
  // Earlier versions stored some rows without their uuid.
  await db.runAsync("UPDATE conferences SET uuid = NULL WHERE server_id = ?", second.id);
  second.title = "Новое";

  await conferenceSync.pull();
  const own = { title: "Моё", sync_state: "pending_push" };
  expect(await conferences.getById(id)).toMatchObject({ ...own, status: "live", moderator_ids: "[2]" });
  expect(await conferences.getRecordings(id)).toHaveLength(1);
  expect(await conferences.getById(endedId)).toMatchObject({ status: "ended" });
  expect(await conferences.getByUuid(second.uuid)).toMatchObject({ title: "Новое" });
  expect(await conferences.getAll()).toHaveLength(3);

  // total_changes() counts the rows written since the connection was opened. A second pull with
  // nothing new may add just 1, so rewriting unchanged conferences would show here.
  const changes = () => db.getFirstAsync<{ count: number }>("SELECT total_changes() AS count");
  const before = await changes();
  await conferenceSync.pull();
  // The row in the log.
  expect(await changes()).toEqual({ count: (before?.count ?? 0) + 1 });
});

test("a meeting that is over on both sides is live here when it is on again", async () => {
  const { conferences, conferenceSync, first, idOf } = await startPulled();
  for (const status of ["ended", "live"] as const) {
    // Nobody has changed the conference itself.
    first.status = status;
    await conferenceSync.pull();
    expect(await conferences.getById(await idOf(first))).toMatchObject({ status });
    // Now both sides have called it ended, so "live" in the next round is a new meeting. In the
    // test above the server had never said "ended", and there the local mark wins.
    if (status === "ended") await conferences.markEndedById(await idOf(first));
  }
});

test("an update carries all of the conference, and the page that lets people in again", async () => {
  const { conferences, conferenceSync, service, third, idOf, bodies } = await startPulled();
  const id = await idOf(third);
  await conferences.update(id, { title: "Моё" });
  // The update has to send this setting too, though the user changed only the title: the null on
  // the server becomes true again.
  Object.assign(third, { notify_on_start: null });
  await conferenceSync.push();
  // No link hash is known here before the first answer, so the first PUT must leave the logout
  // page out and not send a broken address.
  expect(bodies("PUT")).toEqual([expect.not.objectContaining({ logout_url: expect.anything() })]);
  const others = { guest_password: "2027", duration_minutes: 90, notify_on_start: true };
  expect(third).toMatchObject({ title: "Моё", ...others });

  // The answer to the first one has told the links.
  for (const kind of ["guest", "moderator"] as const) {
    await conferences.update(id, { title: kind });
    await conferenceSync.push();
    const logout_url = `${service.origin}/${kind}/${third[`${kind}_link_hash`]}`;
    expect(bodies("PUT").at(-1)).toMatchObject({ title: kind, logout_url });
    // The guest page is preferred while its hash is known. With the hash removed, the second round
    // has to fall back to the moderator page.
    await conferences.setLinkHash(id, { guestLinkHash: null });
  }
});

test.each([{ logout: "is set" }, { logout: "is refused", status: 500 }])(
  "a new conference reaches the server with members and tags, and its logout page $logout",
  async ({ status }) => {
    const { conferences, conferenceSync, tags, service, group, bodies } = await startPulled();
    const { id } = await conferences.create({ title: "Итоги", guest_password: "2027", bbb_server_id: 1 });
    await conferences.setMembers(id, { moderatorIds: "[2,3]", watcherIds: "none" });
    const [known, other] = await tags.getAll();
    const unsent = await tags.create({ name: "Акции" });
    for (const tag of [known, other, unsent]) await conferences.addTag(id, tag?.id ?? 0);
    // Without times each PUT fails. The conference exists since the POST, so the push still counts
    // 1 with no rejection and the row is synced; a create sent again would double it.
    if (status) service.switches.push({ match: "PUT", status });

    expect(await conferenceSync.push()).toEqual({ pushed: 1, rejected: [] });
    const created = group.conferences.at(-1);
    expect(created).toMatchObject({ title: "Итоги", guest_password: "2027", moderator_ids: [2, 3] });
    const logout_url = `${service.origin}/guest/${created?.guest_link_hash}`;
    expect(bodies("PUT")).toMatchObject([{ title: "Итоги", guest_password: "2027", logout_url }]);
    expect(await conferences.getById(id)).toMatchObject({
      server_id: created?.id,
      guest_link_hash: created?.guest_link_hash,
      updated_at: created?.updated_at,
      sync_state: "synced",
    });
    // Two of the three tags have a server id and are linked. The third waits as a pending link
    // until it has one too.
    expect(tagsOf(group, "conferences", created?.id ?? 0)).toHaveLength(2);
    expect(await conferences.getPendingTagPushes()).toMatchObject([{ tagId: unsent.id }]);
  },
);

test("a change made while a new conference gets its logout page stays, and goes out next time", async () => {
  const { conferences, conferenceSync, group, actDuring } = await startPulled();
  // By the clock of the service all that it answers is newer than what happens here.
  group.clockAheadMs = HOUR_MS;
  const { id } = await conferences.create({ title: "Итоги" });
  // The new title is written while the PUT with the old one is under way. Its answer is dated an
  // hour ahead, so by dates alone the server would look newer, and the pull that follows would put
  // "Итоги" back.
  await actDuring("PUT", conferenceSync.push, () => conferences.update(id, { title: "Итоги года" }));
  await conferenceSync.pull();
  await conferenceSync.push();
  expect(group.conferences.at(-1)?.title).toBe("Итоги года");
});

test("a new conference whose create was never answered is there once", async () => {
  const { conferences, conferenceSync, service, group } = await startPulled();
  const count = group.conferences.length;
  await conferences.create({ title: "Итоги", description: "", scheduled_at: "2027-01-20T12:00:00+03:00" });
  service.switches.push({ match: "POST", times: 1, fault: "drop-in-header" });
  await expect(conferenceSync.push()).rejects.toMatchObject({ name: "NetworkError" });
  // The server keeps the same conference in another form: "" is null, 12:00+03:00 is 09:00Z, and a
  // server number has been filled in. None of these may hide that it is the one already sent.
  Object.assign(group.conferences.at(-1) ?? {}, {
    description: null,
    scheduled_at: "2027-01-20T09:00:00Z",
    bbb_server_id: 1,
  });

  await conferenceSync.push();
  // One more than before, not two: the second push has adopted the conference of the unanswered
  // create.
  expect(group.conferences).toHaveLength(count + 1);
  expect(await conferences.getAll()).toHaveLength(count + 1);
});
