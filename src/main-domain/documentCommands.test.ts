/*
 * Runs the document commands against a sample service and a local database, and compares what both
 * hold afterwards. Each test starts with one uploaded document that has been pulled into the sales
 * group, then changes the server's objects directly, as a colleague would, or makes chosen
 * requests fail through the service's switches. Commands go through dispatch, while repository and
 * sync calls are wrapped so that they run for the sales group. Expectations are read from the
 * command's answer, the server's own objects, the request log and the emitted events.
 */
import { expect, test } from "vitest";
import { addDocument, addVersion } from "../../testing/service/documents.ts";
import { addTag, linkTags } from "../../testing/service/tags.ts";
import { startCommands } from "../../testing/startCommands.ts";

/** The sales group, synced, and a text document in it. */
async function startDocument({ filename = "приказ.txt", text = "Первая редакция" } = {}) {
  const domain = await startCommands();
  const { dispatch, documents, documentSync, withWindowGroup, service } = domain;
  const group = service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  const bytes = Buffer.from(text);
  const onServer = addDocument(group, { title: "Приказ" }, { filename, type: "text/plain", bytes }, null);
  const inSales = <Result>(task: () => Promise<Result>) => withWindowGroup("sales", task);
  // The local id that the commands take exists only once the pull has made a row for the uploaded
  // document.
  await inSales(documentSync.pull);
  const { id = 0 } = (await inSales(() => documents.getByServerId(onServer.id))) ?? {};
  const read = async () => (await dispatch("docs.get", { id })).doc;
  return { ...domain, group, onServer, inSales, id, read };
}

test("an opened document is as the server has it, and as it is here without the server", async () => {
  const { dispatch, onServer, group, id, service } = await startDocument();
  // Three digits keep the order of names that of numbers: unpadded, "Тег 10" would sort before
  // "Тег 2".
  const names = Array.from({ length: 101 }, (_, number) => `Тег ${String(number).padStart(3, "0")}`);
  const tagIds = names.map((name) => addTag(group, { name }).id);
  linkTags(group, "documents", onServer.id, tagIds);
  const state = { graph_indexed: true, has_embedding: true, graph_error: "out of memory" };
  Object.assign(onServer, { ...state, title: "Приказ № 2", updated_at: new Date().toISOString() });

  const opened = await dispatch("docs.get", { id });
  expect(opened).toMatchObject({
    doc: { title: "Приказ № 2", content: "Первая редакция" },
    tags: names.map((name) => ({ name })),
    graphError: "out of memory",
    gavPending: true,
  });
  // The server's not-found answer comes back as a value here; docsTrace lets other failures
  // through.
  expect(await dispatch("docs.trace", { id })).toEqual({ notFound: true });

  await service.goAway();
  // The lost connection has no not-found status, so the row isn't removed, and the second local
  // read still finds title, text and tags. Only what is known from the server's answer falls back
  // to null and false.
  expect(await dispatch("docs.get", { id })).toEqual({ ...opened, graphError: null, gavPending: false });
  expect(await dispatch("docs.get", { id: 999 })).toMatchObject({ doc: null, tags: [] });

  const asked = service.log.length;
  const { doc, tags } = opened;
  // Without a refresh docsGet returns its first local read, so the two fields about the server's
  // work are absent and no request is logged.
  expect(await dispatch("docs.get", { id, refresh: false })).toEqual({ doc, tags });
  expect(service.log).toHaveLength(asked);
});

test("a document that was deleted elsewhere doesn't open, unless the server finds nothing at all", async () => {
  const { read, group, onServer, service, events } = await startDocument();
  group.documents.splice(group.documents.indexOf(onServer), 1);
  // Once, the list is not found either, so a missing document can't be told from a server that
  // finds nothing, and the row stays. The second read gets a proper list and removes the row.
  service.switches.push({ match: "GET /g/sales/api/documents?", times: 1, status: 404 });
  expect(await read()).toMatchObject({ title: "Приказ" });
  expect(await read()).toBeNull();
  expect(events.at(-1)?.kind).toBe("docs-updated");
});

