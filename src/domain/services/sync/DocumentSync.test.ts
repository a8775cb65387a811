/*
 * Runs the document sync against a service that the tests control, and compares the server's rows,
 * the local rows and the sync log afterwards. A test starts from a finished pull, then changes
 * `group` to play the server's side and the repositories to play the user's. `service.switches`
 * replace chosen answers, and `actDuring` lets something happen while a request is under way. The
 * objects in `group.documents` are the server's own: assigning to them changes what the next pull
 * lists, and a push shows up in them.
 */
import { expect, test, vi } from "vitest";
import { record } from "../../../../testing/service/documents.ts";
import { linkTags, tagsOf } from "../../../../testing/service/tags.ts";
import { startSync } from "../../../../testing/startSync.ts";

/** The sales group, synced, with three of its documents as the server and this computer have them. */
async function startPulled() {
  const sync = await startSync();
  // Tags come first so that they can be looked up by name here; the document pull leaves the tags
  // of documents out.
  await sync.tagSync.pull();
  await sync.documentSync.pull();
  const [first, second, third] = sync.group.documents;
  if (!first || !second || !third) throw new Error("The sample groups have changed");
  const idOf = async ({ id }: { id: number }) => (await sync.documents.getByServerId(id))?.id ?? 0;
  return { ...sync, first, second, third, idOf };
}

test("a newer text stays, and the index state is always that of the server", async () => {
  const { documents, documentSync, syncLog, db, group, first, second, idOf } = await startPulled();
  const id = await idOf(first);
  await documents.setLocalFileUri(id, "/home/anna/118.md");
  const { created_at } = (await documents.getById(id)) ?? {};
  await documents.update(id, { title: "Моё" });
  const { filepath } = first;
  // The server's date is left as it was, so the new index state has to arrive without a newer date
  // to announce it, and in a row that waits to be sent.
  Object.assign(first, { title: "Чужое", graph_chunk_count: 99, has_embedding: false, filepath: null });
  Object.assign(second, { title: "Новое", updated_at: "2030-01-01T00:00:00Z" });

  await documentSync.pull();
  // `filepath` is the value from before the assignment: the server's null does not erase it. The
  // flag false is stored as 0.
  const facts = { graph_chunk_count: 99, has_embedding: 0, graph_indexed: 1, filepath };
  expect(await documents.getById(id)).toMatchObject({ title: "Моё", sync_state: "pending_push", ...facts });
  // The date in 2030 puts this row at the head, as the newest come first.
  const [newest] = await documents.getAll();
  expect(newest).toMatchObject({ server_id: second.id, title: "Новое", sync_state: "synced" });
  expect(newest).not.toHaveProperty("content");

  // `total_changes()` counts the rows inserted, updated or deleted since the connection was
  // opened, so writing equal values again would be noticed, too.
  const changes = () => db.getFirstAsync<{ count: number }>("SELECT total_changes() AS count");
  const before = await changes();
  await documentSync.pull();
  // The row in the log.
  expect(await changes()).toEqual({ count: (before?.count ?? 0) + 1 });

  await documentSync.push();
  // The list brought no `content`, and sending the title must not cost the server its text.
  expect(first).toMatchObject({ title: "Моё", content: expect.stringContaining("крепёж") });
  expect(await documents.getById(id)).toMatchObject({
    updated_at: first.updated_at,
    sync_state: "synced",
    local_file_uri: "/home/anna/118.md",
    created_at,
  });
  const [push] = await syncLog.getRecent(1);
  expect(push).toMatchObject({ entity: "document", direction: "push", status: "ok", count: 1 });
  expect(await documents.getAll()).toHaveLength(group.documents.length);
});

test.each([{ answer: "is confirmed" }, { answer: "finds nothing", status: 404 }])(
  "a document whose deletion $answer stays away from lists that still have it, for ten minutes",
  async ({ status }) => {
    const { documents, documentSync, service, group, first, idOf } = await startPulled();
    const count = group.documents.length;
    await documents.softDelete(await idOf(first));
    // Without a `status` the spread adds nothing to the switch. With 404 the server has nothing to
    // delete, and the deletion counts as done all the same.
    service.switches.push({ match: "DELETE", times: 1, ...(status && { status }) });
    await documentSync.push();
    expect(await documents.getByUuid(first.uuid)).toBeNull();

    // A confirmed deletion takes the document off the server's list. Putting it back gives both
    // cases the list from before the deletion.
    if (!group.documents.includes(first)) group.documents.push(first);
    // The remembered deletion keeps the row out of the table and out of the count. The same holds
    // for a row that arrives singly through `applyServerRow`.
    expect(await documentSync.pull()).toEqual({ pulled: count - 1 });
    expect(await documentSync.applyServerRow(first)).toBeNull();
    expect(await documents.getAll()).toHaveLength(count - 1);

    const now = Date.now();
    // A deletion is remembered for 600,000 ms and `now` is read after it, so 601,000 ms later it
    // has expired. From then on the server's list is believed again.
    vi.spyOn(Date, "now").mockReturnValue(now + 10 * 60_000 + 1000);
    expect(await documentSync.pull()).toEqual({ pulled: count });
    expect(await documents.getByUuid(first.uuid)).toMatchObject({ sync_state: "synced" });
  },
);

