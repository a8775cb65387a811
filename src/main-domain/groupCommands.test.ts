/*
 * Checks what becomes of a group's local data when another user signs in to the same group on the
 * same computer: what is still sent, what is forgotten and what is inherited. startAsAnna starts
 * the commands with a test service, signs anna in and adds helpers that write tags and read back
 * who sent them. The tests then put entries into service.switches to make requests slow or fail,
 * and call connectGroup with another account. The last test mixes such steps at random from a seed
 * and compares both sides at the end.
 */
import { existsSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { addDialog } from "../../testing/service/dialogs.ts";
import { startCommands } from "../../testing/startCommands.ts";
import type { ServiceTag } from "../domain/services/client/tags.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";

const password = "korvan-demo";
const anna = { shortName: "sales", email: "anna@example.org", password };
const dmitry = { shortName: "sales", email: "d.sokolov@example.org", password };

async function startAsAnna() {
  const commands = await startCommands();
  const { dispatch, service, withWindowGroup, tags, syncEngine } = commands;
  const group = service.groups.get("sales");
  if (!group) throw new Error("The sample groups have changed");
  await dispatch("loginActive");

  /** Who has sent each new tag. */
  function senders() {
    const sent = service.log.filter(({ method, path }) => method === "POST" && path === "/g/sales/api/tags");
    return sent.map(({ headers, body }) => {
      // The cookie is looked up among the sessions that exist at the moment of the call, not of
      // the request. Once the sessions are cleared, the e-mail of an earlier request is undefined.
      const id = group?.sessions.get(headers.cookie?.split("=")[1] ?? "");
      const tag: ServiceTag = JSON.parse(body);
      return { tag: tag.name, email: group?.users.find((user) => user.id === id)?.email };
    });
  }

  return {
    ...commands,
    group,
    senders,
    // Goes to the local tags and not through a command, so the tag waits there until something
    // pushes it.
    write: (name: string) => withWindowGroup("sales", () => tags.create({ name })),
    localTags: async () => (await withWindowGroup("sales", tags.getAll)).map(({ name }) => name),
    // connectGroup starts its sync without waiting for it, so the lists may be compared only after
    // this.
    settled: () => expect.poll(() => syncEngine.isSyncing, { timeout: 20_000 }).toBe(false),
  };
}

test("another user gets the group without what the one before has there, and what waited went out in her name", async () => {
  const { dispatch, group, write, senders, settled, ...commands } = await startAsAnna();
  const { dialogs, notifications, groupCredentials, events, withWindowGroup, workingCopies } = commands;
  const { preferences } = commands;
  // One choice in each of two groups, to show that only those of the group that changes hands are
  // forgotten.
  await preferences.setAutoPlayTtsForDialog("sales:1", true);
  await preferences.setAutoPlayTtsForDialog("logistika:1", true);
  const [dialog] = group.dialogs;
  // Only this dialog is closed to others, so it is the one that must be absent after the next
  // user's sync.
  if (dialog) dialog.access_level = "invitation_only";
  await dispatch("sync.now");
  const dialogTitles = async () =>
    (await withWindowGroup("sales", () => dialogs.getAll())).map(({ title }) => title);
  const hers = await dialogTitles();
  const copy = await withWindowGroup("sales", () => workingCopies.write(1, Buffer.from("%PDF-")));
  await notifications.insert({ body: JSON.stringify({ message: "Ответ готов", group: "sales" }) });
  const { added_at } = (await groupCredentials.get("sales")) ?? {};
  await write("Скидки");

  // The sign-in is tried before anything is cleared, so a wrong password leaves the data as they
  // were.
  await expect(dispatch("connectGroup", { ...dmitry, password: "forgotten" })).rejects.toThrow("Неверный");
  expect(await dialogTitles()).toEqual(hers);

  await dispatch("connectGroup", dmitry);
  // Without forgetsUnsent the waiting work is pushed first, while the stored connection is still
  // anna's.
  expect(senders()).toEqual([{ tag: "Скидки", email: anna.email }]);
  expect([await notifications.list(), existsSync(copy)]).toEqual([[], false]);
  expect((await preferences.load()).autoPlayTtsByDialog).toEqual({ "logistika:1": true });
  expect(events).toContainEqual({ kind: "user-replaced", payload: { group: "sales" }, group: null });
  expect((await groupCredentials.get("sales"))?.added_at).not.toBe(added_at);
  // The note stays in the preferences until the windows confirm that they have removed their part;
  // with an empty list authStatus leaves the member out.
  expect(await dispatch("authStatus")).toMatchObject({ replacedUsersOf: ["sales"] });
  await dispatch("forgotReplacedUsers", ["sales"]);
  expect(await dispatch("authStatus")).not.toHaveProperty("replacedUsersOf");
  await settled();
  expect(await dialogTitles()).toEqual(hers.filter((title) => title !== dialog?.title));
});

test("what can't be sent is lost only once the user has agreed", async () => {
  const { dispatch, write, localTags, senders, service, groupCredentials, settled } = await startAsAnna();
  await write("Скидки");
  // With no "times" this holds until the switches are emptied. The push before the takeover fails,
  // the tag still counts as unsent, and connectGroup throws before it has removed or replaced
  // anything.
  service.switches.push({ match: "POST /g/sales/api/tags", status: 503 });
  await expect(dispatch("connectGroup", dmitry)).rejects.toMatchObject({
    name: "UnsentWorkError",
    message: expect.stringContaining("вместо anna@example.org"),
  });
  expect(await localTags()).toContain("Скидки");
  expect(await groupCredentials.get("sales")).toMatchObject({ email: anna.email });

  service.switches.length = 0;
  // The server would accept the tag again by now, so an unchanged count shows that forgetsUnsent
  // skips the sending altogether.
  const sent = senders().length;
  await dispatch("connectGroup", { ...dmitry, forgetsUnsent: true });
  await settled();
  expect(await localTags()).not.toContain("Скидки");
  expect(senders()).toHaveLength(sent);
  // Nothing waits in the database this time: a draft that a window reports for this very group is
  // enough to refuse.
  const drafts = dispatch("connectGroup", { ...anna, draftsIn: ["logistika", "sales"] });
  await expect(drafts).rejects.toMatchObject({ name: "UnsentWorkError" });
});

test("what still runs for the user before neither comes to the next one nor goes on in his name", async () => {
  const { dispatch, service, write, senders, settled, group, ...commands } = await startAsAnna();
  const { withWindowGroup, dialogs, dialogSync, tagSync, documentLists, events } = commands;
  for (const dialog of group.dialogs) dialog.access_level = "invitation_only";
  await dispatch("sync.now");
  const [dialog] = await withWindowGroup("sales", () => dialogs.getAll());
  // The answer begins, pauses for five seconds and is stored only then, so it is still under way
  // when the user changes.
  group.scripts.push(async (job) => {
    job.send({ type: "content", text: "Скидка" });
    await job.wait(5000);
    job.store("Скидка 7 %");
  });
  await dispatch("chat.send", { dialogId: dialog?.id ?? 0, text: "Какая скидка у «Севера»?" });
  await expect.poll(() => events.map(({ kind }) => kind)).toContain("token");
  await write("Скидки");
  // Each request is held back so that its answer can come after the change of user. The 401
  // matters most: if the push were repeated with the sign-in stored by then, anna's tag would go
  // out in the name of dmitry.
  service.switches.push(
    { match: "GET /g/sales/api/v1/dialogs?", times: 1, delayMs: 3000 },
    { match: "POST /g/sales/api/tags", times: 1, delayMs: 3000, status: 401 },
    { match: "GET /g/sales/api/documents", times: 1, delayMs: 6000 },
  );
  const readDocuments = () => withWindowGroup("sales", () => documentLists.refresh({}));
  const running = withWindowGroup("sales", () => [dialogSync.pull(), tagSync.push(), readDocuments()]);
  // The change of user must not begin before the tag has reached the service, or there would be no
  // push to interrupt.
  await expect.poll(() => senders()).toHaveLength(1);
  // It waits for the first one, and the next user for neither.
  running.push(readDocuments());
  await dispatch("connectGroup", { ...dmitry, forgetsUnsent: true });
  await readDocuments();
  await settled();
  // What the takeover itself announced is dropped here, so the last check sees only events that
  // the old work causes afterwards.
  events.length = 0;
  await Promise.allSettled(running);
  expect(await withWindowGroup("sales", () => dialogs.getAll())).toEqual([]);
  expect(senders()).toEqual([{ tag: "Скидки", email: anna.email }]);
  expect(await dispatch("chat.isBusy")).toBe(false);
  // She finds it there.
  const answers = () => group.dialogs.flatMap(({ messages }) => messages.map(({ content }) => content));
  await expect.poll(answers, { timeout: 10_000 }).toContain("Скидка 7 %");
  expect(events).toEqual([]);
});

test("the next user keeps which tags the group's rows have, as far as that was sent and he may see them", async () => {
  const { dispatch, service, group, settled, withWindowGroup, ...commands } = await startAsAnna();
  const { tags, articles, conferences, inheritedLinks } = commands;
  await dispatch("sync.now");

  const idOf = async (name: string) =>
    (await withWindowGroup("sales", tags.getAll)).find((tag) => tag.name === name)?.id ?? 0;
  // Makes the second tag the only parent of the first, through the same command as the windows.
  const putBelow = async (name: string, parent: string) =>
    dispatch("tags.save", { id: await idOf(name), parentIds: [await idOf(parent)] });
  /** All that the lists show of them. */
  const links = () =>
    withWindowGroup("sales", async () => {
      // Each link is written as "row: tag", and the list is sorted at the end so that the order of
      // the tables doesn't matter.
      const found: string[] = [];
      for (const { id, name } of await tags.getAll())
        for (const parent of await tags.getParents(id)) found.push(`${name}: ${parent.name}`);
      for (const { id, title } of await articles.getAll())
        for (const tag of await articles.getTags(id)) found.push(`${title}: ${tag.name}`);
      for (const { id, title } of await conferences.getAll())
        for (const tag of await conferences.getTags(id)) found.push(`${title}: ${tag.name}`);
      return found.toSorted();
    });

  await putBelow("Цены", "Регламенты");
  await putBelow("Клиенты", "Отчёты");
  await dispatch("articles.save", { fields: { title: "Скидки" }, tagIds: [await idOf("Цены")] });
  const secret = { title: "Об увольнениях", access_level: "invitation_only" } as const;
  await dispatch("conf.save", { fields: secret, tagIds: [await idOf("Цены")] });
  await settled();
  await dispatch("sync.now");
  const sent = ["Клиенты: Отчёты", "Об увольнениях: Цены", "Скидки: Цены", "Цены: Регламенты"];
  expect(await links()).toEqual(sent);

  // The link made next stays unsent, so it must not be passed on to the next user.
  service.switches.push({ match: "POST /g/sales/api/tags", status: 503 });
  await putBelow("Поставка", "Договоры");
  // Meanwhile a colleague tidies up.
  group.tags = group.tags.filter(({ name }) => name !== "Отчёты");
  // The articles can't be read during the takeover, so the link of an article has to wait for its
  // row.
  service.switches.push({ match: "GET /g/sales/api/articles", status: 503 });
  await dispatch("connectGroup", { ...dmitry, forgetsUnsent: true });
  await settled();
  // Of five links one is shown. "Отчёты" is gone from the server, the article hasn't arrived, the
  // conference is closed to dmitry, and the link of "Поставка" was never sent.
  expect(await links()).toEqual(["Цены: Регламенты"]);
  const [tree, ofArticles, ofConferences] = await withWindowGroup("sales", () => inheritedLinks.getSent());
  // The article's link is kept although its row is missing, while the conference's is dropped.
  expect([tree, ofArticles, ofConferences].map((kind) => kind?.pairs.length)).toEqual([1, 1, 0]);

  service.switches.length = 0;
  await dispatch("connectGroup", anna);
  await settled();
  // Now the article has come and its link shows again. The conference's link was dropped under
  // dmitry, so anna doesn't get it back.
  expect(await links()).toEqual(["Скидки: Цены", "Цены: Регламенты"]);
});

// Either the id or the e-mail is enough to recognise the user; the data are replaced only when
// neither matches. A changed password plays no part.
test.each([
  { who: "with a new e-mail", change: { email: "anna.belova@example.org" }, stored: {}, stays: true },
  { who: "with a new password", change: { password: "harbour-270" }, stored: {}, stays: true },
  { who: "whose id nobody has stored", change: {}, stored: { user_id_on_server: null }, stays: true },
  {
    who: "of whom neither is known",
    change: { email: "anna.belova@example.org" },
    stored: { user_id_on_server: null },
    stays: false,
  },
])("the data of the same user $who: $stays", async ({ change, stored, stays }) => {
  const { dispatch, write, group, service, localTags, groupCredentials } = await startAsAnna();
  await groupCredentials.update("sales", stored);
  const account = { ...anna, ...change };
  Object.assign(group.users[0] ?? {}, { email: account.email });
  group.passwords.set(1, account.password);
  // The tag can't reach the server, so if it is still here afterwards, the local data were kept
  // and not fetched again.
  service.switches.push({ match: "POST /g/sales/api/tags", status: 503 });
  await write("Скидки");
  await dispatch("connectGroup", { ...account, forgetsUnsent: true });
  expect((await localTags()).includes("Скидки")).toBe(stays);
});

test("data that have lost their connection wait for their own user", async () => {
  const { dispatch, write, localTags, groupCredentials } = await startAsAnna();
  await dispatch("switchGroup", "sales");
  await write("Скидки");
  await groupCredentials.delete("sales");
  // Without the stored connection findGroup has no server to take over and would fall back to the
  // default one, so the address comes from another sample group.
  const link = (await groupCredentials.get("logistika"))?.base_url;
  await expect(dispatch("connectGroup", { ...dmitry, baseUrl: link })).rejects.toThrow(
    "другого пользователя",
  );
  await dispatch("connectGroup", { ...anna, baseUrl: link });
  expect(await localTags()).toContain("Скидки");

  await groupCredentials.delete("sales");
  await dispatch("connectGroup", { ...dmitry, baseUrl: link, forgetsUnsent: true });
  expect(await localTags()).not.toContain("Скидки");
});

test("two users take turns, on a bad line and in the midst of syncs, and never get or send what is the other's", async () => {
  const { dispatch, write, senders, localTags, group, service, ...commands } = await startAsAnna();
  const { withWindowGroup, dialogs, tags, inheritedLinks } = commands;
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Set the seed in the environment to replay a run; otherwise it is 32.
  const random = randomFrom(Number(process.env.KORVAN_TEST_SEED ?? 32));
  // Who wrote each tag, and whether a user has agreed to lose it. Both are needed at the end to
  // tell a loss from a choice.
  const written = new Map<string, { email: string; isGivenUp: boolean }>();
  addDialog(group, { title: "Скидка для «Севера»", user_id: 2 });
  for (const dialog of group.dialogs) dialog.access_level = "invitation_only";
  let user = anna;
  /** By the uuids of both tags. */
  const sentLinks = async () =>
    (await withWindowGroup("sales", () => inheritedLinks.getSent())).flatMap(({ pairs }) => pairs);
  // Links that had been sent when a change of user was tried. They must still be there at the end,
  // whoever is signed in.
  const inherited = new Set<string>();

  const acts = {
    async write() {
      const name = `Тег ${written.size}`;
      await write(name);
      written.set(name, { email: user.email, isGivenUp: false });
    },
    async link() {
      const all = await withWindowGroup("sales", tags.getAll);
      // With an empty list both ids become 0, and as equal ids are skipped, no tag is put below
      // itself either.
      const [tag, parent] = [all[random(all.length)]?.id ?? 0, all[random(all.length)]?.id ?? 0];
      if (tag !== parent) await withWindowGroup("sales", () => tags.addParent(tag, parent));
    },
    // This and the next two acts are started without waiting, and their failures are swallowed, so
    // that later steps fall into the midst of them.
    sync: () => void dispatch("sync.now").catch(() => {}),
    list: () => void dispatch("tags.list", { refresh: true }).catch(() => {}),
    dialogs: () => void dispatch("chat.getDialogs", { refresh: true } as never).catch(() => {}),
    delay: () => void service.switches.push({ match: "/g/sales/api", times: 3, delayMs: random(300) }),
    fail: () => void service.switches.push({ match: "/g/sales/api", times: 2, status: 503 }),
    endSession: () => group.sessions.clear(),
    async change() {
      const next = user === anna ? dmitry : anna;
      for (const link of await sentLinks()) inherited.add(link);
      // Drawn before anything is asked, or what comes next would hang on who was quicker.
      const staysWhenRefused = random(2) === 1;
      // A refusal is allowed only because of unsent work. Then the draw decides whether the user
      // stays or signs in anyway, and in that case the tags that haven't arrived are marked as
      // given up.
      try {
        await dispatch("connectGroup", next);
      } catch (error) {
        expect(errorMessage(error)).toContain("ещё не отправлено");
        if (staysWhenRefused) return;
        await dispatch("connectGroup", { ...next, forgetsUnsent: true });
        const arrived = group.tags.map(({ name }) => name);
        for (const [name, tag] of written) if (!arrived.includes(name)) tag.isGivenUp = true;
      }
      user = next;
    },
  };
  // Without tags there would be none to link.
  await dispatch("sync.now");
  const choices = Object.values(acts);
  for (let step = 0; step < 60; step++) await choices[random(choices.length)]?.();

  // Delays and failures left over from the random steps would otherwise spoil the final sync.
  service.switches.length = 0;
  // Until those that still wait for their turn have passed.
  const sync = async () => (await dispatch("sync.now")).result;
  await expect.poll(sync, { timeout: 20_000 }).toMatchObject({ error: null });
  // The tag is part of both sides so that a failed comparison names it.
  for (const { tag, email } of senders()) {
    // A session that has ended tells nobody.
    if (email) expect([tag, email]).toEqual([tag, written.get(tag)?.email]);
  }
  const arrived = group.tags.map(({ name }) => name);
  const lost = [...written].filter(([name, { isGivenUp }]) => !isGivenUp && !arrived.includes(name));
  expect(lost).toEqual([]);
  expect((await localTags()).toSorted()).toEqual(arrived.toSorted());
  const uuidOf = (id: number) => group.tags.find((tag) => tag.id === id)?.uuid;
  // The service links by number, the local pairs hold uuids as JSON text; both must have the same
  // form to be compared.
  const onServer = group.tagLinks
    .filter(({ kind }) => kind === "tags")
    .map(({ id, tagId }) => JSON.stringify([uuidOf(id), uuidOf(tagId)]));
  const links = new Set(await sentLinks());
  // Two rules at once: no inherited link has been lost, and none counts as sent that the server
  // doesn't have.
  expect([[...inherited].filter((link) => !links.has(link)), links.difference(new Set(onServer))]).toEqual([
    [],
    new Set(),
  ]);
  const own = group.users.find(({ email }) => email === user.email);
  for (const { uuid, title } of await withWindowGroup("sales", () => dialogs.getAll())) {
    const dialog = group.dialogs.find((dialog) => dialog.uuid === uuid);
    // Private to somebody else: open only by invitation and owned by another than the user signed
    // in last.
    const isPrivate = dialog?.access_level === "invitation_only" && dialog.user_id !== own?.id;
    expect([title, isPrivate]).toEqual([title, false]);
  }
});

/** The same history for the same seed. */
function randomFrom(seed: number) {
  let state = seed;
  return (below: number) => {
    // Math.imul keeps the product within 32 bits and the mask keeps the state from 0 to
    // 0x7fffffff, so the quotient stays below 1 and the result below the limit. Seed 32 gives the
    // state 952761817, a quotient of about 0.4437, and so 3 out of 9 choices.
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
    return Math.floor((state / 0x80000000) * below);
  };
}