test("a text document without a text gets that of its newest file, in whichever encoding it is", async () => {
  const { read, onServer, dispatch, id } = await startDocument();
  // A blank text is empty once trimmed, so fillInText goes straight to the present file without
  // comparing versions.
  onServer.content = " ";
  onServer.updated_at = new Date().toISOString();
  const [version] = onServer.versions;
  // "Смета" in windows-1251.
  if (version) version.bytes = Buffer.from([0xd1, 0xec, 0xe5, 0xf2, 0xe0, 0x0a]);
  // The decoded text loses its final line break, and the row waits to be pushed because the server
  // doesn't have this text yet.
  expect(await read()).toMatchObject({ content: "Смета", sync_state: "pending_push" });

  const unread = {
    filename: "смета.md",
    type: "application/octet-stream",
    bytes: Buffer.from("Новая смета"),
  };
  addVersion(onServer, unread, "user_upload", null);
  const seen = { title: "Приказ", description: null, content: "Смета" };
  const saving = dispatch("docs.update", { id, fields: { content: "Смета № 2" }, seen });
  // docsUpdate refreshes the document before it compares with what the user has seen. "Смета" has
  // become "Новая смета" by then, so the newer text is answered and "Смета № 2" is not sent.
  expect(await saving).toMatchObject({ unseen: { content: "Новая смета" } });
  expect(await read()).toMatchObject({ content: "Новая смета" });
});

test("a text that has gone to the server gives way to that of a newer file which is unread there", async () => {
  const { read, onServer, inSales, documentSync } = await startDocument();
  const upload = (text: string) => {
    const file = { filename: "приказ.md", type: "application/octet-stream", bytes: Buffer.from(text) };
    addVersion(onServer, file, "after_reupload", null);
  };
  upload("Срок — 10 дней\n");
  onServer.content = null;
  await read();
  // From here on the server itself holds the text that was read from the first "Срок" file, and it
  // can no longer be recognised by being absent there.
  await inSales(documentSync.push);
  expect(onServer.content).toBe("Срок — 10 дней");
  upload("Срок — 15 дней\n");
  upload("Срок — 20 дней\n");
  await inSales(documentSync.pull);
  // "Срок — 10 дней" has 24 bytes in UTF-8 and each of the three uploads 25 with its line break,
  // so size can't tell them apart. The text is found in a file that is no longer current, hence
  // the newest file replaces it.
  expect(await read()).toMatchObject({ content: "Срок — 20 дней" });

  // A colleague has changed the text alone.
  Object.assign(onServer, { content: "Срок — 3 недели", updated_at: new Date().toISOString() });
  // This text has 27 bytes, so files of 27 to 32 are compared. Only the very first, with 29, is
  // fetched, and its text differs. As no earlier file holds the colleague's text, it stays.
  expect(await read()).toMatchObject({ content: "Срок — 3 недели" });
});

test("the versions of a text are asked for once, however often it is opened and saved", async () => {
  const { read, dispatch, onServer, id, service } = await startDocument();
  // Each of these has 29 bytes, as has the first file, so size rules out none of the five
  // versions.
  for (const text of ["Вторая редакция", "Третья редакция", "Третья редакцыя", "Третья редакция"]) {
    addVersion(onServer, { filename: "приказ.txt", type: "text/plain", bytes: Buffer.from(text) }, "", null);
  }
  const asked = () => service.log.filter(({ path }) => path.includes("/versions")).length;
  expect(await read()).toMatchObject({ content: "Третья редакция" });
  // Their list, and the present file: others are as long.
  expect(asked()).toBe(2);
  // checkedTexts holds the row's date from the first read. As long as that is unchanged,
  // fillInText returns before it asks for versions, also within the save below.
  await read();
  await dispatch("docs.update", { id, fields: { description: "Для всех" } });
  expect(asked()).toBe(2);
});

