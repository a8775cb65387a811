/*
 * Drives the chat screen of a signed-in app through a real page and compares what it shows with
 * what the test service holds. One app serves all tests: it starts once, and before each test the
 * faults are cleared, a new dialog is put into the service, and the page is reloaded and led into
 * that dialog. A test steers the service by pushing answer scripts and fault switches before it
 * asks, then polls the page, as the screen follows later. Page, window size and stored data live
 * on between tests, so whoever changes the size sets it back.
 */
import { setTimeout } from "node:timers/promises";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { isInSight } from "../isInSight.ts";
import { addDialog, addMessage, type Dialog } from "../service/dialogs.ts";
import { findAccessFaults } from "../startPages.ts";
import { startSignedIn } from "../startSignedIn.ts";

let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;
/**
 * The same object that the service keeps in its list, so writing to it changes the dialog on the
 * server without the page knowing. Tests use this to play another computer, and read it to see
 * what was really saved.
 */
let dialog: Dialog;

beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
});
afterAll(() => running.stop());

/** Each test has a dialog of its own, which nobody has opened before. */
beforeEach(async ({ task }) => {
  const { service, group } = running;
  // Empties the array in place. A fault left over from the test before would otherwise hit the
  // requests that the reload and the opening below make.
  service.switches.length = 0;
  const anna = group.users.find(({ email }) => email === "anna@example.org");
  // openDialog puts this title unescaped into a pattern that is tied to its beginning. The id
  // makes the title unique, and the words after it matter too: without them, an id ending in 1
  // would also match the row of one ending in 10.
  dialog = addDialog(group, { user_id: anna?.id ?? 0, title: `Договоры ${task.id} за год` });
  addMessage(group, dialog, { role: "user", content: "Когда истекает договор № 118?" });
  addMessage(group, dialog, { role: "assistant", content: "В конце марта." });
  // The dialog was added behind the page's back, so after the reload the list is asked for anew
  // before its row can be pressed.
  await page.reload();
  await button("AI-помощник").click();
  await button("Обновить список").click();
  await openDialog();
});

/**
 * Takes the first match in the page, so "Изменить сообщение" means the first question of the
 * dialog. With a pattern for a name, Playwright ignores exact, which is why patterns here carry
 * their own "^" where it matters.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).first();
/**
 * A function, like its neighbours, because page has no value until beforeAll has run.
 */
const field = () => page.getByRole("textbox", { name: "Вопрос…" });
/**
 * Reads what is there at this moment and does not wait; with no bubbles it gives an empty list.
 * Hence it is mostly polled, and read directly only after something else has been waited for.
 */
const messages = () => page.locator(".bubble").allInnerTexts();

async function openDialog() {
  // By a key: the list may still move, and a click would go beside the row.
  await page.getByRole("button", { name: new RegExp(`^${dialog.title}`) }).press("Enter");
  // Returns only when the dialog's text is on the screen. Any dialog opened this way must
  // therefore contain this message, also one that a test assigns to the shared variable itself.
  await page.getByText("В конце марта.").waitFor();
}

/**
 * Filling the field also focuses it, so the Enter goes there. It returns without waiting for an
 * answer, and a script meant for the question has to be pushed before the call.
 */
async function ask(question: string) {
  await field().fill(question);
  await page.keyboard.press("Enter");
}

test("an answer grows under its question and can be stopped; both stay when the dialog is opened again", async () => {
  running.group.scripts.push(async (job) => {
    job.send({ type: "chapter_plan", chapters: [{ title: "Сроки" }, { title: "Оплата" }] });
    job.send({ type: "chapter_start", title: "Сроки", index: 0, total: 2 });
    // The screen must clean this up: the reference in brackets disappears, and the line "■
    // Оплата", which names a planned chapter, becomes a heading without its mark. The expected
    // text below shows both.
    job.send({ type: "content", text: "Семь дней (chunks 3, 5)\n■ Оплата\nВ срок, если" });
    // Keeps the answer unfinished for up to a minute, so that the stop button stays there for all
    // the measuring that follows.
    await job.wait(60_000);
  });
  await ask("А по качеству?");
  const question = ["Когда истекает договор № 118?", "В конце марта.", "А по качеству?"];
  await expect.poll(messages).toEqual([...question, "Сроки\n\nСемь дней\n\nОплата\n\nВ срок, если"]);
  expect(await findAccessFaults(page)).toEqual([]);

  await page.setViewportSize({ width: 680, height: 500 });
  const rightEdge = async () => {
    // A missing button gives NaN, which is never less than 680, so the poll goes on instead of
    // passing on a button that is not there.
    const { x, width } = (await button("Стоп").boundingBox()) ?? { x: 0, width: Number.NaN };
    return x + width;
  };
  await expect.poll(rightEdge).toBeLessThan(680);
  await page.setViewportSize({ width: 1280, height: 800 });
  const placeOfPrinting = () => button("Печать диалога").boundingBox();
  // Measured while the stop button is still shown and again once it is hidden: its going must not
  // shift the buttons beside it.
  const place = await placeOfPrinting();
  await button("Стоп").click();
  const stopped = [...question, "Сроки\n\nСемь дней\n\nОплата\n\nВ срок, если\n\n[отменено пользователем]"];
  await expect.poll(messages).toEqual(stopped);
  await button("Стоп").waitFor({ state: "hidden" });
  expect(await placeOfPrinting()).toEqual(place);
  // Beside all the other buttons it must not make the screen wider than the window.
  await page.setViewportSize({ width: 810, height: 600 });
  // Counts the pixels by which the content of the visible pane is wider than the pane; 0 means
  // that nothing has to be scrolled sideways.
  const tooWide = () =>
    page.locator(".pane:not([hidden])").evaluate((pane) => pane.scrollWidth - pane.clientWidth);
  await expect.poll(tooWide).toBe(0);
  await page.setViewportSize({ width: 1280, height: 800 });
  // Leaving the dialog and opening it again shows whether the stopped answer was kept with its
  // mark, and not just left standing on the screen.
  await button("Новый диалог").click();
  await openDialog();
  await expect.poll(messages).toEqual(stopped);
});

