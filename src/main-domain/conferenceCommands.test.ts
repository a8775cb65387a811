/*
 * Runs the conference commands through `dispatch` against a sample service whose groups, request
 * log and switches the tests read and change. `startConferences` gives them one conference twice:
 * `first` as the server has it, and `id` as its row here. Tests change `first` or the group's list
 * to play what happens on the server, or push a switch that delays, refuses or drops a matching
 * request, and then compare the answers with both sides. A switch has to be pushed before the
 * request that it should hit, and `events` emptied before the step whose events count.
 */
import { expect, test } from "vitest";
import { addConference, addRecording } from "../../testing/service/conferences.ts";
import { startCommands } from "../../testing/startCommands.ts";
import { idsInJson } from "../domain/utils/listInJson.ts";

/** The sales group with its three conferences here as well, and the first of them on both sides. */
async function startConferences() {
  const domain = await startCommands();
  const { dispatch, service } = domain;
  await dispatch("tags.sync");
  const group = service.groups.get("sales");
  const [first] = group?.conferences ?? [];
  // Commands take the id of the row, paths of the service take the server's id, so the two are
  // joined by `server_id` here.
  const row = (await dispatch("conf.list")).find(({ server_id }) => server_id === first?.id);
  if (!group || !first || !row) throw new Error("The sample groups have changed");
  // Counts by a part of "METHOD path", so longer paths count as well: `/conferences/1` would also
  // find `/conferences/12`.
  const requests = (part: string) =>
    service.log.filter(({ method, path }) => `${method} ${path}`.includes(part)).length;
  return { ...domain, group, first, id: row.id, requests };
}

test("an opened conference is as the server of its group has it, also with a renewed link", async () => {
  const { dispatch, service, withWindowGroup, id, first, requests } = await startConferences();
  const logistics = <Answer>(run: () => Promise<Answer>) => withWindowGroup("logistika", run);
  await logistics(() => dispatch("tags.sync"));
  const [other] = await logistics(() => dispatch("conf.list"));
  // Both ids are equal in the two groups, so a mix-up of groups would not show in them. That is
  // why the checks below look at the address and the title.
  expect([other?.id, other?.server_id]).toEqual([id, first.id]);

  // Brings the old link first, so that the second refresh has to replace a known one rather than
  // fill a gap.
  await dispatch("conf.get", { id, refresh: true });
  Object.assign(first, { guest_link_hash: "renewed", watcher_ids: [2] });
  const { guestUrl, conference } = await dispatch("conf.get", { id, refresh: true });
  expect(guestUrl).toBe(`${service.origin}/g/sales/conferences/guest/renewed`);
  expect(JSON.parse(conference.watchers_info ?? "")).toMatchObject([{ id: 2 }]);
  expect(await dispatch("conf.get", { id })).toMatchObject({ guestUrl });
  // Two refreshes, two requests: the plain `conf.get` in between answered from what is here.
  expect(requests(`GET /g/sales/api/conferences/${first.id}`)).toBe(2);

  // The same `id` as before, but in the other group it has to find that group's own row and link.
  const elsewhere = await logistics(() => dispatch("conf.get", { id, refresh: true }));
  expect(elsewhere.guestUrl).toContain("/g/logistika/conferences/guest/");
  expect(elsewhere.conference.title).toBe(other?.title);
});

test("a conference opens without its server, whose news come later", async () => {
  const { dispatch, service, events, first, id } = await startConferences();
  await service.goAway();
  // The list has brought the row but not its link hash, and `confInviteBlock` gives null for a
  // missing hash.
  expect(await dispatch("conf.get", { id, refresh: true })).toMatchObject({ guestUrl: null });
  await service.comeBack();
  const { guestUrl } = await dispatch("conf.get", { id });
  expect(guestUrl).toContain(first.guest_link_hash);

  first.guest_link_hash = "renewed";
  service.switches.push({ match: `/conferences/${first.id}`, times: 1, delayMs: 1500 });
  events.length = 0;
  // The server takes 1.5 seconds for its answer, so the old link has to come at once. The event
  // then tells that the renewed one is here.
  expect(await dispatch("conf.get", { id, refresh: true })).toMatchObject({ guestUrl });
  await expect.poll(() => events, { timeout: 5000 }).toMatchObject([{ kind: "conferences-updated" }]);
  expect((await dispatch("conf.get", { id })).guestUrl).toContain("renewed");
});

