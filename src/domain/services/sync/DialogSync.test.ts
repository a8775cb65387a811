/*
 * Runs dialog pulls and pushes against a simulated server and compares what the server and this
 * computer have afterwards. Tests begin with `startPulled`, which pulls once, so both sides agree
 * before anything is changed. A test then edits the server's objects or the rows here, syncs again
 * and looks at titles, texts, the sync log or the requests made. `service.switches` replaces
 * answers to matching requests, and `service.log` shows what was asked. Within a quarter of an
 * hour a pull fetches only dialogs that seem changed, so server edits need a newer date to be
 * noticed.
 */
import { setTimeout as pause } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { addDialog, addMessage } from "../../../../testing/service/dialogs.ts";
import { startSync } from "../../../../testing/startSync.ts";

/** The sales group with its dialogs here; the first of them as the server and as this computer have it. */
async function startPulled() {
  const sync = await startSync();
  const { service, group, dialogs, messages, dialogSync, syncLog } = sync;
  for (let count = 0; count < 4; count++) addDialog(group, { user_id: 1, title: `Чат ${count}` });
  await dialogSync.pull();
  const [onServer] = group.dialogs;
  // Looked up by uuid, which both sides share; the row's own id differs in meaning from the
  // server's.
  const here = await dialogs.getByUuid(onServer?.uuid ?? "");
  if (!onServer || !here?.uuid) throw new Error("The sample groups have changed");
  return {
    ...sync,
    onServer,
    here: { ...here, uuid: here.uuid },
    textsHere: async () => (await messages.getByDialog(here.id)).map(({ content }) => content),
    titlesHere: async () => (await dialogs.getAll()).map(({ title }) => title),
    lastLogged: async () => (await syncLog.getRecent(1))[0],
    /** How many dialogs were fetched during the run. */
    async detailsAskedBy(run: () => Promise<unknown>) {
      // Remembering the length of the log keeps requests of earlier pulls out of the count.
      const asked = service.log.length;
      await run();
      // The path must end in a dialog's number, so requests for the list are not counted, nor are
      // deletions, which use another method.
      return service.log
        .slice(asked)
        .filter(({ method, path }) => method === "GET" && /dialogs\/\d+$/.test(path)).length;
    },
  };
}

/**
 * Later than any date a change here gets during the run, so the listed dialog counts as newer than
 * its row and is fetched.
 */
const NEWER = { updated_at: "2030-01-01T00:00:00Z" };

test("dialogs come with their messages; those that seem unchanged are not fetched again for a while", async () => {
  const { dialogSync, group, onServer, detailsAskedBy, textsHere, titlesHere } = await startPulled();
  expect(await textsHere()).toEqual(onServer.messages.map(({ content }) => content));

  // On another device. The list tells nothing of a new message.
  addMessage(group, onServer, { role: "user", content: "А по качеству?" });
  // Only this dialog gets a newer date. The first one has a new message but looks unchanged in the
  // list, hence one fetch and no new text.
  Object.assign(group.dialogs[1] ?? {}, { title: "Воронка", ...NEWER });
  expect(await detailsAskedBy(dialogSync.pull)).toBe(1);
  expect(await titlesHere()).toContain("Воронка");
  expect(await textsHere()).not.toContain("А по качеству?");

  // 16 minutes are 960,000 ms, past the 900,000 ms after which a pull fetches the details of each
  // listed dialog again. That interval is measured with `performance.now`, so moving `Date` would
  // change nothing.
  const later = performance.now() + 16 * 60_000;
  vi.spyOn(performance, "now").mockReturnValue(later);
  expect(await detailsAskedBy(dialogSync.pull)).toBe(group.dialogs.length);
  expect(await textsHere()).toContain("А по качеству?");
});