test("what is selected in an answer stays so while it grows, and when its end has come", async () => {
  // Lets the test hold the script: the answer pauses after its first sentence until the selection
  // is made, and only then grows further.
  const { promise: isSelected, resolve: goOn } = Promise.withResolvers<void>();
  const text =
    "Приёмка по качеству длится семь рабочих дней, а по количеству товар принимают в день доставки. ";
  running.group.scripts.push(async (job) => {
    job.send({ type: "chapter_plan", chapters: [{ title: "Сроки" }, { title: "Оплата" }] });
    job.send({ type: "chapter_start", title: "Сроки", index: 0, total: 2 });
    job.send({ type: "content", text });
    await isSelected;
    job.send({ type: "content", text: "О расхождениях составляют акт.\n\n" });
    job.send({ type: "chapter_start", title: "Оплата", index: 1, total: 2 });
    job.send({ type: "content", text: "В срок." });
    // The final answer is markdown with both headings, while the stream sent the chapters as
    // separate events. When it takes the place of the streamed text, the selected word has to
    // survive that as well.
    const answer = `## Сроки\n${text}О расхождениях составляют акт.\n\n## Оплата\nВ срок.`;
    job.send({ type: "done", answer: job.store(answer).content });
  });
  await ask("А по качеству?");
  // A double click selects the word under the pointer, and a point this near the top left corner
  // lies in the first word.
  await page.getByText("Приёмка по качеству").dblclick({ position: { x: 20, y: 10 } });
  const selected = () => page.evaluate(() => String(getSelection()).trim());
  expect(await selected()).toBe("Приёмка");
  goOn();
  // Two moments are passed before the selection is looked at again: the last words have arrived,
  // and the answer has ended.
  await expect.poll(async () => (await messages()).at(-1)).toContain("В срок.");
  await button("Стоп").waitFor({ state: "hidden" });
  expect(await selected()).toBe("Приёмка");
});

test("whoever comes back to an answer that is being written sees it before the server has sent the dialog", async () => {
  const { group, service } = running;
  group.scripts.push(async (job) => {
    job.send({ type: "content", text: "Семь дней" });
    await job.wait(60_000);
  });
  await ask("А по качеству?");
  const written = ["Когда истекает договор № 118?", "В конце марта.", "А по качеству?", "Семь дней"];
  await expect.poll(messages).toEqual(written);
  await button("Новый диалог").click();
  // With the server silent about this one dialog, openDialog and the poll after it can succeed
  // only with what the app holds itself.
  service.switches.push({ match: `GET /g/sales/api/v1/dialogs/${dialog.id}`, fault: "silence" });
  await openDialog();
  await expect.poll(messages).toEqual(written);
  await button("Стоп").click();
});

test("an answer in chapters waits some seconds for a word, and then goes on once", async () => {
  const { service, group } = running;
  group.scripts.push(async (job) => {
    // The second chapter comes without a title, so the banner has to name it by its place: index 1
    // becomes "Глава 2".
    job.send({ type: "chapter_plan", chapters: [{ title: "Сроки" }, {}] });
    job.pause();
    await job.wait(60_000);
  });
  // The first script pauses its job, so the continuation needs a script of its own, which finishes
  // the answer.
  group.scripts.push((job) => {
    job.send({ type: "done", answer: job.store("Семь дней").content });
  });
  await ask("А по качеству?");
  const banner = page.getByRole("region", { name: "Готовим ответ по подзадачам" });
  await expect.poll(() => banner.getByRole("listitem").allInnerTexts()).toEqual(["1. Сроки", "2. Глава 2"]);
  // Any second from 5 down to 1 will do, since the page may be looked at in the middle of the
  // countdown.
  await banner.getByText(/автопродолжение: [1-5]с/).waitFor();
  await page.getByRole("main").getByText("Семь дней").waitFor();
  expect(await banner.count()).toBe(0);
  // Exactly one request to resume, however often the countdown was drawn. Nothing in these tests
  // empties the log, so an earlier test with a resumed answer would add to this number.
  expect(service.log.filter(({ path }) => path.includes("/query/resume/"))).toHaveLength(1);
});

