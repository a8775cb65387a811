/*
 * Plays article sync between a sample service and the local rows, and checks both sides after the
 * rounds. The tests begin with startPulled, so both sides agree at first. Then a test writes to
 * the objects of the group, which counts as a change on the server, or to the repositories, which
 * counts as one by the user. Faults wait in service.switches until a request matches, and pull and
 * push are called by hand, so their order is part of each case.
 */
import { afterEach, expect, test, vi } from "vitest";
import { timeOfChange } from "../../../../testing/service/Group.ts";
import { linkTags, tagsOf } from "../../../../testing/service/tags.ts";
import { startSync } from "../../../../testing/startSync.ts";

// One test moves the date forward hour by hour. Without this reset the tests after it would run in
// that future.
afterEach(() => void vi.useRealTimers());

/** The sales group with its articles here; the first of them as the server and as this computer have it. */
async function startPulled() {
  const sync = await startSync();
  const [onServer] = sync.group.articles;
  if (!onServer) throw new Error("The sample groups have changed");
  // Tags come first: articles arrive without theirs, and the tests take tags with a server id from
  // the local rows.
  await sync.tagSync.pull();
  await sync.articleSync.pull();
  const here = await sync.articles.getByUuid(onServer.uuid);
  if (!here) throw new Error("The article was not pulled");
  return { ...sync, onServer, here };
}

test("an article comes with its text, and as a draft behind a link where the server says nothing", async () => {
  const { articles, articleSync, onServer, here } = await startPulled();
  expect(here).toMatchObject({ title: onServer.title, description: onServer.content });

  const untold = { content: undefined, status: undefined, access_level: undefined };
  // The far date makes the server's row the newer one. Undefined properties drop out of JSON, so
  // the answer has no such fields at all, which is different from fields that are null.
  Object.assign(onServer, untold, { updated_at: "2030-01-01T00:00:00Z" });
  await articleSync.pull();
  const [newest] = await articles.getAll();
  expect(newest).toMatchObject({ id: here.id, description: null, status: "draft", access_level: "link" });
});

test("what the user writes reaches the server with those tags that it knows", async () => {
  const { articles, articleSync, tags, group, service, onServer, here } = await startPulled();
  await articles.update(here.id, { status: "archived", access_level: "public" });
  const [known] = await tags.getAll();
  const { id: unsentTagId } = await tags.create({ name: "Акции" });
  const { id } = await articles.create({ title: "Скидки", description: "До пятницы" });
  // One tag has a server id and the other exists only here, so just the first link can be sent
  // with the article.
  for (const tagId of [known?.id ?? 0, unsentTagId]) await articles.addTag(id, tagId);

  const detail = "Title already exists";
  // Only the first POST is refused. The new article needs it, while the change of the existing one
  // goes by another method, so one push gives one success and one rejection.
  service.switches.push({ match: "POST", times: 1, status: 409, body: JSON.stringify({ detail }) });
  const rejected = [{ name: "Скидки", reason: `Client 409: ${detail}` }];
  expect(await articleSync.push()).toEqual({ pushed: 1, rejected });
  expect(onServer).toMatchObject({
    title: here.title,
    content: here.description,
    status: "archived",
    access_level: "public",
  });

  // The rejected article has stayed pending and is sent again by itself. The other one is done, so
  // the count is 1 and not 2.
  expect(await articleSync.push()).toEqual({ pushed: 1, rejected: [] });
  const created = group.articles.at(-1);
  expect(created).toMatchObject({ title: "Скидки", content: "До пятницы", status: "draft" });
  expect(tagsOf(group, "articles", created?.id ?? 0).map(({ name }) => name)).toEqual([known?.name]);
  // The link to the unsent tag is kept for a later push, not dropped. It disappears only when the
  // tag itself is deleted for good.
  expect(await articles.getPendingTagPushes()).toMatchObject([{ ownerId: id, tagId: unsentTagId }]);
  await tags.hardDelete(unsentTagId);
  expect(await articles.getPendingTagPushes()).toEqual([]);
});

