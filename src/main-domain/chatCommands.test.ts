/*
 * Runs the chat commands through `dispatch` against a scripted service and compares three things:
 * what a command returns, what the service holds, and what the local database keeps. Most tests
 * begin with `startPulled`, which pulls the sales group, then change the service's data directly,
 * so that only the command under test can bring the change here. Entries in `service.switches`
 * delay, refuse or cut off matching requests, `service.log` shows which requests were made, and
 * `events` shows what the windows were told.
 */
import { expect, test } from "vitest";
import { addDialog, addMessage } from "../../testing/service/dialogs.ts";
import { startCommands } from "../../testing/startCommands.ts";

/**
 * The part of an answer that arrives before its stream dies. A stored answer that starts with this
 * text is the same answer; one that starts otherwise belongs to another question.
 */
const BEGINNING = "Поставщик обязан привезти товар за семь дней со дня";
const MINUTE_MS = 60_000;
/**
 * A negative number gives a time in the future: `ago(-55)` is 55 minutes from now.
 */
const ago = (minutes: number) => new Date(Date.now() - minutes * MINUTE_MS).toISOString();

/** The sales group with its dialogs here, the first of them being Anna's. */
async function startPulled() {
  const domain = await startCommands();
  const { service, dialogs, dialogSync, withWindowGroup } = domain;
  const sales = service.groups.get("sales");
  const onServer = sales?.dialogs[0];
  if (!sales || !onServer) throw new Error("The sample groups have changed");
  // Services that are called directly need a group around them, as no command chooses one for
  // them.
  const inSales = <Result>(task: () => Promise<Result>) => withWindowGroup("sales", task);
  await inSales(dialogSync.pull);
  // The dialog's id here is not the one on the server, so the uuid links the two.
  const dialogId = (await inSales(() => dialogs.getByUuid(onServer.uuid)))?.id ?? 0;
  return { ...domain, sales, onServer, dialogId, inSales };
}

test("an opened dialog has what was written elsewhere; without its server it is as it was here", async () => {
  const { dispatch, sales, service, onServer, dialogId, events } = await startPulled();
  // Added after the pull, so it can reach the result only if opening the dialog asks the server.
  addMessage(sales, onServer, { role: "user", content: "А по качеству?" });
  onServer.title = "Приёмка";
  const open = () => dispatch("chat.getMessages", { dialogId });
  const opened = await open();
  expect(opened).toMatchObject({ dialog: { title: "Приёмка" }, resumable: false });
  expect(opened.messages.map(({ content }) => content)).toEqual(
    onServer.messages.map(({ content }) => content),
  );
  // A new message and a new title together are announced once, not once for each.
  expect(events.filter(({ kind }) => kind === "dialogs-updated")).toHaveLength(1);

  await service.goAway();
  const { messages } = opened;
  const failure = expect.stringContaining("Нет соединения");
  expect(await open()).toMatchObject({ messages, failure });
  await service.comeBack();
  // For a minute nobody waits for it, unless he wants to.
  const asked = service.log.length;
  // The server is back, yet the earlier failure is still reported and the log has not grown: the
  // answer came from here alone.
  expect(await open()).toMatchObject({ messages, failure });
  expect(service.log).toHaveLength(asked);
  // `userAction` overrides that wait, which shows as exactly one more request.
  await dispatch("chat.getMessages", { dialogId, userAction: true });
  expect(service.log).toHaveLength(asked + 1);
  expect(await dispatch("chat.getMessages", { dialogId: 999 })).toEqual({
    dialog: null,
    messages: [],
    resumable: false,
  });
  // Whoever has just created one there has reached the server.
  const created = await dispatch("chat.createDialog");
  // Creating a dialog ends the wait early: opening it reports no failure, though the minute has
  // not passed.
  expect(await dispatch("chat.getMessages", { dialogId: created })).toMatchObject({ failure: undefined });
});

const LIST = "GET /g/sales/api/v1/dialogs?";
const PROFILE = "GET /g/sales/auth/profile";