test("a notification brings the conference that it is about, also a new one, and takes away one that is gone", async () => {
  const { dispatch, group, first, events, requests, service } = await startConferences();
  // Sends a notification, waits until it has led to exactly one event, in the group that it names,
  // and answers with the row that the list has afterwards, or undefined.
  const notify = async (conferenceId: number, of = "sales") => {
    events.length = 0;
    const news = { message: "Идёт сейчас", category: "conferences", conferenceId, group: of };
    await dispatch("push.handleIncoming", { body: JSON.stringify(news) });
    await expect.poll(() => events).toEqual([{ kind: "conferences-updated", payload: {}, group: of }]);
    return (await dispatch("conf.list")).find(({ server_id }) => server_id === conferenceId);
  };
  // The question mark limits the count to requests for the list. It has to stay the same below:
  // one conference, even a new one, is fetched without the whole list.
  const listed = requests("conferences?");
  // The server doesn't take it for a change.
  first.status = "live";
  expect(await notify(first.id)).toMatchObject({ status: "live" });
  const called = addConference(group, { title: "Срочно", status: "live", owner_id: 2 });
  expect(await notify(called.id)).toMatchObject({ title: "Срочно", status: "live" });
  expect(requests("conferences?")).toBe(listed);

  // The conference itself is refused now, so its new status has to arrive by another way.
  service.switches.push({ match: `GET /g/sales/api/conferences/${called.id}`, status: 403, times: 2 });
  called.status = "ended";
  expect(await notify(called.id)).toMatchObject({ status: "ended" });
  // Of the two refusals one may be left over, and it must not reach the next notification.
  service.switches.length = 0;

  group.conferences.splice(group.conferences.indexOf(called), 1);
  expect(await notify(called.id)).toBeUndefined();
  // The window is still in the sales group. What is checked is inside `notify`: the event has to
  // carry the group of the notification.
  await notify(first.id, "logistika");
});

test("whoever enters a conference right after creating it waits until it is sent", async () => {
  const { dispatch, service } = await startConferences();
  // Holds the creation back, so that `conf.join` comes while the conference has no server id yet.
  service.switches.push({ match: "POST", times: 1, delayMs: 300 });
  const { id } = await dispatch("conf.save", { fields: { title: "Итоги" } });
  expect((await dispatch("conf.join", { id })).url).toContain(service.origin);

  await service.goAway();
  // Saving succeeds without the server, as the row is kept here. Only entering needs the server,
  // and fails.
  const unsent = await dispatch("conf.save", { fields: { title: "Планы" } });
  await expect(dispatch("conf.join", unsent)).rejects.toMatchObject({ name: "NetworkError" });
});

test("a meeting begins with what was just changed", async () => {
  const { dispatch, service, first, id } = await startConferences();
  // Without waiting for this late change, `conf.join` would start the meeting with the old
  // recording mode.
  service.switches.push({ match: "PUT", times: 1, delayMs: 300 });
  await dispatch("conf.save", { id, fields: { recording_mode: "always_on" } });
  await dispatch("conf.join", { id });
  expect(first).toMatchObject({ recording_mode: "always_on", status: "live" });
});

test("what the server has deleted goes from here, unless the server finds nothing at all", async () => {
  const { dispatch, service, events, group, id } = await startConferences();
  group.conferences.shift();
  const list = { match: "GET /g/sales/api/conferences?", times: 1, status: 404 };
  service.switches.push(list);
  // The list answers 404 as well this time, which says nothing about this one conference, so the
  // row stays and the plain error comes through.
  await expect(dispatch("conf.join", { id })).rejects.toThrow("404");
  const deleted = "Видеоконференция удалена — мы убрали её из списка";
  // The switch is used up and the list answers again, without the conference. Only now is the row
  // removed, and two of three are left.
  await expect(dispatch("conf.join", { id })).rejects.toThrow(deleted);
  expect(events.at(-1)?.kind).toBe("conferences-updated");
  expect(await dispatch("conf.list")).toHaveLength(2);
});

test("a conference that the server has deleted doesn't open, also when no other is left there", async () => {
  const { dispatch, group, id } = await startConferences();
  group.conferences.length = 0;
  const opening = dispatch("conf.get", { id, refresh: true });
  await expect(opening).rejects.toThrow("Видеоконференция удалена — мы убрали её из списка");
  // The server's list is empty, yet only the conference that was asked for goes: three less one.
  expect(await dispatch("conf.list")).toHaveLength(2);
});