// The server may store a text in another form than the one sent: "" as null, or "\r\n" as "\n"
// with the blanks at the end cut off. The article must be recognised all the same, or the next
// push would create it a second time.
test.each([
  { written: "", stored: null },
  { written: "До пятницы.\r\nДля всех \n", stored: "До пятницы.\nДля всех" },
  { written: "До пятницы", stored: "До пятницы", isUpdated: true },
])(
  "an article whose create was never answered is there once, stored as $stored, updated meanwhile: $isUpdated",
  async ({ written, stored, isUpdated = false }) => {
    const { articles, articleSync, db, group, service } = await startPulled();
    const count = group.articles.length;
    // The date of this computer is far ahead.
    group.clockAheadMs = -3 * 24 * 60 * 60 * 1000;
    const { id } = await articles.create({ title: "Скидки", description: written });
    // The service carries out the create, but the connection breaks before the answer is complete.
    // The article is then on the server while this computer has no server id for it.
    service.switches.push({ match: "POST", times: 1, fault: "drop-in-header" });
    await expect(articleSync.push()).rejects.toMatchObject({ name: "NetworkError" });
    Object.assign(group.articles.at(-1) ?? {}, { content: stored });
    // The build before has known rows by other digests.
    if (isUpdated)
      await db.runAsync("UPDATE entity_sync_map SET uuid = 'old 1' WHERE entity_type = 'article sent'");

    // This push must find the article of the first attempt and take over its id. A second create
    // would make it count + 2 on the server, and a later pull could bring the twin here.
    await articleSync.push();
    expect(group.articles).toHaveLength(count + 1);
    expect(await articles.getById(id)).toMatchObject({ server_id: group.articles.at(-1)?.id });
    expect(await articles.getAll()).toHaveLength(count + 1);
  },
);

test("a deleted article goes from the server, and a tag taken from it, too", async () => {
  const { articles, articleSync, tags, group, onServer, here } = await startPulled();
  const other = (await articles.getAll()).find(({ id }) => id !== here.id);
  const [tag] = await tags.getAll();
  if (!other?.server_id || !tag?.server_id) throw new Error("The sample groups have changed");
  group.tagLinks = [];
  linkTags(group, "articles", other.server_id, [tag.server_id]);
  // The link was put on the server directly, so this computer doesn't know it. Adding and then
  // removing the tag here leaves a removal that has to be sent.
  await articles.addTag(other.id, tag.id);
  await articles.removeTag(other.id, tag.id);
  await articles.softDelete(here.id);
  await articleSync.push();
  expect(group.articles).not.toContain(onServer);
  expect(group.tagLinks).toEqual([]);
  expect(await articles.getPendingTagDeletes()).toEqual([]);
});

// A 403 is final: the tag returns to the article here, so both sides end with 1. A 500 may pass:
// the tag stays removed here, the removal is sent again by the second push, and both sides end
// with 0.
test.each([
  { status: 403, fate: "stays on the article", left: 1 },
  { status: 500, fate: "goes next time", left: 0 },
])(
  "a tag that the server answers with $status when it is taken away $fate, and no other waits for it",
  async ({ status, left }) => {
    const { articles, articleSync, tags, group, service, onServer, here } = await startPulled();
    const [failing, other] = await tags.getAll();
    if (!failing?.server_id || !other?.server_id) throw new Error("The sample groups have changed");
    group.tagLinks = [];
    linkTags(group, "articles", onServer.id, [failing.server_id, other.server_id]);
    for (const tag of [failing, other]) {
      await articles.addTag(here.id, tag.id);
      await articles.removeTag(here.id, tag.id);
    }
    service.switches.push({ match: `/tags/${failing.server_id}`, status, times: 1 });
    // The tags on the server come first, then those here.
    const names = async () => [tagsOf(group, "articles", onServer.id), await articles.getTags(here.id)];

    await articleSync.push();
    expect(await names()).toMatchObject([[{ name: failing.name }], { length: left }]);
    await articleSync.push();
    expect(await names()).toMatchObject([{ length: left }, { length: left }]);
  },
);

test("a tag at which the server fails keeps no other from its article", async () => {
  const { articles, articleSync, tags, group, service, onServer, here } = await startPulled();
  group.tagLinks = [];
  const [failing, other] = await tags.getAll();
  for (const tag of [failing, other]) await articles.addTag(here.id, tag?.id ?? 0);
  // Together, and the first one alone.
  service.switches.push({ match: "POST", status: 500, times: 2 });
  // The first push uses up both faults, on the two tags together and on the failing one alone, and
  // still delivers the other. The second push meets no fault and brings the missing one.
  for (const names of [[other?.name], [failing?.name, other?.name]]) {
    await articleSync.push();
    expect(
      tagsOf(group, "articles", onServer.id)
        .map(({ name }) => name)
        .toSorted(),
    ).toEqual(names.toSorted());
  }
});

test("a tag that was deleted in a push which then broke off is not given to an article again and again", async () => {
  const { articles, articleSync, tags, tagSync, service, here } = await startPulled();
  const [deleted, other] = await tags.getAll();
  await articles.addTag(here.id, deleted?.id ?? 0);
  await tags.softDelete(deleted?.id ?? 0);
  // Gives the push a PATCH to break off at, besides the deletion.
  await tags.update(other?.id ?? 0, { description: "Новое" });
  service.switches.push({ match: "PATCH", times: 1, fault: "drop-in-header" });
  await expect(tagSync.push()).rejects.toMatchObject({ name: "NetworkError" });
  await tagSync.push();
  // Zero and an empty list: the link to the deleted tag is neither sent nor refused, so it can't
  // come back in each later push.
  expect(await articleSync.push()).toEqual({ pushed: 0, rejected: [] });
});