// A refusal alone does not remove the local copy. It goes only when the list and the profile still
// answer and the dialog belongs to somebody else; rows without `ownerId` get owner 2, while the
// user is 1.
test.each([
  { when: "its owner has kept it for himself", stays: false },
  { when: "it was deleted", isDeleted: true, stays: false },
  { when: "a gateway refuses the list, too", failing: LIST, stays: true },
  { when: "a gateway refuses the profile, too", failing: PROFILE, stays: true },
  { when: "the session had ended", hasEnded: true, stays: true },
  { when: "it is the user's own, and the server has lost it", ownerId: 1, isDeleted: true, stays: true },
])("a dialog that is refused stays here: $stays, when $when", async (situation) => {
  const { ownerId = 2, isDeleted, failing, hasEnded, stays } = situation;
  const { dispatch, sales, service, inSales, dialogSync, dialogs, events } = await startPulled();
  const refused = addDialog(sales, { user_id: ownerId, title: "Оклады" });
  addMessage(sales, refused, { role: "user", content: "Сколько получает Пётр?" });
  await inSales(dialogSync.pull);
  const { id: dialogId = 0 } = (await inSales(() => dialogs.getByUuid(refused.uuid))) ?? {};

  if (isDeleted) sales.dialogs.splice(sales.dialogs.indexOf(refused), 1);
  else refused.access_level = "invitation_only";
  if (failing) service.switches.push({ match: failing, status: 403 });
  // The dialog is refused with the same 403 as a withdrawn one, but with the sessions cleared the
  // refusal says nothing about access, so the copy must stay.
  if (hasEnded) {
    service.switches.push({ match: `GET /g/sales/api/v1/dialogs/${refused.id}`, status: 403 });
    sales.sessions.clear();
  }
  // Drops the events of the pulls above, so that the check at the end sees only what opening the
  // dialog caused.
  events.length = 0;
  const opened = await dispatch("chat.getMessages", { dialogId });
  expect(opened.messages.map(({ content }) => content)).toEqual(stays ? ["Сколько получает Пётр?"] : []);
  expect(opened.dialog !== null).toBe(stays);
  expect(events.some(({ kind }) => kind === "dialogs-updated")).toBe(!stays);
});

test("a dialog that is withdrawn shows nothing more, though a full disk keeps it from being deleted", async () => {
  const { dispatch, sales, inSales, dialogSync, dialogs, database } = await startPulled();
  const withdrawn = addDialog(sales, { user_id: 2, title: "Оклады" });
  addMessage(sales, withdrawn, { role: "user", content: "Сколько получает Пётр?" });
  await inSales(dialogSync.pull);
  const { id: dialogId = 0 } = (await inSales(() => dialogs.getByUuid(withdrawn.uuid))) ?? {};
  withdrawn.access_level = "invitation_only";
  // Like a full disk, it takes no change.
  await inSales(async () => (await database.groupDb()).execAsync("PRAGMA query_only = ON"));
  expect(await dispatch("chat.getMessages", { dialogId })).toMatchObject({ dialog: null, messages: [] });
});

// A question 20 minutes old is still waited for and one of 31 is not, unless its job is paused; an
// answer or a later question ends the wait even then or earlier. In the two clock rows the
// server's time is off by an hour (65 or -55 against 5), and the time of the local row decides: 5
// minutes, so it is waited for.
test.each([
  { question: "of a while ago", minutes: 20, resumable: true },
  { question: "that is too old", minutes: 31, resumable: false },
  { question: "that is too old, but paused", minutes: 31, paused: true, resumable: true },
  { question: "that was answered", minutes: 20, answered: true, resumable: false },
  { question: "that was answered while paused", minutes: 5, paused: true, answered: true, resumable: false },
  { question: "before one that was asked elsewhere", minutes: 20, askedAgain: true, resumable: false },
  { question: "from here, where the clock is fast", minutes: 65, minutesHere: 5, resumable: true },
  { question: "from here, where the clock is slow", minutes: -55, minutesHere: 5, resumable: true },
])("an answer to a question $question is waited for: $resumable", async (situation) => {
  const { minutes, minutesHere, paused, answered, askedAgain, resumable } = situation;
  const { dispatch, sales, onServer, dialogId, inSales, activeJobs, messages } = await startPulled();
  const question = { role: "user", content: "Срок?" } as const;
  const { id, uuid, created } = addMessage(sales, onServer, { ...question, created: ago(minutes) });
  if (minutesHere) {
    // Takes the uuid and server id of the service's message, so that both are one question with
    // two different times.
    const here = { dialogId, dialogUuid: onServer.uuid, uuid, serverId: id, createdAt: ago(minutesHere) };
    await inSales(() => messages.add({ ...question, ...here }));
  }
  if (answered) addMessage(sales, onServer, { role: "assistant", content: "Семь дней" });
  if (askedAgain) addMessage(sales, onServer, { role: "user", content: "А по качеству?" });
  await inSales(async () => {
    const job = { jobId: "j1", label: "Соединение", askedAt: created ?? null };
    // The job is filed under the server's id of the dialog, not the local `dialogId`, and carries
    // the server's time of the question.
    await activeJobs.setActiveJob(onServer.id, job);
    if (paused) await activeJobs.setActiveJobPaused(onServer.id, "Семь", "j1");
  });
  expect(await dispatch("chat.getMessages", { dialogId })).toMatchObject({ resumable });
  if (answered) expect(onServer.messages.at(-1)).toMatchObject({ content: "Семь дней" });
});