test("whoever has only keys waits in the field, finds the stop next to it, and hears the whole answer", async () => {
  const { promise: isRead, resolve: finish } = Promise.withResolvers<void>();
  running.group.scripts.push(async (job) => {
    job.send({ type: "content", text: "Семь" });
    await isRead;
    job.send({ type: "done", answer: job.store("**Семь** дней").content });
  });
  // Waits for an element that has the focus and bears this label at once; either alone would not
  // do.
  const hasFocus = (name: string) => page.locator(":focus").and(page.getByLabel(name)).waitFor();
  await ask("А по качеству?");
  await expect.poll(async () => (await messages()).at(-1)).toBe("Семь");
  // Enter and the letters typed while the answer is being written must neither move the focus nor
  // stay in the field, which is found empty at the end.
  await page.keyboard.press("Enter");
  await page.keyboard.type("Ещё");
  await hasFocus("Вопрос…");
  await page.keyboard.press("Tab");
  await page.locator(":focus", { hasText: "Стоп" }).waitFor();

  // The wait begins before the answer is allowed to finish, so that a short-lived announcement is
  // not missed. It is looked for without the asterisks that the stored answer has.
  const isSaid = page.getByRole("status").getByText("Семь дней").waitFor();
  finish();
  await isSaid;
  // The focus was on the stop button, which goes with the end of the answer; it must come back to
  // the field and not get lost.
  await hasFocus("Вопрос…");
  expect(await field().inputValue()).toBe("");
});

test.each([
  { refused: "POST", what: "did not reach the server" },
  { refused: "/query/queued", what: "the server would not work at" },
])(
  "a question that $what comes back to the field, and stands once when it is asked again",
  async (situation) => {
    // Without a limit on its times the refusal holds until the list is emptied, so further
    // attempts by the app fail as well. The poll below therefore gives it up to 40 seconds to hand
    // the question back.
    running.service.switches.push({ match: situation.refused, status: 503 });
    await ask("А по качеству?");
    await expect.poll(() => field().inputValue(), { timeout: 40_000 }).toBe("А по качеству?");
    await page.getByRole("alert").waitFor();

    running.service.switches.length = 0;
    running.group.scripts.push((job) => {
      job.send({ type: "done", answer: job.store("Семь дней").content });
    });
    await field().press("Enter");
    await expect.poll(async () => (await messages()).slice(2)).toEqual(["А по качеству?", "Семь дней"]);
    // Looked at on the screen and in the service, after the two messages from the start: a
    // repeated question could stand twice in either one.
    expect(dialog.messages.map(({ content }) => content).slice(2)).toEqual(["А по качеству?", "Семь дней"]);
  },
);

test("a lost question waits in its dialog for whoever has left that, or closed the window", async () => {
  const { service, group } = running;
  // The delay leaves time to go away from the dialog, or to reload the page, before the question
  // is refused.
  service.switches.push({ match: "POST", status: 503, delayMs: 500 });
  const isBusy = () => page.evaluate(() => window.desktop.domain("chat.isBusy"));
  const isLost = () => expect.poll(isBusy, { timeout: 40_000 }).toBe(false);
  // Gives the dialog a newer message on the server, so that opening it brings fresh content, over
  // which the lost question must still come back.
  const askElsewhere = () => addMessage(group, dialog, { role: "user", content: "А на другом компьютере?" });

  await ask("А по качеству?");
  await button("Новый диалог").click();
  await isLost();
  askElsewhere();
  await openDialog();
  await expect.poll(() => field().inputValue()).toBe("А по качеству?");

  await ask("А по цене?");
  // The reload stands for the closed window and comes while the second question is still on its
  // way.
  await page.reload();
  await isLost();
  askElsewhere();
  await button("AI-помощник").click();
  await openDialog();
  await expect.poll(() => field().inputValue()).toBe("А по цене?");
});

