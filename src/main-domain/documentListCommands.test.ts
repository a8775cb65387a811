/*
 * Runs the document list commands against a service whose documents, answers and outages the tests
 * set themselves. `startLists` builds the domain for a test: `refresh` starts a reading of the
 * server's list and waits for the event that ends it, while `list` shows what is held here at that
 * moment. Most tests change `group.documents` or push a switch, await `refresh` and then compare
 * `list` with the group. The `events` and `service.log` arrays live as long as the test, so events
 * must be drained before the next `refresh`, and requests are told by how far the log has grown.
 */
import { expect, test } from "vitest";
import { addDocument } from "../../testing/service/documents.ts";
import { startCommands } from "../../testing/startCommands.ts";

type Request = Parameters<typeof import("./documentListCommands.ts").docsList>[0];

async function startLists() {
  const domain = await startCommands();
  const { dispatch, documents, withWindowGroup, service, events } = domain;
  const group = service.groups.get("sales");
  const [first] = group?.documents ?? [];
  if (!group || !first) throw new Error("The sample groups have changed");

  const inSales = <Result>(task: () => Promise<Result>) => withWindowGroup("sales", task);
  const list = async (request: Request = {}) => {
    const answer = await dispatch("docs.list", request);
    return { ...answer, serverIds: answer.items.map(({ server_id }) => server_id) };
  };
  /** What the windows hear when the server's list is here. */
  const refresh = async (request: Request = {}) => {
    // The command answers without waiting for the reading it has started, hence the poll. It wants
    // exactly one event: a leftover one would pass for this reading's own, and `splice(0)` empties
    // the shared array for the next call.
    await dispatch("docs.list", { ...request, refresh: true });
    await expect.poll(() => events, { timeout: 20_000 }).toHaveLength(1);
    return events.splice(0)[0]?.payload;
  };
  // Adds to the server's group only; the document is unknown here until a reading brings it.
  const add = (title: string, fields = {}) =>
    addDocument(
      group,
      { title, ...fields },
      { filename: "a.txt", type: "text/plain", bytes: Buffer.from(title) },
      null,
    );
  return { ...domain, group, first, documents, inSales, list, refresh, add };
}

test("a list answers from here with what the server told before, each group with its own", async () => {
  const { list, refresh, group, first, events, withWindowGroup, dispatch } = await startLists();
  first.gav_indexed_at = null;
  first.jobs = [{ status: "running" }];
  const sorted = { sortBy: "title", sortOrder: "asc" } as const;

  // What was told is looked up before the refresh starts, so this very request still gets null ids
  // and a time of 0.
  const beforehand = await list({ ...sorted, refresh: true });
  expect(beforehand).toMatchObject({
    items: [],
    processing: { at: 0 },
    serverFilter: { ids: null, total: null },
  });
  await expect
    .poll(() => events)
    .toEqual([{ kind: "docs-updated", payload: { offline: false, changed: true }, group: "sales" }]);
  events.length = 0;

  const titles = group.documents.toSorted((a, b) => (a.title < b.title ? -1 : 1));
  const ids = titles.map(({ id }) => id);
  const answer = await list(sorted);
  expect(answer.serverIds.toSorted()).toEqual(ids.toSorted());
  expect(answer.items[0]).not.toHaveProperty("content");
  expect(answer.serverFilter).toMatchObject({ ids, total: ids.length });
  expect(answer.processing).toMatchObject({
    jobs: { [first.id]: [{ status: "running" }] },
    gavPending: [first.id],
  });
  expect((await list()).serverFilter.ids).toBeNull();
  expect(await refresh(sorted)).toEqual({ offline: false, changed: false });

  const elsewhere = await withWindowGroup("logistika", () => dispatch("docs.list", sorted));
  expect(elsewhere).toMatchObject({ items: [], processing: { at: 0 }, serverFilter: { ids: null } });
});

test("a search in a long list finds every document that matches", async () => {
  const { dispatch, documents, inSales } = await startLists();
  // One more than 50, so a search cut off at 50 would lose a match. The newest come first, which
  // leaves "Отчёт 1", the first created, at offset 50.
  for (let number = 1; number <= 51; number++) {
    await inSales(() => documents.create({ title: `Отчёт ${number}` }));
  }
  const part = { offset: 50, limit: 1 };
  expect(await dispatch("docs.list", { search: "ОТЧЁТ", part })).toMatchObject({
    total: 51,
    items: [{ title: "Отчёт 1" }],
  });
});