const HOUR_MS = 60 * 60 * 1000;
const FORBIDDEN = { status: 403 };

// The days are changes an hour apart, and the later text wins. With "there", "here" the user's
// "Мой" stays and "Коллеги" becomes a draft. A pull between them means that the user had seen
// "Коллеги" before writing, so nothing is lost and there is no draft. A dropped answer or a 422
// changes nothing in this, but after a 403 the server's text stays whatever the order, and "Мой"
// is the draft.
test.each([
  { days: ["here", "there"], left: "Коллеги", draft: "Мой" },
  { days: ["there", "here"], left: "Мой", draft: "Коллеги" },
  { days: ["there", "pull", "here"], left: "Мой", draft: null },
  { days: ["there", "here"], fault: { fault: "drop-in-header" }, left: "Мой", draft: "Коллеги" },
  { days: ["there", "here"], fault: { status: 422 }, left: "Мой", draft: "Коллеги" },
  { days: ["here"], fault: FORBIDDEN, left: "Старый", draft: "Мой" },
  { days: ["there", "here"], fault: FORBIDDEN, left: "Коллеги", draft: "Мой" },
  { days: ["here", "there"], fault: FORBIDDEN, left: "Коллеги", draft: "Мой" },
] as const)(
  "of the texts of an article that was changed $days, and then met $fault, one is left, and the other becomes a draft",
  async ({ days, fault, left, draft }) => {
    const { articles, articleSync, group, service, onServer, here, told } = await startPulled();
    const write = (content: string) => Object.assign(onServer, { content, updated_at: timeOfChange(group) });
    write("Старый");
    await articleSync.pull();
    const count = group.articles.length;
    for (const day of days) {
      // Date.now() already gives the moved date, so the hours add up and no two changes share a
      // time.
      vi.setSystemTime(Date.now() + HOUR_MS);
      if (day === "here") await articles.update(here.id, { description: "Мой" });
      else if (day === "there") write("Коллеги");
      else await articleSync.pull();
    }
    vi.setSystemTime(Date.now() + HOUR_MS);
    // At most two updates fail. The four rounds below leave enough of them without a fault for
    // both sides to settle.
    if (fault) service.switches.push({ match: "PATCH", times: 2, ...fault });
    for (let round = 0; round < 4; round++) {
      await articleSync.pull();
      // A broken connection makes the push reject, and the next round has to follow all the same.
      await articleSync.push({ isListed: true }).catch(() => {});
    }

    expect(onServer.content).toBe(left);
    const title = `${here.title} (заменённый текст)`;
    const drafts = draft ? [{ title, content: draft, status: "draft", access_level: "invitation_only" }] : [];
    // Whatever was added after the count is a draft, so an empty list also proves that no needless
    // copy was made.
    expect(group.articles.slice(count)).toMatchObject(drafts);
    expect(told).toHaveLength(drafts.length);
  },
);

test("nothing is taken back while a gateway refuses the list, too", async () => {
  const { articles, articleSync, service, onServer, here, told } = await startPulled();
  await articles.update(here.id, { description: "Мой" });
  // The match names no method, so the list is refused like the update, and without times this
  // lasts until the switches are emptied. A 403 for everything says nothing about the right to
  // this one article, so the user's text must stay pending.
  service.switches.push({ match: "/api/articles", status: 403 });
  await expect(articleSync.push()).rejects.toMatchObject({ status: 403 });
  expect(await articles.getById(here.id)).toMatchObject({ description: "Мой", sync_state: "pending_push" });
  service.switches.length = 0;
  await articleSync.push();
  expect(onServer.content).toBe("Мой");
  expect(told).toEqual([]);
});

// After a 403 an article loses the tag here, while a document keeps it although the server has not
// taken it.
test.each([
  { kind: "articles", left: 0 },
  { kind: "documents", left: 1 },
] as const)(
  "a tag that the user must not give to one of the $kind is there for $left times",
  async ({ kind, left }) => {
    const { service, tags, ...sync } = await startPulled();
    const push = { articles: sync.articleSync, documents: sync.documentSync }[kind];
    // startPulled brings only tags and articles, so the documents have to be fetched here.
    await sync.documentSync.pull();
    const [row] = await sync[kind].getAll();
    const [tag] = await tags.getAll();
    await sync[kind].addTag(row?.id ?? 0, tag?.id ?? 0);
    service.switches.push({ match: "POST", ...FORBIDDEN });
    await push.push();
    expect(await sync[kind].getTags(row?.id ?? 0)).toHaveLength(left);
  },
);