test("one dialog that cannot be read is all that the next pulls fetch, until it can be read", async () => {
  const { dialogSync, group, service, onServer, detailsAskedBy, textsHere } = await startPulled();
  vi.spyOn(performance, "now").mockReturnValue(performance.now() + 16 * 60_000);
  addMessage(group, onServer, { role: "user", content: "А по качеству?" });
  // Two failures, traced over four rounds: the first is a full pull and fails for this dialog,
  // which is then remembered as unread. The second fetches just that one and fails again, the
  // third succeeds and clears the mark, the fourth has nothing to fetch.
  service.switches.push({ match: `GET /g/sales/api/v1/dialogs/${onServer.id}`, times: 2, status: 500 });
  const asked = [];
  for (let round = 0; round < 4; round++) asked.push(await detailsAskedBy(dialogSync.pull));
  expect(asked).toEqual([group.dialogs.length, 1, 1, 0]);
  expect(await textsHere()).toContain("А по качеству?");
});

test("messages that cannot be kept are all that is missing here", async () => {
  const { dialogSync, group, onServer, textsHere, titlesHere, lastLogged } = await startPulled();
  const texts = await textsHere();
  for (const news of [{ role: "tool" }, { role: "tool", content: [{ image: 1 }] }]) {
    Object.assign(addMessage(group, onServer, { role: "user", content: "Поиск" }), news);
  }
  addMessage(group, onServer, { role: "user", content: "А по качеству?" });
  // The title and access level change too, to show that refused messages don't keep the dialog's
  // own fields from being stored.
  Object.assign(onServer, { title: "Приёмка", access_level: "partners", ...NEWER });
  await dialogSync.pull();
  expect(await textsHere()).toEqual([...texts, "А по качеству?"]);
  expect(await titlesHere()).toContain("Приёмка");
  // A dialog reports one `partial` outcome however many of its messages were refused, so the
  // number counts dialogs, and the run still ends as ok.
  expect(await lastLogged()).toMatchObject({ status: "ok", error: "not kept: 1" });
});

test.each([{ content: null }, { content: [{ text: "Сколько?" }] }])(
  "a question keeps its text when the server sends $content",
  async ({ content }) => {
    const { dialogSync, group, onServer, textsHere } = await startPulled();
    const texts = await textsHere();
    const question = onServer.messages.find(({ role }) => role === "user");
    Object.assign(question ?? {}, { content });
    // The added message proves that the merge took place. Without it, unchanged texts could also
    // mean that nothing was merged.
    addMessage(group, onServer, { role: "user", content: "А по качеству?" });
    Object.assign(onServer, NEWER);
    await dialogSync.pull();
    expect(await textsHere()).toEqual([...texts, "А по качеству?"]);
  },
);

test("a title from here outlasts a server that has found none, and is not asked about again", async () => {
  const { dialogSync, dialogs, onServer, here, detailsAskedBy } = await startPulled();
  Object.assign(onServer, { title: "Новый диалог" });
  await dialogs.update(here.id, { title: "Сколько времени на приёмку?" });
  // The change here makes the first pull fetch the dialog. Storing it keeps the title from here
  // and leaves the row synced, so the second pull asks nothing.
  expect(await detailsAskedBy(dialogSync.pull)).toBe(1);
  expect(await detailsAskedBy(dialogSync.pull)).toBe(0);
  Object.assign(onServer, { access_level: "public", ...NEWER });
  await dialogSync.pull();
  const kept = { title: "Сколько времени на приёмку?", access_level: "public", sync_state: "synced" };
  expect(await dialogs.getById(here.id)).toMatchObject(kept);
});

test("who may read a dialog is told as the server has it, also after a title came here later", async () => {
  const { dialogSync, dialogs, onServer, here, actDuring } = await startPulled();
  const access = async () => (await dialogs.getById(here.id))?.access_level;
  // On another device, before its new title was read here.
  Object.assign(onServer, { access_level: "public", title: "Приёмка", updated_at: new Date().toISOString() });
  // The pauses keep three moments apart on a millisecond clock: the server's change, the change
  // here, and the request for the list.
  await pause(5);
  await dialogs.update(here.id, { title: "Приёмка" });
  await pause(5);
  await dialogSync.pull();
  // The title was changed here before the list was asked for, so the row gets no protection and
  // the server's access level is taken, although the row was changed later.
  expect(await access()).toBe("public");

  // An answer that was under way when somebody changed it here.
  await actDuring("GET /g/sales/api/v1/dialogs?", dialogSync.pull, () =>
    dialogs.update(here.id, { access_level: "invitation_only" }),
  );
  // This change is later than the moment the pull began, so the answer cannot know of it and the
  // row keeps its own value.
  expect(await access()).toBe("invitation_only");
});