test("a part of a list holds what the server's filter, the search and the tag leave", async () => {
  const { dispatch, refresh, documents, inSales, group, tags } = await startLists();
  await refresh({ sortBy: "title", sortOrder: "desc" });
  const part = { offset: 1, limit: 2, withIds: true };
  // Parts carry local ids, while `group.documents` has the server's, so the expected order has to
  // be translated.
  const idOf = async (serverId = 0) => (await inSales(() => documents.getByServerId(serverId)))?.id ?? 0;
  const byTitle = group.documents.toSorted((a, b) => (a.title < b.title ? 1 : -1));
  const ids = await Promise.all(byTitle.map(({ id }) => idOf(id)));

  const sorted = { sortBy: "title", sortOrder: "desc", part } as const;
  const answer = await dispatch("docs.list", sorted);
  expect(answer).toMatchObject({ offset: 1, total: ids.length, ids });
  expect(answer.items.map(({ id }) => id)).toEqual(ids.slice(1, 3));

  const [tagged = 0] = ids;
  const { id: tagId } = await inSales(() => tags.create({ name: "Наши" }));
  await inSales(() => documents.addTag(tagged, tagId));
  expect(await dispatch("docs.tagDocumentIds", { tagId })).toEqual({ ids: [tagged] });
  expect(await dispatch("docs.list", { part, tagId })).toMatchObject({ ids: [tagged] });
  // Only the first space is replaced, by a no-break space and a plain one; the query must still
  // match the title.
  const search = byTitle[0]?.title.replace(" ", "\u00a0 ");
  await refresh({ ...sorted, search });
  expect(await dispatch("docs.list", { ...sorted, search, tagId })).toMatchObject({ ids: [tagged] });
  // The server finds words only as they stand in a title.
  const turned = byTitle[0]?.title.split(" ").reverse().join(" ");
  // The local search finds the title with its words reversed. What it finds beyond the server's
  // ids is appended to them, so the document is listed although the server doesn't find it.
  await refresh({ ...sorted, search: turned });
  expect(await dispatch("docs.list", { ...sorted, search: turned })).toMatchObject({ ids: [tagged] });
  // The server has not been asked for these yet.
  expect(await dispatch("docs.list", { part, status: "failed" })).toMatchObject({
    ids: [],
    serverFilter: { ids: null },
  });
});

test("by title, those that the server's answer had no room for follow as people would sort them", async () => {
  const { refresh, list, add, inSales, documentLists } = await startLists();
  const sorted = { search: "Счёт", sortBy: "title", sortOrder: "asc" } as const;
  // The server's answer to a search brings no more than 100 documents, so 103 matches leave three
  // without a place from the server.
  for (let i = 0; i < 100; i++) add(`Счёт ${100 + i}`);
  for (const title of ["Счёт ёлочный", "счёт едкий", "Счёт жёлтый"]) add(title);
  await refresh();
  await inSales(() => documentLists.refresh(sorted));
  const part = { offset: 0, limit: 200 };
  const titles = (await list({ ...sorted, part })).items.map(({ title }) => title);
  expect(titles).toHaveLength(103);
  // People put ё beside е and ignore case. By code units the order would be "Счёт жёлтый", "Счёт
  // ёлочный", "счёт едкий".
  expect(titles.slice(-3)).toEqual(["счёт едкий", "Счёт ёлочный", "Счёт жёлтый"]);
});

test("what a whole list lacks is removed, but for what is fresh and what the user has changed", async () => {
  const { refresh, list, documents, inSales, docTombstones, group, add } = await startLists();
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  // Five minutes is old enough for removal and one minute is not. `edited` is as old as `old`, so
  // only the user's change can keep it.
  const old = add("Старый", { updated_at: minutesAgo(5) });
  const fresh = add("Свежий", { updated_at: minutesAgo(1) });
  const edited = add("Чужой", { updated_at: minutesAgo(5) });
  await refresh();
  const row = await inSales(() => documents.getByUuid(edited.uuid));
  // Needs the row that the reading has made; its title now differs from the server's.
  await inSales(() => documents.update(row?.id ?? 0, { title: "Мой" }));

  group.documents.splice(-3);
  await refresh();
  const { serverIds, items } = await list();
  expect(serverIds).toEqual(expect.arrayContaining([fresh.id, edited.id]));
  expect(items).toHaveLength(group.documents.length + 2);
  expect(await inSales(async () => docTombstones.isDocTombstoned(old))).toBe(true);
});

