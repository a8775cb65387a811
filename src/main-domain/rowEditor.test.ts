/*
 * Checks that saving a form doesn't replace what others wrote unseen, and that a slow or absent
 * server doesn't hold it up for long. `startEditing` starts the commands, syncs, and pairs the
 * first local row of a kind with its row in the simulated service. Changing that server row
 * directly plays the colleague. The tests then save with the `seen` state of the form, and look at
 * the answer, the server's row, the events or the time taken.
 */
import { setTimeout } from "node:timers/promises";
import { expect, test } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";

type Domain = Awaited<ReturnType<typeof startCommands>>;

/** The first row of each kind here, how a form saves it, and the same row on the server with the name of its text there. */
const kinds = {
  async article({ dispatch, service }: Domain) {
    const [row] = await dispatch("articles.list");
    const save = (fields: object, seen?: object) =>
      dispatch("articles.save", { id: row?.id, fields, seen, tagIds: null });
    // An article's text is `content` on the server but `description` here, so the name differs
    // depending on the side that a test looks at.
    return { row, save, rows: service.groups.get("sales")?.articles, name: "title", text: "content" };
  },
  async tag({ dispatch, service, syncEngine }: Domain) {
    const [row] = await dispatch("tags.list");
    const save = async (fields: object, seen?: object) => {
      // A change during a sync waits for the next one.
      await expect.poll(() => syncEngine.isSyncing).toBe(false);
      // This command takes the fields beside the id, not under `fields` as the other kinds do.
      return dispatch("tags.save", { id: row?.id, ...fields, seen, parentIds: null });
    };
    return { row, save, rows: service.groups.get("sales")?.tags, name: "name", text: "description" };
  },
  async conference({ dispatch, service }: Domain) {
    const [row] = await dispatch("conf.list");
    const save = (fields: object, seen?: object) =>
      dispatch("conf.save", { id: row?.id, fields, seen, tagIds: null });
    return { row, save, rows: service.groups.get("sales")?.conferences, name: "title", text: "description" };
  },
  async document({ dispatch, service }: Domain) {
    const [row] = (await dispatch("docs.list")).items;
    // The 0 never goes out: without a row `startEditing` throws before a test gets hold of `save`.
    const save = (fields: object, seen?: object) =>
      dispatch("docs.update", { id: row?.id ?? 0, fields, seen });
    return { row, save, rows: service.groups.get("sales")?.documents, name: "title", text: "description" };
  },
};

async function startEditing(kind: keyof typeof kinds) {
  const domain = await startCommands();
  // Must come before the lists are read, since the row is matched with the server's by its
  // `server_id`.
  await domain.dispatch("tags.sync");
  const { row, save, rows, name, text } = await kinds[kind](domain);
  // This is the service's own object and no copy, so a test can change it and later see in it what
  // a save has sent.
  const onServer = (rows as { id: number }[] | undefined)?.find(({ id }) => id === row?.server_id);
  if (!row || !onServer) throw new Error("The sample groups have changed");
  /** A colleague does it, later than all that was done here. */
  const change = (fields: object) =>
    Object.assign(onServer, fields, { updated_at: new Date(Date.now() + 1000).toISOString() });
  return { ...domain, row, onServer, save, change, name, text };
}

test.each(Object.keys(kinds) as (keyof typeof kinds)[])(
  "a form of a(n) %s changes what the user has changed, and replaces nothing that he hasn't seen",
  async (kind) => {
    const { row, onServer, save, change, name, text } = await startEditing(kind);
    // The colleague changes the text and the user the name. The fields don't overlap, so both
    // changes must survive.
    change({ [text]: "Правка коллеги" });
    await save({ [name]: "Исправлено" }, row);
    // Polled, because the change may reach the server after the command has answered.
    await expect.poll(() => onServer).toMatchObject({ [name]: "Исправлено", [text]: "Правка коллеги" });

    change({ [name]: "Название коллеги" });
    // `row` still has the name from the start, so the colleague's name is neither what the user
    // saw nor what he wants, and the save is refused.
    const answer = await save({ [name]: "Моё название" }, row);
    expect(answer).toMatchObject({ unseen: { [name]: "Название коллеги" } });
    expect(onServer).toMatchObject({ [name]: "Название коллеги" });
    // Now the form knows the colleague's name, and the same save goes through.
    await save({ [name]: "Моё название" }, { ...row, [name]: "Название коллеги" });
    await expect.poll(() => onServer).toMatchObject({ [name]: "Моё название", [text]: "Правка коллеги" });
  },
);