test("a question that is asked while its dialog is fetched stays, and the dialog is fetched again", async () => {
  const { dialogSync, messages, group, service, onServer, here, ...sync } = await startPulled();
  const detail = `GET /g/sales/api/v1/dialogs/${onServer.id}`;
  Object.assign(onServer, NEWER);
  // The body is written down before the question exists, and the delay leaves time to ask it. The
  // answer is thus outdated on arrival; the second fetch gets the server's present state.
  service.switches.push({
    match: detail,
    times: 1,
    delayMs: 300,
    status: 200,
    body: JSON.stringify(onServer),
  });
  const fetchAndAsk = () =>
    sync.actDuring(detail, dialogSync.pull, async () => {
      // The question gets the same uuid and server id on both sides, so the repeated fetch must
      // recognise it and not add it twice.
      const { id, uuid } = addMessage(group, onServer, { role: "user", content: "А по качеству?" });
      const question = {
        dialogId: here.id,
        dialogUuid: here.uuid,
        role: "user",
        content: "А по качеству?",
      } as const;
      await messages.add({ ...question, uuid, serverId: id });
    });
  // The merge is refused because the messages' version has changed since the first request, and
  // the pull then fetches this dialog once more.
  expect(await sync.detailsAskedBy(fetchAndAsk)).toBe(2);
  expect(await sync.textsHere()).toEqual(onServer.messages.map(({ content }) => content));
});

test("a dialog that is deleted here while the list is on its way does not come back", async () => {
  const { dialogSync, dialogs, group, here, actDuring } = await startPulled();
  for (const dialog of group.dialogs) Object.assign(dialog, NEWER);
  // The last one of the list, which is fetched when the others are here.
  const last = Object.assign(group.dialogs[1] ?? { id: 0 }, { updated_at: "2029-01-01T00:00:00Z" });
  // Details are fetched five at a time, so the list with the deleted dialog has long been read.
  // `deleteOnServer` remembers the uuid, and storing skips it.
  await actDuring(`GET /g/sales/api/v1/dialogs/${last.id}`, dialogSync.pull, async () => {
    await dialogs.softDelete(here.id);
    await dialogSync.deleteOnServer(here);
  });
  expect(await dialogs.getByUuid(here.uuid)).toBeNull();
});

test("a dialog that was deleted elsewhere goes, one that the list only left out stays", async () => {
  const { dialogSync, dialogs, group, service, here, titlesHere } = await startPulled();
  // Even a title that was changed here doesn't save a dialog that the server no longer has.
  await dialogs.update(here.id, { title: "Моё название" });
  group.dialogs.shift();
  const [unlisted, ...listed] = group.dialogs;
  // The total fits the shortened list, so only asking for the missing dialogs one by one can tell
  // the deleted from the unlisted.
  const body = JSON.stringify({ items: listed, total: listed.length });
  service.switches.push({ match: "dialogs?page", times: 1, status: 200, body });
  await dialogSync.pull();
  expect((await titlesHere()).toSorted()).toEqual(
    [unlisted, ...listed].map((dialog) => dialog?.title).toSorted(),
  );
});