test("nothing is removed for a list that breaks off, is suddenly empty or is no list", async () => {
  const { refresh, list, group, service, add } = await startLists();
  // More than 100 documents make the server's list take a second page, and the old date keeps
  // freshness from being what protects them.
  for (let i = 0; i < 120; i++) add(`Счёт ${i}`, { updated_at: "2025-01-01T00:00:00Z" });
  await refresh();
  const count = group.documents.length;
  expect((await list()).items).toHaveLength(count);

  group.documents.splice(0, 2);
  // A failure on the second page, a well-formed empty list and an object without items: none of
  // them proves that a document is gone.
  const answers = [
    { match: "page=2", status: 500 },
    { match: "page=1", status: 200, body: '{"items":[],"total":0}' },
    { match: "page=1", status: 200, body: '{"detail":"moved"}' },
  ];
  for (const answer of answers) {
    // Used up by one request, so the last reading meets an intact server and drops just the two
    // that were taken away.
    service.switches.push({ ...answer, times: 1 });
    await refresh();
    expect((await list()).items).toHaveLength(count);
  }
  await refresh();
  expect((await list()).items).toHaveLength(count - 2);
});

test("the first page alone tells how far the newest documents are, and nothing of the others", async () => {
  const { refresh, list, group, service, add } = await startLists();
  // With this date they would be removed if the first page were taken for the whole list.
  for (let i = 0; i < 120; i++) add(`Счёт ${i}`, { updated_at: "2025-01-01T00:00:00Z" });
  await refresh();
  const newest = add("Договор");
  newest.jobs = [{ status: "running" }];
  const asked = service.log.length;
  expect(await refresh({ newestOnly: true })).toEqual({ offline: false, changed: true });
  expect(service.log.slice(asked).map(({ path }) => path)).toEqual([expect.stringContaining("page=1")]);
  const { items, processing } = await list();
  expect(items).toHaveLength(group.documents.length);
  expect(processing.jobs).toMatchObject({ [newest.id]: newest.jobs });
});

test("in another order the newest documents get their places, and without any the order isn't asked for", async () => {
  const { refresh, list, group, service, add } = await startLists();
  const sorted = { sortBy: "title", sortOrder: "asc" } as const;
  await refresh();
  // Fails the one request that asks for the order, so the documents are here but their order
  // isn't.
  service.switches.push({ match: "sort_by", times: 1, status: 500 });
  await refresh(sorted);
  // Nothing is new, but the order is still to come.
  await refresh({ ...sorted, newestOnly: true });
  expect((await list(sorted)).serverFilter.ids).not.toBeNull();

  const asked = service.log.length;
  await refresh({ ...sorted, newestOnly: true });
  expect(service.log.slice(asked).map(({ path }) => path)).toEqual([expect.not.stringContaining("sort_by")]);
  const { id } = add("Акт");
  await refresh({ ...sorted, newestOnly: true });
  expect((await list(sorted)).serverFilter.ids?.[0]).toBe(id);

  // It stays where it is.
  Object.assign(group.documents.find((document) => document.id === id) ?? {}, {
    title: "Акт сверки",
    updated_at: new Date().toISOString(),
  });
  expect(await refresh({ ...sorted, newestOnly: true })).toMatchObject({ changed: true });

  // This one arrives through the unsorted reading, so the next has nothing new to see; it must
  // still notice that the order lacks a document, and put it at the front.
  const broughtByOtherList = add("Аванс");
  await refresh();
  await refresh({ ...sorted, newestOnly: true });
  expect((await list(sorted)).serverFilter.ids?.[0]).toBe(broughtByOtherList.id);
});

test("one document that can't be kept takes no other with it", async () => {
  const { refresh, list, group, first, service } = await startLists();
  const items = group.documents.map((document) =>
    document === first ? { ...first, title: null } : document,
  );
  service.switches.push({ status: 200, body: JSON.stringify({ items, total: items.length }) });
  await refresh();
  const others = group.documents.filter((document) => document !== first);
  expect((await list()).serverIds.toSorted()).toEqual(others.map(({ id }) => id).toSorted());
});

test("while a list is read, one more reading follows for all that ask", async () => {
  const { inSales, documentLists, list, service, add } = await startLists();
  const sorted = { sortBy: "title", sortOrder: "asc" } as const;
  const refresh = () => inSales(() => documentLists.refresh(sorted));
  await refresh();
  const asked = service.log.length;
  service.switches.push({ match: "page=1", delayMs: 50, times: 1 });
  const first = refresh();
  // The first reading must be under way before the others ask, and the delay keeps it open. Four
  // calls then cost two requests: the running one and one shared by the three that came during it.
  await expect.poll(() => service.log).toHaveLength(asked + 1);
  const { id } = add("Акт");
  await Promise.all([first, refresh(), refresh(), refresh()]);
  expect(service.log).toHaveLength(asked + 2);
  expect((await list(sorted)).serverFilter.ids).toContain(id);
});