test("a conference that is refused opens as long as the list has it", async () => {
  const { dispatch, service, group, first, id } = await startConferences();
  const opening = () => dispatch("conf.get", { id, refresh: true });
  service.switches.push({ match: `GET /g/sales/api/conferences/${first.id}`, status: 403 });
  // A 403 alone doesn't tell that a conference is gone. The list decides: it opens while it is
  // listed, and counts as deleted once it is not.
  expect(await opening()).toMatchObject({ conference: { id } });
  group.conferences.shift();
  await expect(opening()).rejects.toThrow("Видеоконференция удалена");
});

test("a new conference takes its people and tags along", async () => {
  const { dispatch, group } = await startConferences();
  const [tag] = await dispatch("tags.list");
  const fields = { title: "Итоги", conference_type: "scheduled" as const, notify_on_start: true };
  const tagIds = [tag?.id ?? 0];
  const { id } = await dispatch("conf.save", { fields, tagIds, moderatorIds: [2], watcherIds: [3] });
  const created = { ...fields, moderator_ids: [2], watcher_ids: [3] };
  // Polled, because `conf.save` may answer before the server has the conference.
  await expect.poll(() => group.conferences.at(-1)).toMatchObject(created);
  expect(await dispatch("conf.get", { id })).toMatchObject({ tags: [{ name: tag?.name }] });
});

test("an end sends what was changed before, and keeps what the server did not take", async () => {
  const { dispatch, service, conferences, withWindowGroup, first, id } = await startConferences();
  // Writes to the repository past the commands, so the change lies here unsent until `conf.end`
  // comes upon it.
  const edit = (title: string) => withWindowGroup("sales", () => conferences.update(id, { title }));
  first.status = "live";
  await edit("Отправлено");
  await dispatch("conf.end", { id });
  expect(first).toMatchObject({ title: "Отправлено", status: "ended" });

  first.status = "live";
  await edit("Не принято");
  first.description = "Правка коллеги";
  service.switches.push({ match: "PUT", times: 1, status: 422 });
  // The refused change must not keep the meeting from ending. The own title stays and still waits
  // to be sent, while the colleague's description is taken over.
  const { conference } = await dispatch("conf.end", { id });
  const both = { title: "Не принято", description: "Правка коллеги" };
  expect(conference).toMatchObject({ ...both, status: "ended", sync_state: "pending_push" });
});

test("a conference that is over counts as such, also while the list still calls it live", async () => {
  const { dispatch, service, first, id } = await startConferences();
  first.status = "live";
  service.switches.push({ match: "/end", status: 409, body: '{"detail":"Conference is not live"}' });
  await expect(dispatch("conf.end", { id })).rejects.toThrow("not live");
  // The error reaches the caller, but the refusal itself is proof enough that the meeting is over,
  // although `first.status` is still "live".
  expect(await dispatch("conf.get", { id })).toMatchObject({ conference: { status: "ended" } });
});

test("whoever has the link of moderators starts a meeting again that is over", async () => {
  const { dispatch, first, id } = await startConferences();
  first.status = "ended";
  await expect(dispatch("conf.join", { id })).rejects.toThrow("already ended");
  // Nothing but this refresh lies between the refused try and the one that succeeds.
  await dispatch("conf.get", { id, refresh: true });
  const { url } = await dispatch("conf.join", { id });
  expect(new URL(url).searchParams.get("fullName")).toBe("Анна Иванова");
  expect(await dispatch("conf.list", { status: "live" })).toMatchObject([{ id }]);
});

test("only who may change the links gets a new one, and the old one is no good any more", async () => {
  const { dispatch, groupCredentials, service, first, id, requests } = await startConferences();
  const { guestUrl: oldUrl } = await dispatch("conf.get", { id, refresh: true });
  const { guestUrl } = await dispatch("conf.regenLink", { id, kind: "guest" });
  expect(guestUrl).toContain(first.guest_link_hash);
  expect(guestUrl).not.toBe(oldUrl);
  // The new link is made, but the answer with it doesn't arrive.
  service.switches.push({ match: "guest-link", times: 1, fault: "drop-in-header" });
  await expect(dispatch("conf.regenLink", { id, kind: "guest" })).rejects.toThrow();
  // After the failure `confRegenLink` reads the conference anew, so the second link is here
  // although its answer was lost.
  const { guestUrl: newest } = await dispatch("conf.get", { id });
  expect(newest).toContain(first.guest_link_hash);
  expect(newest).not.toBe(guestUrl);

  await groupCredentials.update("sales", { user_is_admin: 0 });
  const refusal = "Ссылки может менять только админ или модератор видеоконференции";
  await expect(dispatch("conf.regenLink", { id, kind: "moderator" })).rejects.toThrow(refusal);
  // The right is checked before the server is asked, so the refusal costs no request.
  expect(requests("moderator-link")).toBe(0);
  // Without a role a member goes to the moderators. User 1 is then among `moderator_ids`, which
  // makes `canManageLinks` true without the rights of an admin.
  await dispatch("conf.memberAdd", { id, userId: 1 });
  expect((await dispatch("conf.regenLink", { id, kind: "moderator" })).canManageLinks).toBe(true);
});

