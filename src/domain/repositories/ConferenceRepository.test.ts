/*
 * Tests the repository of conferences on a test database, so that its SQL, the merging of server
 * data and the reading of links run together. Each test opens its own database and fills it as the
 * server would, with upsertFromServer, or as the user would, with create and update. Most expected
 * values are rows read back after a second write, since what a write leaves alone matters as much
 * as what it changes.
 */
import { expect, test } from "vitest";
import { openTestGroupDb } from "../../../testing/openTestGroupDb.ts";
import { createConferenceRepository } from "./ConferenceRepository.ts";

async function startRepository() {
  const db = await openTestGroupDb();
  const conferences = createConferenceRepository(async () => db);
  // Counts the conferences of one test. The number is also the day in March, so a test can add
  // nine at most before the dates break.
  let serverId = 0;
  /** A conference that has come from the server. */
  const add = async (fields: Partial<Parameters<typeof conferences.upsertFromServer>[0]>) => {
    // The third one gets id 3, "uuid 3" and 3 March. Given fields come last and replace these.
    const id = ++serverId;
    const created = `2026-03-0${id}T08:00:00Z`;
    return conferences.upsertFromServer({
      id,
      uuid: `uuid ${id}`,
      title: `№ ${id}`,
      created,
      updated_at: created,
      ...fields,
    });
  };
  return { db, conferences, add };
}

// Without a status a conference is "upcoming", and without a time it comes after the others of its
// status.
test("the list begins with what goes on and ends with what was over first", async () => {
  const { conferences, add } = await startRepository();
  await add({ title: "архив", status: "ended", scheduled_at: "2026-03-01T09:00:00Z" });
  await add({ title: "Ёлка", status: "ended", scheduled_at: "2026-03-05T09:00:00Z" });
  await add({ title: "жюри" });
  // Half an hour before the next one.
  await add({ title: "Его день", scheduled_at: "2026-04-01T12:30:00+03:00" });
  // As text "T10:00" comes before "T12:30", so the two are in the right order only if the offset
  // counts: 12:30+03:00 is 09:30 UTC.
  await add({ title: "Итоги", scheduled_at: "2026-04-01T10:00:00Z" });
  await add({ title: "Бюджет", status: "live" });
  // Its deletion is still to be sent, so the row exists but must be in none of the lists below.
  await conferences.softDelete(await add({ title: "Отмена" }));

  const titles = async (filter?: Parameters<typeof conferences.getFiltered>[0]) =>
    (await conferences.getFiltered(filter)).map(({ title }) => title).join(", ");
  expect(await titles()).toBe("Бюджет, Его день, Итоги, жюри, Ёлка, архив");
  // By character codes "Ё" would come before "Б", and small letters after all capitals.
  expect(await titles({ sortBy: "title" })).toBe("архив, Бюджет, Его день, Ёлка, жюри, Итоги");
  // The last two have no time and compare as equal, so they keep the order of the default list,
  // the live one first.
  expect(await titles({ sortBy: "scheduled" })).toBe("архив, Ёлка, Его день, Итоги, Бюджет, жюри");
  // The reverse of the order in which they were added.
  expect(await titles({ sortBy: "created" })).toBe("Бюджет, Итоги, Его день, жюри, Ёлка, архив");
  expect(await titles({ search: "ИТ", status: "upcoming" })).toBe("Итоги");
});

test("an invite link finds its conference, and without one nothing that looks like it", async () => {
  const { conferences, add } = await startRepository();
  const id = await add({ guest_link_hash: "abc-123", moderator_link_hash: "Xyz_789" });
  // A search in titles would find this one by its link, which makes the empty result below
  // telling.
  await add({ title: "https://korvan.example/guest/unknown1" });
  const find = async (query: string) => (await conferences.search(query)).map((row) => row.id);

  // Neither the word before the link nor the hyphen and query after the hash belong to it.
  expect(await find("Ссылка: https://korvan.example/g/sales/conferences/guest/abc-123-?x")).toEqual([id]);
  expect(await find("KORVAN://conference?k=moderator&h=Xyz_789")).toEqual([id]);
  // Once a hash is read from the query, titles are no longer searched, even if no conference has
  // it.
  expect(await find("https://korvan.example/guest/unknown1")).toEqual([]);
  expect(await find("korvan.example")).toHaveLength(1);
});

test("a change of what a newer list leaves out still waits to be sent", async () => {
  const { conferences, add } = await startRepository();
  const id = await add({ welcome_message: "Добрый день" });
  await conferences.update(id, { welcome_message: "Начнём в десять" });
  const row = await conferences.getById(id);
  if (!row) throw new Error("The conference has gone");
  // The far date makes the server's row the newer one, so the message can't stay just for being
  // later.
  const listed = { id: 1, uuid: "uuid 1", title: "Итоги", updated_at: "2100-01-01T00:00:00Z" };
  // The title differs too, "№ 1" here and "Итоги" there, but it wasn't changed here and so doesn't
  // stay.
  expect([...(await conferences.planMerge(listed, row)).staying.keys()]).toEqual(["welcome_message"]);
});