test("a changed text is saved with its file, or not at all", async () => {
  const { dispatch, documents, inSales, onServer, id, service, events } = await startDocument();
  const before = await inSales(() => documents.getById(id));
  const save = (fields: object) => dispatch("docs.update", { id, fields });
  const changed = { title: "Приказ № 3", content: "Вторая редакция" };

  // The file is uploaded before the fields are sent, so a refused file must leave title and text
  // as they were on the server.
  service.switches.push({ match: "/file", times: 1, status: 413, body: '{"detail":"Файл слишком велик"}' });
  await expect(save(changed)).rejects.toThrow("Client 413");
  await service.goAway();
  // An error without a status becomes this message, whereas the 413 above has one and passes
  // through unchanged.
  await expect(save(changed)).rejects.toThrow("Не удалось сохранить: нет связи с сервером");
  await service.comeBack();
  expect(await inSales(() => documents.getById(id))).toEqual(before);
  expect(onServer).toMatchObject({ title: "Приказ", content: "Первая редакция" });

  const row = await save(changed);
  expect(row).toMatchObject({ ...changed, sync_state: "synced", updated_at: onServer.updated_at });
  expect(onServer).toMatchObject({ ...changed, filename: "приказ.txt" });
  expect(onServer.versions.map(({ bytes }) => bytes.toString())).toEqual([
    "Первая редакция",
    changed.content,
  ]);
  // A single event: the two failed saves threw before they could emit one.
  expect(events).toEqual([{ kind: "docs-updated", payload: {}, group: "sales" }]);

  // The same text again is no new file, so only the fields are sent and there are still two
  // versions.
  await save({ content: changed.content });
  expect(onServer).toMatchObject({ ...changed, description: null });
  expect(onServer.versions).toHaveLength(2);
});

test("data that can't be written here is no lost connection", async () => {
  const { dispatch, database, inSales, onServer, id } = await startDocument();
  // A date later than that of the pulled row gives the refresh something to write. It fails on the
  // read-only database before the title is sent, and since that is no service error, its message
  // is kept.
  onServer.updated_at = new Date(Date.now() + 1000).toISOString();
  await inSales(async () => (await database.groupDb()).execAsync("PRAGMA query_only = ON"));
  const saving = dispatch("docs.update", { id, fields: { title: "Приказ № 3" } });
  await expect(saving).rejects.toThrow("attempt to write a readonly database");
  expect(onServer.title).toBe("Приказ");
});

test("the text of any other document has no file of its own", async () => {
  const { dispatch, onServer, id } = await startDocument({ filename: "приказ.pdf" });
  await dispatch("docs.update", { id, fields: { title: "Приказ", content: "Правка" } });
  // Only .txt and .md names get their text uploaded as a file; here the field changes and the one
  // version remains.
  expect(onServer).toMatchObject({ content: "Правка", versions: { length: 1 } });
});

test("a deleted document is gone at once, and from the server when that can be reached", async () => {
  const { dispatch, documentSync, inSales, group, onServer, id, service } = await startDocument();
  const [other] = group.documents;
  const listed = async () => (await dispatch("docs.list")).items.map(({ server_id }) => server_id);
  const isOnServer = () => group.documents.includes(onServer);

  await service.goAway();
  // The row is marked as deleted before the server is asked. The lost connection ends the attempt
  // without a refusal, so the command succeeds and the next push finishes the work.
  expect(await dispatch("docs.delete", { id })).toEqual({ serverDeleted: false });
  expect(await listed()).not.toContain(onServer.id);
  expect(await dispatch("docs.get", { id })).toMatchObject({ doc: null });
  await expect(dispatch("docs.update", { id, fields: { title: "Ещё" } })).rejects.toThrow(
    "Документ не найден",
  );
  await service.comeBack();
  expect(isOnServer()).toBe(true);
  await inSales(documentSync.push);
  expect(isOnServer()).toBe(false);

  const rows = (await dispatch("docs.list")).items;
  const otherId = rows.find(({ server_id }) => server_id === other?.id)?.id ?? 0;
  expect(await dispatch("docs.delete", { id: otherId })).toEqual({ serverDeleted: true });
  expect(group.documents).not.toContain(other);
  await inSales(documentSync.pull);
  expect(await listed()).not.toContain(other?.id);
  // The server confirmed this deletion, so the row itself is gone and a second attempt finds
  // nothing.
  await expect(dispatch("docs.delete", { id: otherId })).rejects.toThrow("Документ не найден");
});