test("a changed question gives back what was being written, which is still there after a reload", async () => {
  await field().fill("Черновик вопроса");
  // Focused and not clicked, because this is about the key: the first keydown presses the button,
  // and the three after it arrive as repeats, as from a key held down.
  await button("Изменить сообщение").focus();
  // Held for a moment, the key neither ends the change that it has begun nor sends what was being written.
  for (let repeat = 0; repeat < 4; repeat += 1) await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  const edited = page.getByRole("textbox", { name: "Изменение сообщения…" });
  expect(await edited.inputValue()).toBe("Когда истекает договор № 118?");
  await edited.fill("Когда истекает договор № 121?");

  // The refusal comes half a second late, so the Escape falls into the saving. The change must
  // outlive both, for the second Enter sends it from the same field.
  running.service.switches.push({ match: "PUT", status: 500, delayMs: 500 });
  await edited.press("Enter");
  await page.keyboard.press("Escape");
  await page.getByRole("alert").waitFor();
  running.service.switches.length = 0;
  await edited.press("Enter");
  await page.getByText("изменено").waitFor();
  expect(dialog.messages[0]?.content).toBe("Когда истекает договор № 121?");
  // Undoing must not bring the text of the change into the question field, nor take the draft out
  // of it.
  for (let step = 0; step < 3; step += 1) await page.keyboard.press("Control+z");
  expect(await field().inputValue()).toBe("Черновик вопроса");

  await page.reload();
  await button("AI-помощник").click();
  await openDialog();
  await expect.poll(() => field().inputValue()).toBe("Черновик вопроса");
});

test("a change of a question waits in its dialog, over the next question, until it is saved", async () => {
  const edited = page.getByRole("textbox", { name: "Изменение сообщения…" });
  await field().fill("Черновик вопроса");
  await button("Изменить сообщение").click();
  // Typed without a click into the text: starting a change puts the cursor at the end, so the
  // words follow "118?".
  await page.keyboard.type(" И с кем?");
  await button("Новый диалог").click();
  await openDialog();
  await expect.poll(() => edited.inputValue()).toBe("Когда истекает договор № 118? И с кем?");

  await page.reload();
  await button("AI-помощник").click();
  await openDialog();
  await edited.press("End");
  await page.keyboard.type(" Срочно!");
  // Without a status the switch only delays the saving. The dialog is left and opened again within
  // these five seconds, when the change must still be shown; once it is saved, the draft beneath
  // appears.
  running.service.switches.push({ match: "PUT", delayMs: 5000 });
  await page.keyboard.press("Enter");
  await button("Новый диалог").click();
  await openDialog();
  await expect.poll(() => edited.inputValue()).toBe("Когда истекает договор № 118? И с кем? Срочно!");
  await expect.poll(() => field().inputValue()).toBe("Черновик вопроса");
  expect(dialog.messages[0]?.content).toBe("Когда истекает договор № 118? И с кем? Срочно!");
});

test("a change that waited while its question got another text says that it replaces that, also by the old one", async () => {
  await button("Изменить сообщение").click();
  await page.keyboard.type(" И с кем?");
  await button("Новый диалог").click();
  const [question] = dialog.messages;
  // Changes the text on the server while the change waits in the app, as if it had been done on
  // another computer.
  if (question) question.content = "Когда истекает договор № 121?";
  await openDialog();
  await page.getByText("«Отправить» заменит его").waitFor();
  // This is the text from which the change began. Taken for "nothing changed" it would not be
  // sent, and "№ 121" would stay on the server.
  await page.getByRole("textbox", { name: "Изменение сообщения…" }).fill("Когда истекает договор № 118?");
  await page.keyboard.press("Enter");
  await expect.poll(() => question?.content).toBe("Когда истекает договор № 118?");
});

test("a click on a dialog leads the cursor into its question, and a key leaves it in the list", async () => {
  const row = button(new RegExp(`^${dialog.title}`));
  await row.click();
  await page.keyboard.type("А по цене");
  // The second click takes the focus to the row and must bring it back to the end of what was
  // typed, so that "?" completes "А по цене".
  await row.click();
  await page.keyboard.type("?");
  expect(await field().inputValue()).toBe("А по цене?");
  // With the key the focus stays on the row, so the "!" must not turn up in the field.
  await row.press("Enter");
  await page.keyboard.type("!");
  await row.and(page.locator(":focus")).waitFor();
  expect(await field().inputValue()).toBe("А по цене?");
});

test("a dialog moves up as one asks in it, and not under the hand that reaches for the next one", async () => {
  const newer = addDialog(running.group, { user_id: dialog.user_id, title: `Поставки ${dialog.id}` });
  addMessage(running.group, newer, { role: "user", content: "Что с фанерой?" });
  await button("Обновить список").click();
  const rows = page.getByRole("complementary", { name: "Диалоги" }).getByRole("listitem");
  // The first line of a row is its title; whatever else the row says is cut off.
  const firstTwo = async () => (await rows.allInnerTexts()).slice(0, 2).map((text) => text.split("\n")[0]);
  await expect.poll(firstTwo).toEqual([newer.title, dialog.title]);

  // The server never takes the question, so the new order can come only from the app itself, at
  // the moment of asking.
  running.service.switches.push({ match: "POST", fault: "silence" });
  await ask("А по качеству?");
  await expect.poll(firstTwo).toEqual([dialog.title, newer.title]);
  await button(new RegExp(`^${newer.title}`)).click();
  await page.getByText("Что с фанерой?").waitFor();
  await ask("А с клеем?");
  await expect.poll(firstTwo).toEqual([newer.title, dialog.title]);
});