// Both rows end with an answer on the server, so its mere presence does not settle the matter. The
// first continues the streamed beginning and finishes the job; the second does not, so the wait
// goes on.
test.each([
  { read: "the whole of it", stored: `${BEGINNING} оплаты.`, isOver: true },
  {
    read: "the answer to a colleague, whose question was the first",
    stored: "На складе пусто.",
    isOver: false,
  },
])("an answer whose stream has died goes on to be waited for until somebody reads $read", async (row) => {
  const { dispatch, sales, onServer, dialogId, events } = await startPulled();
  addMessage(sales, onServer, { role: "user", content: "Что на складе?", created: ago(9) });
  // Sends one piece and then holds the job for a minute, longer than the test needs, so the stream
  // never delivers the end itself.
  sales.scripts.push(async (job) => {
    job.send({ type: "content", text: BEGINNING });
    await job.wait(60_000);
  });
  const kinds = () => events.map(({ kind }) => kind);
  await dispatch("chat.send", { dialogId, text: "Срок?" });
  // The beginning must have arrived here before the stored answer appears, as there would be
  // nothing to compare it with.
  await expect.poll(kinds).toContain("token");
  addMessage(sales, onServer, { role: "assistant", content: row.stored });

  const opened = await dispatch("chat.getMessages", { dialogId });
  expect(opened.resumable).toBe(!row.isOver);
  expect(opened.messages.map(({ content }) => content).slice(-2)).toEqual(["Срок?", row.stored]);
  expect(kinds().includes("done")).toBe(row.isOver);
  // In the second row the answer is still being waited for, so it is stopped before the test ends.
  await dispatch("chat.stop", { dialogId });
});

test("a sent question can be changed, and stays so after the next pull", async () => {
  const { dispatch, service, onServer, dialogId, inSales, dialogSync, messages } = await startPulled();
  const [question, answer] = await inSales(() => messages.getByDialog(dialogId));
  const unsent = { dialogId, dialogUuid: onServer.uuid, role: "user", content: "Цена?" } as const;
  const { id: unsentId } = await inSales(() => messages.add(unsent));
  const edit = (messageId = 0, content = "Новый текст") =>
    dispatch("chat.editMessage", { dialogId, messageId, content });

  await expect(edit(question?.id, "  ")).rejects.toThrow("Текст не может быть пустым");
  await expect(edit(999)).rejects.toThrow("Сообщение не найдено");
  await expect(edit(answer?.id)).rejects.toThrow("Изменить можно только своё сообщение");
  await expect(edit(unsentId)).rejects.toThrow("Сообщение ещё не сохранено на сервере — правка недоступна");

  // Only the first PUT is delayed, so the older edit is still under way when the newer one is
  // sent. The newer text must win on the server whatever the order in which they are answered.
  service.switches.push({ match: "PUT", times: 1, delayMs: 200 });
  const older = edit(question?.id, "Срок?");
  // The spaces around the text are cut off before it is stored.
  expect(await edit(question?.id, " Срок приёмки? ")).toMatchObject({
    message: { content: "Срок приёмки?", edited: 1 },
  });
  await older;
  expect(onServer.messages[0]?.content).toBe("Срок приёмки?");
  await inSales(dialogSync.pull);
  expect(await inSales(() => messages.getById(question?.id ?? 0))).toMatchObject({
    content: "Срок приёмки?",
    edited: 1,
  });
});