test("an ended session, which gets an empty list, deletes nothing and is renewed", async () => {
  const { dialogSync, group, service, titlesHere, lastLogged } = await startPulled();
  const all = await titlesHere();
  group.sessions.clear();
  Object.assign(group.dialogs[0] ?? {}, { title: "Приёмка", ...NEWER });
  // The first attempt pulls nothing. The profile request leads to a new sign-in, and the repeated
  // pull brings the full number.
  expect(await dialogSync.pull()).toMatchObject({ pulled: all.length, suspiciousEmpty: false });
  expect(await titlesHere()).toContain("Приёмка");

  // With a living session the list is as doubtful, but nothing can be done.
  service.switches.push({ match: "dialogs?page", status: 200, body: '{"items":[],"total":0}' });
  for (let round = 0; round < 2; round++) {
    expect(await dialogSync.pull()).toMatchObject({ pulled: 0, suspiciousEmpty: true });
  }
  expect(await titlesHere()).toHaveLength(all.length);
  expect(await lastLogged()).toMatchObject({
    status: "ok",
    error: `reap deferred: ${all.length} из ${all.length} (прошлый чистый pull: ${all.length})`,
  });
  // A probe that renews the session doesn't note its time, so the first doubtful round probes
  // again. That one finds the session alive and notes it, which spares the second round a request.
  expect(service.log.filter(({ path }) => path.endsWith("/auth/profile"))).toHaveLength(3);
});

test("whoever may read nothing any more loses what he is refused, and not what a server has lost", async () => {
  const { dialogSync, group, here, titlesHere } = await startPulled();
  // Pulled once with another owner, so the rows here know that the dialogs are somebody else's
  // before access is withdrawn.
  for (const dialog of group.dialogs) Object.assign(dialog, { user_id: 2, ...NEWER });
  await dialogSync.pull();
  for (const dialog of group.dialogs) dialog.access_level = "invitation_only";
  group.dialogs.shift();
  expect(await dialogSync.pull()).toMatchObject({ pulled: 0 });
  // With an empty list and a living session only a 403 removes a dialog. The one taken off the
  // server answers otherwise and stays.
  expect(await titlesHere()).toEqual([here.title]);
});

test("a refused deletion brings the dialog back and holds up nothing", async () => {
  const { dialogSync, dialogs, group, here, titlesHere, lastLogged } = await startPulled();
  const [others, gone, mine] = await Promise.all(group.dialogs.map(({ uuid }) => dialogs.getByUuid(uuid)));
  Object.assign(group.dialogs[0] ?? {}, { user_id: 2 });
  // Three deletions with different ends: the first is refused because of its owner, the second
  // finds its dialog already gone, the third succeeds.
  group.dialogs.splice(1, 1);
  for (const dialog of [others, gone, mine]) await dialogs.softDelete(dialog?.id ?? 0);
  await dialogs.create({ title: "Без связи" });

  // Two deletions and one new dialog make 3. A dialog that was already gone counts as deleted, the
  // refused one doesn't.
  expect(await dialogSync.push()).toEqual({ pushed: 3 });
  expect(await lastLogged()).toMatchObject({
    entity: "dialog",
    direction: "push",
    status: "partial",
    count: 3,
    error: expect.stringContaining(`Rejected: [{"names":["${here.title}"]`),
  });
  expect(group.dialogs.map(({ title }) => title)).toEqual([
    here.title,
    "Чат 1",
    "Чат 2",
    "Чат 3",
    "Без связи",
  ]);
  expect((await titlesHere()).toSorted()).toEqual(group.dialogs.map(({ title }) => title).toSorted());
});

test("a deletion at which the server fails holds up nothing, and is tried again with the next sync", async () => {
  const { dialogSync, dialogs, group, service, onServer, here, titlesHere } = await startPulled();
  await dialogs.softDelete(here.id);
  await dialogs.create({ title: "Без связи" });
  // A failing server is no refusal, so the dialog is not brought back but stays marked for
  // deletion, and the second push sends it again.
  service.switches.push({ match: "DELETE", times: 1, status: 500 });
  for (const isThere of [true, false]) {
    await dialogSync.push();
    expect(group.dialogs.includes(onServer)).toBe(isThere);
    expect(group.dialogs.at(-1)).toMatchObject({ title: "Без связи" });
    expect(await titlesHere()).not.toContain(here.title);
  }
});