test("a document that is too long to be read keeps nobody else's away, and nothing is removed for want of it", async () => {
  const { documents, documentSync, syncLog, service, group, second } = await startPulled();
  const count = group.documents.length;
  // The server loses this document, but with an unreadable one on the list the pull cannot tell
  // which is missing. The row has to stay, so the count below is still the full one.
  group.documents.splice(group.documents.indexOf(second), 1);
  const last = group.documents.at(-1);
  Object.assign(last ?? {}, { title: "Новое", updated_at: "2030-01-01T00:00:00Z" });
  // Whatever the length of the page, its first row is on it.
  const tooLong = Buffer.alloc(64 * 1024 ** 2 + 1);
  service.switches.push({ match: "/api/documents?page=1&", status: 200, body: tooLong });

  await documentSync.pull();
  expect(await documents.getByUuid(last?.uuid ?? "")).toMatchObject({ title: "Новое" });
  expect(await documents.getAll()).toHaveLength(count);
  expect(await syncLog.getRecent(1)).toMatchObject([{ status: "partial", error: "too long: 1" }]);
});

test("a document without a title keeps nobody else's away, and those that are here their own titles", async () => {
  const { documents, documentSync, syncLog, service, group, first, second, third, idOf } =
    await startPulled();
  await documents.update(await idOf(third), { title: "Моё" });
  const untitled = { title: null, description: "Новое", updated_at: "2030-01-01T00:00:00Z" };
  const known = group.documents.map((document) => record(document));
  // Document 900 is unknown here and has no title to fall back on, so it is left out. `second`
  // keeps its old title and still takes the new description.
  const items = [{ ...record(first), ...untitled, id: 900, uuid: "u-900" }, ...known].map((document) =>
    [second.id, third.id].includes(document.id) ? { ...document, ...untitled } : document,
  );
  service.switches.push({ match: "GET", times: 1, status: 200, body: JSON.stringify({ items }) });

  await documentSync.pull();
  await documentSync.push();
  const { title } = second;
  expect(await documents.getByUuid(second.uuid)).toMatchObject({ title, description: "Новое" });
  expect(await documents.getAll()).toHaveLength(known.length);
  expect(third).toMatchObject({ title: "Моё" });
  // The row left out is counted among the received ones and mentioned in `error`, yet the status
  // stays ok, unlike for a document that is too long.
  const log = { direction: "pull", status: "ok", count: items.length, error: "not kept: 1" };
  expect(await syncLog.getRecent(2)).toMatchObject([{ direction: "push" }, log]);
});

test("a text that is too long to be read at the head of the list holds up neither deletions nor changes", async () => {
  const { documents, documentSync, service, first, second, third, idOf } = await startPulled();
  // One byte more than 64 MiB. The body stalls, so the page has to be given up by its declared
  // length instead of at its end.
  const tooLong = { "Content-Length": String(64 * 1024 ** 2 + 1) };
  service.switches.push(
    { match: "/api/documents?page=1&", status: 200, body: "{}", headers: tooLong, fault: "stall-in-body" },
    { match: `DELETE /g/sales/api/documents/${first.id}`, status: 404 },
    { match: `PATCH /g/sales/api/documents/${second.id}`, status: 500 },
  );
  await documents.softDelete(await idOf(first));
  await documents.update(await idOf(second), { title: "Моё" });
  await documents.update(await idOf(third), { title: "Наше" });
  // The 404 settles the deletion, and the 500 for `second` neither fails the push nor holds back
  // the change of `third`.
  await documentSync.push();
  expect(await documents.getByUuid(first.uuid)).toBeNull();
  expect(third).toMatchObject({ title: "Наше" });
});

test("a document that disappears here while it is being sent is not deleted on the server", async () => {
  const { documents, documentSync, group, first, idOf, actDuring } = await startPulled();
  const id = await idOf(first);
  await documents.update(id, { title: "Моё" });
  // As when an older backup is restored.
  await actDuring("PATCH", documentSync.push, () => documents.hardDelete(id));
  // Unlike `softDelete`, a hard delete is no wish of the user that the server has to learn of.
  expect(group.documents).toContain(first);
  expect(await documents.getByUuid(first.uuid)).toMatchObject({ title: "Моё", sync_state: "synced" });
});

test("a document takes the tags of the server and keeps what is not sent yet", async () => {
  const { documents, documentSync, tags, group, first, idOf } = await startPulled();
  const id = await idOf(first);
  const names = async () => (await documents.getTags(id)).map(({ name }) => name).sort();
  const serverTags = () => tagsOf(group, "documents", first.id);
  const localTag = async (name: string) => (await tags.getAll()).find((tag) => tag.name === name)?.id ?? 0;

  expect(await documentSync.applyServerDocumentTags(id, serverTags())).toEqual({ applied: 3 });
  expect(await names()).toEqual(["Договоры", "Поставка", "Северо-Запад"]);
  await documents.removeTag(id, await localTag("Договоры"));
  await documents.addTag(id, await localTag("Цены"));
  await documents.addTag(id, (await tags.create({ name: "Акции" })).id);
  await tags.update(await localTag("Поставка"), { name: "Поставки" });
  // Tag 4 is Северо-Запад, the one name that is missing below without having been removed here.
  group.tagLinks = group.tagLinks.filter(({ tagId }) => tagId !== 4);
  await documentSync.applyServerDocumentTags(id, serverTags());
  // Договоры stays away because its removal is not sent yet. Акции and Цены are not on the
  // server's list, but their links are unsent and therefore kept.
  expect(await names()).toEqual(["Акции", "Поставки", "Цены"]);

  await documentSync.push();
  // A new name is for the tag sync to send, so the server still says Поставка. Акции has no server
  // id yet, and its link has to wait.
  expect(serverTags().map(({ name }) => name)).toEqual(["Поставка", "Цены"]);
  expect(await documents.getPendingTagPushes()).toMatchObject([{ ownerId: id }]);
  // The removal of this tag has been sent by now, so a link that the server lists again is news
  // and is taken over.
  linkTags(group, "documents", first.id, [1]);
  await documentSync.applyServerDocumentTags(id, serverTags());
  expect(await names()).toEqual(["Акции", "Договоры", "Поставки", "Цены"]);
});