test("a second Enter that slips as a change is saved sends no half-written question, and a later one does", async () => {
  await field().fill("А по качест");
  await button("Изменить сообщение").click();
  await page.keyboard.type("!");
  await page.keyboard.press("Enter");
  // The press waits for the question field, so it lands there as soon as the field is back after
  // the saving. That is the slip: the draft must stay unsent.
  await field().press("Enter");
  // Whoever wants to send it presses again.
  await setTimeout(700);
  expect(await field().inputValue()).toBe("А по качест");
  await field().press("Enter");
  await expect.poll(async () => (await messages())[2]).toBe("А по качест");
});

test("a changed question that is saved late leaves the cursor where somebody writes by then", async () => {
  await button("Новый диалог").click();
  await page.getByPlaceholder("Спросите о документах").fill("А по качеству?");
  await page.keyboard.press("Enter");
  await button("Изменить сообщение").click();
  await page.keyboard.type("!");
  // The late saving leaves half a second to put the cursor into the search.
  running.service.switches.push({ match: "PUT", delayMs: 500 });
  await page.keyboard.press("Enter");
  await page.getByPlaceholder("Поиск по диалогам").click();
  // The question field is back once the change has been saved. Typing before that would prove
  // nothing, as the cursor could still be taken away afterwards.
  await field().waitFor();
  await page.keyboard.type("цены");
  expect(await page.getByPlaceholder("Поиск по диалогам").inputValue()).toBe("цены");
});

test("an open dialog shows what was written and changed in it on another computer", async () => {
  const { group } = running;
  // Calls a command of the app directly, past the buttons. evaluate passes on a single argument,
  // so name and value travel as a pair.
  const tell = (command: string, payload: object) =>
    page.evaluate(([name, value]) => window.desktop.domain(name, value), [command, payload] as const);
  const [question] = dialog.messages;
  if (question) question.content = "Когда истекает договор № 121?";
  addMessage(group, dialog, { role: "user", content: "А по качеству?" });
  const news = { message: "Ответ готов", category: "chat", dialogId: dialog.id, group: "sales" };
  // The message itself has to make the open dialog load again; nothing is clicked before the new
  // texts are expected.
  await tell("push.handleIncoming", { body: JSON.stringify(news) });
  const texts = ["Когда истекает договор № 121?", "В конце марта.", "А по качеству?"];
  await expect.poll(messages).toEqual(texts);

  // Another window of this computer has read it, and a sync tells all of them.
  addMessage(group, dialog, { role: "assistant", content: "Семь дней" });
  const rows = (await tell("chat.getDialogs", {})) as { id: number; server_id: number }[];
  // The app numbers its dialogs itself, so its own id is looked up by the server's. Reading them
  // here puts the new answer into the app without the page having asked, and the sync after it
  // must still bring it to the screen.
  await tell("chat.getMessages", { dialogId: rows.find(({ server_id }) => server_id === dialog.id)?.id });
  await button("Обновить список").click();
  await expect.poll(messages).toEqual([...texts, "Семь дней"]);
});

test("a notification leads into the question of one's own dialog", async () => {
  const news = { message: "Ответ готов", category: "chat", dialogId: dialog.id, group: "sales" };
  await button("Вкладка: Главная").click();
  // With the dialog's tab closed, the notification has to open it anew and not merely switch to
  // it.
  await button(`Закрыть вкладку: ${dialog.title}`).click();
  await page.evaluate(async (body) => {
    await window.desktop.domain("push.handleIncoming", { body });
  }, JSON.stringify(news));
  await button(/^Уведомления/).click();
  await button(/Ответ готов/).click();
  await field().and(page.locator(":focus")).waitFor();
});

test("a notification opens a dialog that was just shared, also right after a lost connection, and it goes on there", async () => {
  const { group, service } = running;
  // Added after the last refresh of the list, so the app does not yet know this dialog when the
  // notification about it arrives.
  const shared = addDialog(group, { user_id: 2, title: `Акты ${dialog.id}` });
  addMessage(group, shared, { role: "user", content: "Где акт сверки?" });
  const news = { message: "Вам открыли диалог", category: "chat", dialogId: shared.id, group: "sales" };
  await page.evaluate(async (body) => {
    await window.desktop.domain("push.handleIncoming", { body });
  }, JSON.stringify(news));
  await service.goAway();
  // Makes the app notice the loss. The click on the notification follows soon after the return,
  // and must load the dialog in spite of the attempt that has just failed.
  await button("Обновить список").click();
  await page.getByText("Нет связи с сервером").waitFor();
  await service.comeBack();
  await button("Вкладка: Главная").click();
  await button(/^Уведомления/).click();
  await button(/Вам открыли диалог/).click();
  await page.getByText("Где акт сверки?").waitFor();

  // A minute later somebody comes back to it from another program.
  addMessage(group, shared, { role: "assistant", content: "В папке «Сверки»" });
  await page.evaluate(() => {
    const now = Date.now();
    // Puts the page's clock 61 seconds ahead, just over a minute, and holds it there until the
    // next reload; the focus event then tells the page that somebody is back.
    Date.now = () => now + 61_000;
    window.dispatchEvent(new Event("focus"));
  });
  await page.getByText("В папке «Сверки»").waitFor();
});