test("documents whose texts are too long for one answer come on shorter pages", async () => {
  const { refresh, list, group, service, add, documentLists, inSales } = await startLists();
  for (let i = 0; i < 120; i++) add(`Счёт ${i}`);
  // One byte more than 64 MiB. Pages of 100 and of 25 both get it, so the reading has to go below
  // 25.
  const tooLong = { status: 200, body: Buffer.alloc(64 * 1024 ** 2 + 1) };
  for (const match of ["limit=100", "limit=25"]) service.switches.push({ ...tooLong, match });
  expect(await refresh({ search: "Счёт" })).toEqual({ offline: false, changed: true });
  expect((await list()).items).toHaveLength(100);
  await refresh();
  expect((await list()).items).toHaveLength(group.documents.length);

  const { id } = add("Только что загружен");
  await inSales(() => documentLists.refreshNewest());
  expect((await list()).serverIds).toContain(id);
});

test("a server that was not reached is left alone until the user asks", async () => {
  const { refresh, dispatch, events, service, list } = await startLists();
  await service.goAway();
  expect(await refresh()).toMatchObject({ offline: true });
  await service.comeBack();
  // The server is back, yet a plain refresh reports offline without a request, and does so before
  // the command returns, so no poll is needed. With `userRefresh` the server is asked again.
  const asked = service.log.length;
  await dispatch("docs.list", { refresh: true });
  expect(events.splice(0)).toMatchObject([{ payload: { offline: true } }]);
  expect(service.log).toHaveLength(asked);
  expect(await refresh({ userRefresh: true })).toMatchObject({ offline: false });
  expect((await list()).items).not.toEqual([]);
});

test("suggestions begin with what is here, and bring what only the server has", async () => {
  const { dispatch, refresh, documents, inSales, add, service, first } = await startLists();
  const here = add("Договор с ёлкой");
  const deleted = add("Договор с дубом");
  await refresh();
  const row = await inSales(() => documents.getByServerId(deleted.id));
  // Deleted here while the server still has it, so the server's hit must be left out of the
  // suggestions.
  await inSales(() => documents.softDelete(row?.id ?? 0));
  const there = add("Договор со сборником");
  const suggest = (query: string) => dispatch("docs.suggest", { query });

  const { items } = await suggest(" договор\u00a0с");
  expect(items.map(({ serverId }) => serverId)).toEqual([here.id, first.id, there.id]);
  // A numeric id means that the suggestion was stored as a row; one that could not be would have
  // an id like `s:5`. That row is what the search below finds with the server gone.
  expect(items[2]?.row).toMatchObject({ id: expect.any(Number), graph_indexed: false });
  await service.goAway();
  expect((await suggest("ДОГОВОР СО")).items).toMatchObject([{ title: there.title }]);
  expect(await suggest("  ")).toEqual({ items: [] });
});

test("a document that is referred to comes alone from the server, unless it is here or gone", async () => {
  const { dispatch, list, add, service, inSales, documents } = await startLists();
  const { id: serverId, title } = add("Только что загружен");
  const find = () => dispatch("docs.findByServerId", { serverId });
  await service.goAway();
  expect(await find()).toBeNull();
  await service.comeBack();
  expect(await find()).toMatchObject({ title, server_id: serverId });
  expect((await list()).serverIds).toEqual([serverId]);

  const asked = service.log.length;
  const row = await find();
  expect(service.log).toHaveLength(asked);
  // A deletion here outweighs the server's copy: the document must not come back by being referred
  // to.
  await inSales(() => documents.softDelete(row?.id ?? 0));
  expect(await find()).toBeNull();
});

test("the documents of all groups are counted here", async () => {
  const { dispatch, refresh, group, service } = await startLists();
  await refresh();
  const asked = service.log.length;
  // No list was read for "logistika", which gets 0 and not a missing key. Names are trimmed and
  // the blank one is dropped.
  const counts = { sales: group.documents.length, logistika: 0 };
  expect(await dispatch("docs.countsByGroup", { groups: ["sales", " logistika ", ""] })).toEqual({ counts });
  expect(service.log).toHaveLength(asked);
});