test("a dialog is shared by a link of its own group, and with single people", async () => {
  const { dispatch, onServer, dialogId, service, dialogs, inSales } = await startPulled();
  // The change arrives, but its answer doesn't.
  service.switches.push({ match: "PATCH", times: 1, fault: "drop-in-header" });
  await dispatch("chat.updateAccessLevel", { dialogId, accessLevel: "link" });
  const { shareHash } = await dispatch("chat.generateShareLink", { dialogId });
  expect(onServer).toMatchObject({ access_level: "link", share_link_hash: shareHash });
  expect(await inSales(() => dialogs.getById(dialogId))).toMatchObject({
    access_level: "link",
    share_link_hash: shareHash,
  });
  const url = `${service.origin}/g/sales/ai/shared/${shareHash}`;
  expect(await dispatch("chat.buildShareUrl", { hash: shareHash })).toBe(url);
  expect(await dispatch("chat.buildShareUrl", { hash: null })).toBeNull();

  // Typed in lower case and with a no-break space, the name must still find the user.
  const [found] = await dispatch("chat.searchUsers", { q: "дмитрий\u00a0соколов" });
  const viewer = { dialogId, userId: found?.id ?? 0 };
  await dispatch("chat.addDialogViewer", viewer);
  expect(await dispatch("chat.dialogViewers", { dialogId })).toMatchObject([{ user_id: viewer.userId }]);
  await dispatch("chat.removeDialogViewer", viewer);
  expect(await dispatch("chat.dialogViewers", { dialogId })).toEqual([]);

  // The change arrives, but its answer doesn't, and the user tries it again.
  for (const [command, count] of [
    ["chat.addDialogViewer", 1],
    ["chat.removeDialogViewer", 0],
  ] as const) {
    // Two lost answers make the command fail, whereas the single one above did not. The server has
    // already made the change by then, so the repeat must accept a viewer who is already there, or
    // already gone, and leave the count at 1 or 0.
    service.switches.push({ match: "/viewers", times: 2, fault: "drop-in-header" });
    await expect(dispatch(command, viewer)).rejects.toThrow();
    await dispatch(command, viewer);
    expect(onServer.viewers).toHaveLength(count);
  }
  // A user whom the server does not know is still an error, so accepting repeats does not hide a
  // real 404.
  const stranger = { ...viewer, userId: 900 };
  await expect(dispatch("chat.addDialogViewer", stranger)).rejects.toMatchObject({ status: 404 });
});

test("the user is who the group says, after one sign-in at most", async () => {
  const { dispatch, service, groupCredentials } = await startCommands();
  await groupCredentials.update("sales", { user_id_on_server: null });
  // Only the first sign-in fails. A second one would succeed and give an id, so the nulls below
  // also show that none was tried.
  service.switches.push({ match: "/auth/login", times: 1, status: 500 });
  const who = () => dispatch("chat.currentUserId");
  // Two calls at once share the one attempt, and the later call does not start another.
  expect(await Promise.all([who(), who()])).toEqual([null, null]);
  expect(await who()).toBeNull();
  const asked = service.log.filter(({ path }) => path.endsWith("/auth/login")).length;
  expect(asked).toBe(1);
  // The failure belongs to sales alone: a window that shows logistika gets its own user.
  expect(await dispatch("chat.currentUserId", {}, { pageId: 1, shownGroup: "logistika" })).toBe(2);
});

test("documents are suggested once, in the place that they have here and with the server's title", async () => {
  const { dispatch, sales, inSales, documentSync, service, tags } = await startPulled();
  await inSales(documentSync.pull);
  const [document] = sales.documents;
  const all = await dispatch("chat.suggestDocuments", { query: "" });
  expect(all).toHaveLength(sales.documents.length);
  const place = all.findIndex(({ id }) => id === document?.id);
  // Changed after the pull, so the new title can come only from the server, while the place in the
  // list is the one from before.
  if (document) document.title = "Договор 118, новая редакция";
  const renamed = await dispatch("chat.suggestDocuments", { query: "" });
  expect(renamed[place]).toMatchObject({
    id: document?.id,
    title: "Договор 118, новая редакция",
    format: expect.any(String),
  });

  await service.goAway();
  // Offline the old titles are back, so the server's title was used for that one answer and not
  // stored here.
  expect(await dispatch("chat.suggestDocuments", { query: "" })).toEqual(all);

  const { id } = await inSales(() => tags.create({ name: "Акции" }));
  expect(await dispatch("chat.searchTags", { query: "акц" })).toEqual([{ id, name: "Акции" }]);
  // The tag was created here and has no server id yet, so it is returned by name; the unknown id
  // 999 is left out of both lists.
  expect(await dispatch("chat.resolveTags", { ids: [id, 999] })).toEqual({
    serverTagIds: [],
    unsyncedNames: ["Акции"],
  });
});