test("a long dialog shows its beginning at once, the rest as somebody scrolls there, and its end again", async () => {
  for (let day = 1; day <= 200; day += 1) {
    addMessage(running.group, dialog, { role: "user", content: `Что нового за день ${day}?` });
  }
  await button("Обновить историю").click();
  const list = page.locator(".messages-scroller");
  // Gives only the bubbles that lie wholly between the upper and lower edge of the list; one that
  // is cut off does not count.
  const inSight = () =>
    list.evaluate((element) => {
      const { top, bottom } = element.getBoundingClientRect();
      return [...element.querySelectorAll(".bubble")]
        .filter((bubble) => bubble.getBoundingClientRect().top >= top)
        .filter((bubble) => bubble.getBoundingClientRect().bottom <= bottom)
        .map((bubble) => bubble.textContent);
    });
  await expect.poll(inSight).toContain("Что нового за день 200?");
  await button("Новый диалог").click();
  await button(new RegExp(`^${dialog.title}`)).click();
  await expect.poll(inSight).toContain("Что нового за день 200?");

  await button("Наверх").click();
  await expect.poll(inSight).toContain("Когда истекает договор № 118?");
  // The dialog has 202 messages by now, so fewer than 100 bubbles means that only a part of them
  // is in the page.
  expect((await messages()).length).toBeLessThan(100);
  const scrollOn = async () => {
    // By less than the list shows at once, and at once: the turns of a wheel add up while the page is busy.
    await list.evaluate((element) => element.scrollBy(0, element.clientHeight / 2));
    return inSight();
  };
  // The poll is the motor here: each try scrolls half a height further and looks again. Day 40 is
  // the 42nd message, as two stand before day 1.
  await expect.poll(scrollOn, { timeout: 20_000 }).toContain("Что нового за день 40?");
  await field().fill("А завтра");
  // Puts the cursor before the text on purpose. Only if "Вниз" leads it to the end does the "?"
  // give "А завтра?" and not "?А завтра".
  await field().press("Home");
  await button("Вниз").click();
  await expect.poll(inSight).toContain("Что нового за день 200?");
  await page.keyboard.type("?");
  expect(await field().inputValue()).toBe("А завтра?");
  // The focus is still in the question field, yet the page keys must scroll the messages.
  await page.keyboard.press("PageUp");
  await expect.poll(inSight).not.toContain("Что нового за день 200?");
  await page.keyboard.press("PageDown");
  await expect.poll(inSight).toContain("Что нового за день 200?");
});

test("Ctrl+F finds all that a dialog says, over a form only what that says, and in a list leads to its search", async () => {
  for (let day = 1; day <= 200; day += 1) {
    addMessage(running.group, dialog, { role: "user", content: `Что нового за день ${day}?` });
  }
  await button("Обновить историю").click();
  await page.getByText("Что нового за день 200?").waitFor();
  const finds = async (words: string) => {
    // Comes before every search, because it makes the page hold the whole dialog; without it,
    // early messages such as day 3 need not be there to be found.
    await page.keyboard.press("Control+KeyF");
    // As the browser's own search does it, from wherever one is.
    return page.evaluate(`window.find(${JSON.stringify(words)}, false, false, true)`);
  };
  await field().click();
  await expect.poll(() => finds("за день 3?")).toBe(true);
  // The name of the dialog, which its tab and its row bear.
  expect(await finds("за год")).toBe(false);
  const tabs = page.locator(".tab-main");
  await tabs.first().click();
  await tabs.first().and(page.locator("[aria-current=page]")).waitFor();
  await tabs.last().click();

  await button("Поделиться диалогом").click();
  await page.getByRole("dialog").waitFor();
  expect(await finds("за день 3?")).toBe(false);
  expect(await finds("Кто имеет доступ")).toBe(true);
  await button("Закрыть").click();
  await ask("А завтра?");
  // Asking goes on with a part of the messages again, after the search had brought in all of them.
  await expect.poll(async () => (await messages()).length).toBeLessThan(100);

  await button(new RegExp(`^${dialog.title}`)).press("ArrowDown");
  await page.keyboard.press("Control+KeyF");
  await page.keyboard.type("Договоры");
  expect(await page.getByPlaceholder("Поиск по диалогам").inputValue()).toBe("Договоры");
});