test("a document that the server refuses to delete is back at once, with the reason", async () => {
  const { dispatch, service, events, id, onServer } = await startDocument();
  const listed = async () => (await dispatch("docs.list")).items.map(({ title }) => title);
  const before = await listed();
  const match = "DELETE /g/sales/api/documents";
  service.switches.push({ match, times: 1, status: 403 });
  await expect(dispatch("docs.delete", { id })).rejects.toThrow("Client 403");
  expect(await listed()).toEqual(before);
  // One event when the document vanished, and one when the refusal brought it back.
  expect(events).toHaveLength(2);

  const ids = (await dispatch("docs.list")).items.map((document) => document.id);
  service.switches.push({ match: `${match}/${onServer.id}`, status: 403 });
  // The 500 hits one of the other documents. It is no refusal, so that one stays hidden for the
  // next sync, counted neither as deleted nor as refused: of five ids, three are deleted and one
  // is refused.
  service.switches.push({ match, times: 1, status: 500 });
  expect(await dispatch("docs.deleteMany", { ids })).toEqual({
    deletedCount: ids.length - 2,
    refusedCount: 1,
    reason: expect.stringContaining("Client 403"),
  });
  expect(await listed()).toEqual([onServer.title]);
});

test("many deletions all count at once, whatever the server answers to each", async () => {
  const { dispatch, group, service } = await startDocument();
  const listed = async () => (await dispatch("docs.list")).items;
  // Somebody else has just deleted the last one.
  const ids = [...(await listed()).map(({ id }) => id), 999];
  service.switches.push({ match: "DELETE /g/sales/api/documents", delayMs: 300 });
  // Put in front of the delaying switch, so that the first deletion fails at once and the others
  // take 300 ms each.
  service.switches.unshift({ match: "DELETE /g/sales/api/documents", times: 1, status: 500 });

  const deletion = dispatch("docs.deleteMany", { ids });
  // All rows are marked before the first request, so the list is empty while the server still has
  // most of the work ahead.
  await expect.poll(listed).toEqual([]);
  expect(group.documents.length).toBeGreaterThan(1);
  // With four rows and the unknown 999, one counts as gone already and three are deleted: four of
  // five. The one answered with 500 is left on the server.
  expect(await deletion).toMatchObject({ deletedCount: ids.length - 1 });
  expect(group.documents).toHaveLength(1);
});

test("a server that can't be reached is waited for once, not for each deleted document", async () => {
  const { dispatch, service } = await startDocument();
  const ids = (await dispatch("docs.list")).items.map(({ id }) => id);
  service.switches.push({ match: "DELETE /g/sales/api/documents", fault: "drop-in-header" });
  expect(await dispatch("docs.deleteMany", { ids })).toEqual({ deletedCount: 0, refusedCount: 0 });
  // A failure without a status ends the loop at the first document; the others stay marked for the
  // next sync.
  expect(service.log.filter(({ method }) => method === "DELETE")).toHaveLength(1);
});

test("the address of a document is that of the group that the window shows", async () => {
  const { dispatch, service, withWindowGroup } = await startDocument();
  // The document was set up in sales, but the address is built from the group of the call, not
  // from where a row is stored.
  const url = await withWindowGroup("logistika", () => dispatch("docs.buildWebUrl", { serverId: 7 }));
  expect(url).toBe(`${service.origin}/g/logistika/documents/7`);
  expect(await dispatch("docs.buildWebUrl", { serverId: null })).toBeNull();
});