test("a slow server is waited for, so that a colleague's text is not replaced; one that is away is not", async () => {
  const { service, events, row, save, change } = await startEditing("article");
  // Replaces the rule at the start of the list, if there is one, so an unused delay doesn't pile
  // up with the next.
  const answerAfter = (delayMs: number) =>
    service.switches.splice(0, 1, { match: "/api/articles", times: 1, delayMs });
  change({ title: "Название коллеги" });
  // Below the 6000 ms that `rowEditor` waits, so the colleague's title still arrives in time.
  answerAfter(4500);
  const isUnseen = { unseen: { title: "Название коллеги" } };
  expect(await save({ title: "Моё название" }, row)).toMatchObject(isUnseen);

  await service.goAway();
  events.length = 0;
  const begin = performance.now();
  // The refusal needs no server this time: the save before has already brought the colleague's
  // title into the local row.
  expect(await save({ title: "Моё название" }, row)).toMatchObject(isUnseen);
  expect(performance.now() - begin).toBeLessThan(1000);
  // The lists have something to read, but nobody has reached the server.
  expect(events).toEqual([{ kind: "articles-updated", payload: {}, group: "sales" }]);

  await service.comeBack();
  change({ title: "Новее" });
  // Also below the shorter patience of 3000 ms that holds during an offline cooldown.
  answerAfter(2000);
  expect(await save({ title: "Моё название" }, row)).toMatchObject({ unseen: { title: "Новее" } });
});

test("a form shows a colleague's text also in a row that waits to be sent and was touched since", async () => {
  const { articles, withWindowGroup, row, onServer, save } = await startEditing("article");
  const inSales = <Result>(task: () => Promise<Result>) => withWindowGroup("sales", task);
  await inSales(() => articles.update(row.id, { title: "Без связи" }));
  // The pauses keep the times apart: own title, then the colleague's edit, then own status. The
  // local row is thus the one touched last, and its time alone would hide the colleague's text.
  await setTimeout(5);
  const theirs = { title: "Название коллеги", content: "Правка коллеги" };
  Object.assign(onServer, theirs, { updated_at: new Date().toISOString() });
  await setTimeout(5);
  await inSales(() => articles.update(row.id, { status: "archived" }));

  const seen = await inSales(() => articles.getById(row.id));
  // The form was opened on the local row, so it has seen "Без связи" but not what the colleague
  // wrote.
  const answer = await save({ title: "Моё название", description: "Мой текст" }, seen ?? {});
  expect(answer).toMatchObject({ unseen: { title: theirs.title, description: theirs.content } });
  expect(onServer).toMatchObject(theirs);
});

test("a server that doesn't answer holds a save up only for a moment", async () => {
  const { dispatch, service, row, save } = await startEditing("article");
  // Without `times` the delay isn't limited to one request, and it is far longer than the patience
  // of 6000 ms; the limit below leaves some room above that.
  service.switches.push({ match: "/api/articles", delayMs: 60_000 });
  const begin = performance.now();
  await save({ title: "Без связи" }, row);
  expect(performance.now() - begin).toBeLessThan(10_000);
  expect(await dispatch("articles.list", { search: "Без связи" })).toHaveLength(1);
  // Another window still shows the old title.
  const answer = await save({ title: "Другое окно" }, row);
  // Found without the server: the local title is neither the one in `row` nor the one wanted now.
  expect(answer).toMatchObject({ unseen: { title: "Без связи" } });
});

test("a colleague's text that a save couldn't see, since its look at the server failed, is kept as a draft", async () => {
  const { service, row, onServer, save } = await startEditing("article");
  Object.assign(onServer, { content: "Правка коллеги", updated_at: new Date().toISOString() });
  await setTimeout(5);
  // Just one request fails, the look before the save. Sending can succeed afterwards and meet the
  // colleague's text there.
  service.switches.push({ match: "/api/articles", times: 1, fault: "drop-in-header" });
  expect(await save({ description: "Моя правка" }, row)).toEqual({ id: row.id });
  // Collects the texts of all articles on the server, as the two versions end up in separate
  // articles.
  const texts = () => service.groups.get("sales")?.articles.map(({ content }) => content);
  await expect.poll(texts).toEqual(expect.arrayContaining(["Моя правка", "Правка коллеги"]));
});