test("who may read a dialog changes in the list; a deleted one leaves the list and the screen", async () => {
  const row = page.getByRole("listitem").filter({ hasText: dialog.title ?? "" });
  // The name of the button tells the present access, so this locator finds it only while all
  // members of the group may read.
  const access = row.getByRole("button", { name: /^Доступ: все участники группы/ });
  await access.press("Enter");
  const placeOf = async (element: Locator) => (await element.boundingBox()) ?? { x: 0, y: 0 };
  const [sign, menu] = [await placeOf(access), await placeOf(page.getByRole("menu"))];
  // Same left edge, so a difference of 0, and the menu lower than its button, so a sign of 1.
  expect([menu.x - sign.x, Math.sign(menu.y - sign.y)]).toEqual([0, 1]);
  // One slip must not show it to the whole internet.
  await page.getByRole("menuitemradio", { name: "Публичный" }).click();
  // The focus must be on "Отмена", so that a further Enter cancels; the button's name below is
  // still the old one.
  await button("Отмена").and(page.locator(":focus")).press("Enter");
  await access.press("Enter");
  await page.getByRole("menuitemradio", { name: "Только по приглашению" }).click();
  await row.getByRole("button", { name: /^Доступ: только по приглашению/ }).waitFor();
  await expect.poll(() => dialog.access_level).toBe("invitation_only");
  await row.getByRole("button", { name: /^Доступ/ }).click();
  await page.getByRole("menuitemradio", { name: "Публичный" }).click();
  // Choosing "Публичный" only asks; until "Показать всем" is pressed the service keeps the old
  // access.
  expect(dialog.access_level).toBe("invitation_only");
  await button("Показать всем").click();
  await expect.poll(() => dialog.access_level).toBe("public");

  const { switches } = running.service;
  // Checks that the row goes at once, while the service still has the dialog: the delayed answer
  // has not come yet. It therefore needs a delayed DELETE switch pushed before each call.
  const deleteRow = async () => {
    await row.getByRole("button", { name: /^Удалить диалог/ }).click();
    await button("Удалить").click();
    await row.waitFor({ state: "detached" });
    await page.getByRole("heading", { name: "Задайте вопрос" }).waitFor();
    expect(running.group.dialogs).toContain(dialog);
  };
  const list = page.getByRole("list", { name: "Диалоги" });
  const { y } = await placeOf(list);
  // Refuses once, after a second and a half, and is then used up, so the next deletion needs a
  // switch of its own.
  switches.push({ match: "DELETE", delayMs: 1500, status: 403, times: 1 });
  await deleteRow();
  await row.waitFor();
  const reason = `«${dialog.title}» не удалён: Недостаточно прав для этого действия`;
  await page.getByRole("alert").getByText(reason).waitFor();
  // Else the next click at the same spot would hit the trash of another dialog.
  expect((await placeOf(list)).y).toBe(y);

  switches.push({ match: "DELETE", delayMs: 1500, status: 403, times: 1 });
  await deleteRow();
  // Leaves the chat before the refusal comes; the reason must still be there on the return.
  await button("Главная").click();
  await button("AI-помощник").click();
  await page.getByRole("alert").getByText(reason).waitFor();

  switches.push({ match: "DELETE", delayMs: 1500 });
  await deleteRow();
  await expect.poll(() => running.group.dialogs).not.toContain(dialog);
});

test("a dialog says why nothing came to whoever asks for it or finds nothing there, until it comes", async () => {
  const { service, group } = running;
  const reason = page.getByText("Сервер недоступен или ошибся");
  const unread = addDialog(group, { user_id: dialog.user_id, title: `Акты ${dialog.id}` });
  addMessage(group, unread, { role: "user", content: "Где акт сверки?" });
  // Meets the reading of single dialogs, not that of the list, which still loads and shows the new
  // row below.
  service.switches.push({ match: "GET /g/sales/api/v1/dialogs/", status: 500 });
  await button("Обновить историю").click();
  await reason.waitFor();
  // A failed refresh takes nothing away: both messages stay under the reason. The other dialog was
  // never read, so it has only the hint and the reason to show.
  expect(await messages()).toHaveLength(2);

  await button("Обновить список").click();
  await button(new RegExp(`^${unread.title}`)).click();
  await page.getByText("ответ появится здесь").waitFor();
  await reason.waitFor();
  service.switches.length = 0;
  await button("Обновить список").click();
  await expect.poll(messages).toEqual(["Где акт сверки?"]);
  await reason.waitFor({ state: "detached" });
});

test("a dialog that was deleted elsewhere stays readable, and says that it is gone", async () => {
  running.group.dialogs.splice(running.group.dialogs.indexOf(dialog), 1);
  await button("Обновить список").click();
  await page.getByText("Диалог не найден. Вернитесь и откройте заново.").waitFor();
  expect(await messages()).toEqual(["Когда истекает договор № 118?", "В конце марта."]);
});