test("what the server leaves out stays, and null clears all but the choice of the notice", async () => {
  const { conferences, add } = await startRepository();
  // The same id and uuid in each call, so that the later ones meet the row of the first.
  const known = { id: 1, uuid: "uuid 1", title: "Итоги" };
  const id = await add({
    ...known,
    guest_password: "2027",
    welcome_message: "Добрый день",
    recording_mode: "off",
    notify_on_start: true,
    guest_link_hash: "abc-123",
    moderators: [{ id: 2, name: "Анна" }, { id: null }],
  });
  // The moderator without an id is in neither list, and a missing email becomes an empty text.
  const members = { moderator_ids: "[2]", moderators_info: '[{"id":2,"name":"Анна","email":""}]' };
  expect(await conferences.getById(id)).toMatchObject(members);

  const nulls = { welcome_message: null, recording_mode: null, notify_on_start: null, guest_link_hash: null };
  // The type allows no null for recording_mode, hence the cast.
  await conferences.upsertFromServer({ ...known, ...nulls } as typeof known);
  // The password was left out and stays. Null empties the message and turns the recording mode
  // into its default, but leaves the notice and the link hash alone. Without moderators in the
  // data their ids are cleared, while their names stay.
  expect(await conferences.getById(id)).toMatchObject({
    guest_password: "2027",
    welcome_message: null,
    recording_mode: "possible",
    notify_on_start: 1,
    guest_link_hash: "abc-123",
    moderators_info: members.moderators_info,
    moderator_ids: null,
  });
  // Unlike null, false is an answer and is stored as 0.
  await conferences.upsertFromServer({ ...known, notify_on_start: false, watcher_ids: [3] });
  expect(await conferences.getById(id)).toMatchObject({ notify_on_start: 0, watcher_ids: "[3]" });
});

test("a change keeps what it does not name, and the type in any case", async () => {
  const { conferences } = await startRepository();
  const { id } = await conferences.create({ title: "Итоги", guest_password: "2027", notify_on_start: true });
  // The type is not among the writable fields, so "scheduled" has no effect. The notice isn't
  // named, which must not be taken for false.
  await conferences.update(id, { title: "Итоги года", conference_type: "scheduled" });
  expect(await conferences.getById(id)).toMatchObject({
    title: "Итоги года",
    guest_password: "2027",
    conference_type: "persistent",
    notify_on_start: 1,
    status: "upcoming",
  });
  // The user's change is still to be sent.
  await conferences.markEndedById(id);
  expect(await conferences.getById(id)).toMatchObject({ status: "ended", sync_state: "pending_push" });
});

// The second list drops recording 2, adds 3 and has null for the transcript of 1, which must not
// erase what is known of it.
test("recordings become those of the server, and a known transcript stays until the server tells of it", async () => {
  const { db, conferences, add } = await startRepository();
  const [from, to] = [await add({}), await add({})];
  const transcript = { document_id: 57, status: "processing", progress: { completed: 1, total: 4 } };
  await conferences.replaceRecordings(from, [{ id: 1, transcript }, { id: 2 }]);
  const newest = { id: 3, started_at: "2026-03-02T09:00:00Z" };
  const listed = [{ id: 1, state: "published", transcript: null }, newest];
  await conferences.replaceRecordings(from, listed);
  expect(await conferences.getRecordings(from)).toMatchObject([
    newest,
    { id: 1, state: "published", transcript_document_id: 57, transcript_progress_total: 4 },
  ]);
  // SQLite counts here all rows written since the connection was opened, so an equal count shows
  // that the same list again writes nothing.
  const changes = () => db.getFirstAsync("SELECT total_changes()");
  const before = await changes();
  await conferences.replaceRecordings(from, listed);
  expect(await changes()).toEqual(before);

  // The id is found as text as well as a number.
  expect(await conferences.findByTranscriptDocumentId("57")).toMatchObject({ conference_local_id: from });
  await conferences.softDelete(from);
  // The conference still has its row, but with its deletion pending the transcript no longer leads
  // to it.
  expect(await conferences.findByTranscriptDocumentId(57)).toBeNull();
  // Here the transcript is given, so its null status counts, unlike a transcript that is null as a
  // whole.
  await conferences.replaceRecordings(to, [{ id: 1, transcript: { document_id: 57, status: null } }]);
  expect(await conferences.getRecordings(to)).toMatchObject([{ id: 1, transcript_status: null }]);
  // Recordings are dependents of a conference and go with it.
  await conferences.hardDelete(from);
  expect(await conferences.getRecordings(from)).toEqual([]);
});