test("people are added in the order in which they were picked, also when the group is changed meanwhile", async () => {
  const { dispatch, service, group, first, id } = await startConferences();
  const people = group.users.slice(1, 4).map((user) => user.id);
  service.switches.push({ match: "/watchers", times: 1, delayMs: 300 });
  // All three are sent off without waiting. As the first is held back, the others would overtake
  // it if they did not queue by group and conference.
  const adding = people.map((userId) => dispatch("conf.memberAdd", { id, userId, role: "watcher" }));
  // The additions still have to reach the sales group, in which they were called.
  await dispatch("switchGroup", "logistika");
  await Promise.all(adding);
  expect(first.watcher_ids).toEqual(people);
});

test("who was added or taken away is so, though the answer was lost and the server refuses the second try", async () => {
  const { dispatch, service, first, id } = await startConferences();
  const person = { id, userId: 2, role: "watcher" } as const;
  // The order matters: the removal needs the person whom the first round has added.
  for (const [command, ids] of [
    ["conf.memberAdd", [2]],
    ["conf.memberRemove", []],
  ] as const) {
    // Twice, for the change and for the reading that follows it. With both answers lost the row
    // still has the old list, so `changeMembers` can't see that the change was made, and throws.
    service.switches.push({ match: `/conferences/${first.id}`, times: 2, fault: "drop-in-header" });
    await expect(dispatch(command, person)).rejects.toThrow();
    // The server refuses the repeated change, but now the reading succeeds: its list already is as
    // wanted, and the refusal is dropped.
    const { conference } = await dispatch(command, person);
    expect(idsInJson(conference.watcher_ids)).toEqual(ids);
    expect(first.watcher_ids).toEqual(ids);
  }
  // Here the list doesn't show the wanted state after the refusal either, so the error of the
  // server comes through.
  await expect(dispatch("conf.memberAdd", { ...person, userId: 900 })).rejects.toMatchObject({ status: 404 });
});

test("a transcription that somebody else has started is one that runs", async () => {
  const { dispatch, group, first, id } = await startConferences();
  for (const bbb_record_id of ["1", "2"]) addRecording(group, first, { bbb_record_id });
  const { recordings } = await dispatch("conf.refreshRecordings", { id });
  const [recordingId = 0] = recordings.map((recording) => recording.id);
  const running = {
    id: recordingId,
    transcript_status: "processing",
    transcript_document_id: 1000 + recordingId,
  };
  // The second round asks for a transcription that already runs, and has to get the same answer
  // instead of an error.
  for (const _ of ["first", "second"]) {
    const answer = await dispatch("conf.transcribeRecording", { id, recordingId });
    expect(answer.recordings).toContainEqual(expect.objectContaining(running));
  }
  const { skipped, recordings: all } = await dispatch("conf.transcribeAll", { id });
  // One of the two recordings is already being transcribed and is skipped, the other is started,
  // so both are "processing" afterwards.
  expect(skipped).toBe(1);
  expect(all.map(({ transcript_status }) => transcript_status)).toEqual(["processing", "processing"]);
});

test("a recording that somebody else has hidden already stays hidden", async () => {
  const { dispatch, group, first, id } = await startConferences();
  addRecording(group, first, { bbb_record_id: "1" });
  const recordingId = first.recordings[0]?.id ?? 0;
  for (const _ of ["here", "once more, from an old page"]) {
    // `isPublished` is the state that the page shows, not the wanted one: `true` leads to
    // "unpublished". The second round repeats the outdated value, and a mere toggle would publish
    // the recording again.
    const { recordings } = await dispatch("conf.recordingPublish", { id, recordingId, isPublished: true });
    expect(recordings).toMatchObject([{ state: "unpublished" }]);
    expect(first.recordings[0]?.state).toBe("unpublished");
  }
});