test("a colleague's dialog that he keeps for himself leaves the screen, too", async () => {
  const colleague = running.group.users.find(({ id }) => id !== dialog.user_id);
  // Replaces the shared variable, so that openDialog opens this one; the message below has the
  // text that it waits for.
  dialog = addDialog(running.group, { user_id: colleague?.id ?? 0, title: "Оклады" });
  addMessage(running.group, dialog, { role: "assistant", content: "В конце марта." });
  await button("Обновить список").click();
  await button("Все").click();
  await openDialog();
  // The user is neither its owner nor invited, so the next refresh finds the dialog closed. Unlike
  // a deleted dialog of one's own, its text must go, and its title with it.
  dialog.access_level = "invitation_only";
  await button("Обновить историю").click();
  await page.getByText("Диалог не найден. Вернитесь и откройте заново.").waitFor();
  await page.getByText("В конце марта.").waitFor({ state: "detached" });
  await expect.poll(() => page.getByText(dialog.title ?? "").count()).toBe(0);
});

test("a dictation ends once the answer begins, before the talk in the room gets into the next question", async () => {
  await page.evaluate(() => {
    // Gives a stream to which no sound is connected, so the test needs no microphone and no
    // permission. It lasts until the next reload.
    navigator.mediaDevices.getUserMedia = async () =>
      new AudioContext().createMediaStreamDestination().stream;
  });
  const microphone = button("Голосовой ввод");
  // The second click of a double click must not end the dictation that the first has begun.
  await microphone.dblclick();
  await expect.poll(() => microphone.getAttribute("title")).toBe("Остановить и распознать");
  running.group.scripts.push((job) => job.wait(60_000));
  await ask("А по качеству?");
  await expect.poll(() => microphone.getAttribute("title")).not.toBe("Остановить и распознать");
  await button("Стоп").click();
});

test("a question goes without a tag that the server does not know, which is told while the answer comes", async () => {
  const { service, group } = running;
  service.switches.push({ match: "POST /g/sales/api/tags", status: 503 });
  await page.evaluate(() => window.desktop.domain("tags.save", { name: "Рекламации" }));
  await page.getByText("Вручную").click();
  await page.getByRole("textbox", { name: "Поиск тегов" }).fill("Реклам");
  await page.keyboard.press("Enter");
  await button("Убрать Рекламации").waitFor();
  group.scripts.push(async (job) => {
    // Sends back what the service was given: an empty list turns into a text of length 0, while a
    // list with the id 12 would give 2 and a missing one 9, from "undefined".
    job.send({ type: "content", text: `Тегов: ${String(job.request.tag_ids).length}` });
    await job.wait(60_000);
  });
  await ask("А по качеству?");
  await page.getByText("Тегов: 0").waitFor();
  await page.getByText("Тег «Рекламации» ещё не отправлен на сервер.").waitFor();
  await button("Стоп").click();
});

test("a low window leaves room for the answer above a long question and all its options", async () => {
  await field().fill("В каких договорах срок оплаты больше тридцати дней? Назови сумму каждого. ".repeat(5));
  await button("Вручную").click();
  await page.setViewportSize({ width: 910, height: 455 });
  const share = () =>
    page
      .locator(".messages")
      .evaluate(({ clientHeight, parentElement }) => clientHeight / (parentElement?.clientHeight ?? 0));
  // One decimal place means a difference below 0.05, so the messages must get between 25 and 35
  // percent of the height.
  await expect.poll(share).toBeCloseTo(0.3, 1);
  expect(await isInSight(button("Отправить"))).toBe(true);
  await page.setViewportSize({ width: 683, height: 375 });
  await expect.poll(() => isInSight(button("Вручную"))).toBe(true);
  await page.setViewportSize({ width: 910, height: 455 });
  // One turn of the wheel leads to the last option.
  await button("Вручную").hover();
  // The wheel turns where the pointer is, hence the hover over the options before it.
  await page.mouse.wheel(0, 500);
  await expect.poll(() => isInSight(page.getByRole("textbox", { name: "Поиск тегов" }))).toBe(true);
  await page.setViewportSize({ width: 1280, height: 800 });
});

test("a question that got no answer tells at once when it was asked, and can be changed", async () => {
  // Ends the answer without any text, neither streamed nor stored.
  running.group.scripts.push((job) => job.send({ type: "done" }));
  await ask("А по качеству?");
  await page.getByText("сервер завершил генерацию без текста").waitFor();
  const asked = page.locator(".message.own").filter({ hasText: "А по качеству?" });
  // It is enough that the button is in the page, whether or not it can be seen just now; the same
  // goes for the line with the time.
  await asked.getByRole("button", { name: "Изменить сообщение" }).waitFor({ state: "attached" });
  await asked.getByText(/^Анна Иванова • /).waitFor({ state: "attached" });
});
