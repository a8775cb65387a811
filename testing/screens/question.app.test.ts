/*
 * Asks the assistant questions in a signed-in app and looks at both ends: what the screen shows,
 * and which dialogs, jobs and log entries the service has by then. Entries in the service's
 * switches make single requests fail, wait or stay without an answer, and scripts in the group
 * decide how a job answers. The tests share one page that is never reloaded, so each goes on from
 * the screen and the choices that the one before left. Changing their order would change their
 * results.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { addDialog, addMessage, type Dialog } from "../service/dialogs.ts";
import type { Job } from "../service/Job.ts";
import { findAccessFaults } from "../startPages.ts";
import { startSignedIn } from "../startSignedIn.ts";

let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;
beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
  // Both lists are read from the service first, since the tests pick documents and tags from them.
  await page.evaluate(async () => {
    await window.desktop.domain("docs.list", { refresh: true });
    await window.desktop.domain("tags.list", { refresh: true });
  });
  await button("AI-помощник").click();
});
afterAll(() => running.stop());

const button = (name: string) => page.getByRole("button", { name, exact: true });
const dialog = (name: string) => page.getByRole("dialog", { name });
const notice = (name: string) => dialog(name).getByRole("alert");
const question = () => page.getByPlaceholder("Спросите о документах");

test("documents become part of the question where the caret stands", async () => {
  await question().fill("Сравни вместе");
  // After fill the caret stands at the end. Six steps to the left, one for each letter of
  // "вместе", bring it between the space and that word.
  for (let letters = "вместе".length; letters > 0; letters -= 1) await question().press("ArrowLeft");
  await button("Документы для анализа").click();
  const picker = dialog("Документы для анализа");
  await picker.getByRole("checkbox", { name: /^Прайс-лист/ }).check();
  expect(await findAccessFaults(page)).toEqual([]);
  await button("Вставить в сообщение").click();

  await expect.poll(() => question().inputValue()).toMatch(/^Сравни Прайс-лист.* \(документ \d+\)\. вместе$/);
  // Typed without a click into the field: the caret must stand right after the inserted "(документ
  // …).", before the space. So the words end up between the full stop and "вместе".
  await page.keyboard.type(" — кратко");
  expect(await question().inputValue()).toContain("). — кратко вместе");

  await button("Документы для анализа").click();
  await picker.getByRole("checkbox", { name: /^Прайс-лист/ }).check();
  await button("Вставить в сообщение").click();
  // A document that is already in the question isn't inserted twice. Closing the dialog also has
  // to give the caret back where it was, as the typing that follows shows.
  await picker.getByText("Эти документы уже вставлены в сообщение.").waitFor();
  await picker.getByRole("button", { name: "Готово" }).click();
  await page.keyboard.type(", пожалуйста");
  expect(await question().inputValue()).toContain("). — кратко, пожалуйста вместе");
});

/** What is written first is only the plan of the answer. */
function answerOnStream(job: Job) {
  // Two rounds, each opened by its own generation_start. Only the text of the second is stored
  // below and sent as the answer.
  for (const text of ["Посмотрим прайс-лист.", "Скидок нет."]) {
    job.send({ type: "generation_start" });
    job.send({ type: "content", text });
  }
  // What is sent at the end is read from the stored message, so the stream and the dialog can't
  // differ.
  job.send({ type: "done", answer: job.store("Скидок нет.").content });
}

test("a question goes with its options, and comes back when no dialog can be created", async () => {
  // The hint is followed through three states: there at first, gone once "Вручную" is chosen, and
  // back as soon as the user's own data is left out, even though the mode was chosen before.
  const condition = page.getByText("Учитываются в режиме «Вручную»");
  await condition.waitFor();
  await button("Вручную").click();
  await condition.waitFor({ state: "detached" });
  const ownData = page.getByRole("checkbox", { name: "Ваши данные" });
  await ownData.uncheck();
  await condition.waitFor();
  await ownData.check();
  await page.getByLabel("Режим", { exact: true }).selectOption("Только вектор");
  await page.getByPlaceholder("Поиск тегов…").fill("регл");
  await button("Регламенты").click();
  expect(await findAccessFaults(page)).toEqual([]);

  await question().fill("Что со скидками?");
  // Only the next attempt to create a dialog fails. The question must then be in the field again,
  // and the second Enter below goes through.
  running.service.switches.push({ match: "POST /g/sales/api/v1/dialogs", status: 500, times: 1 });
  await question().press("Enter");
  await page.getByRole("alert").waitFor();
  expect(await question().inputValue()).toBe("Что со скидками?");

  // An answer about chosen documents that comes only into its dialog may be looked for as late as after 20 seconds.
  running.group.scripts.push(answerOnStream, answerOnStream, answerOnStream);
  await question().press("Enter");
  // No document is chosen in this test. The one id expected here comes from the test before:
  // filling the field replaced the words of the question, but not the document that was put into
  // it.
  await expect
    .poll(() => running.group.jobs.at(-1)?.request)
    .toMatchObject({
      query: "Что со скидками?",
      analyze_doc_ids: [expect.any(Number)],
      tag_ids: [running.group.tags.find(({ name }) => name === "Регламенты")?.id],
    });

  // How to answer is kept for the next question; what this one was about is not.
  await button("Новый диалог").click();
  expect(await question().inputValue()).toBe("");
  await expect.poll(() => page.getByLabel("Режим", { exact: true }).inputValue()).toBe("vector");
  expect(await page.getByRole("button", { name: /^Убрать / }).count()).toBe(0);

  // Its own dialog goes on with both, also after a look elsewhere.
  const asked = running.group.jobs.at(-1)?.request ?? {};
  for (const text of ["А летом?", "А зимой?"]) {
    await page.getByRole("button", { name: /^Что со скидками/ }).click();
    await page
      .getByRole("button", { name: /^Убрать / })
      .first()
      .waitFor();
    await page.getByRole("textbox", { name: "Вопрос…" }).fill(text);
    // The last answer may still be on its way, and Enter would do nothing.
    await button("Отправить").click();
    // Everything but the query has to equal the first request, so a lost tag, document or mode
    // would show. Until the new job is there, the last one still has the old query and the poll
    // goes on.
    await expect.poll(() => running.group.jobs.at(-1)?.request).toEqual({ ...asked, query: text });
    // Leaving the dialog clears the tags and documents from the screen, so the next round can only
    // get them from the dialog itself.
    await button("Новый диалог").click();
  }
});

test("a question whose dialog comes too late is asked there, and disturbs nobody who has gone on", async () => {
  const { service, group } = running;
  // The new dialog takes 1.5 seconds to come, which leaves time to open another one and write
  // there before it exists.
  service.switches.push({ match: "POST /g/sales/api/v1/dialogs", delayMs: 1500, times: 1 });
  await question().fill("А если задержат?");
  await question().press("Enter");
  await page.getByRole("button", { name: /^Где теряются сделки/ }).click();
  const field = page.getByRole("textbox", { name: "Вопрос…" });
  await field.fill("А в марте?");
  await field.press("Enter");
  // The question is sought as the last message but one, so a dialog is found only once its answer
  // has been added after it.
  const answered = (text: string) => group.dialogs.find(({ messages }) => messages.at(-2)?.content === text);
  // The late question has got a dialog of its own, and the one asked meanwhile has gone into the
  // dialog that was open.
  await expect.poll(() => answered("А если задержат?")?.title).toBe("Новый диалог");
  await expect.poll(() => answered("А в марте?")?.title).toBe("Где теряются сделки");

  // The dialog that came late must not have taken the screen from the one being read, nor left its
  // question in the empty field of a new one.
  await page.locator(".bubble", { hasText: "А в марте?" }).waitFor();
  await button("Новый диалог").click();
  expect(await question().inputValue()).toBe("");
});

test("the first question stands in its dialog from the start, and is answered also when somebody leaves", async () => {
  const { service, group } = running;
  // From here on, reading a dialog gets no reply at all. A bubble that still appears can't have
  // been read back from the service.
  service.switches.push({ match: "GET /g/sales/api/v1/dialogs/", fault: "silence" });
  await question().fill("Кто подписал акт?");
  await question().press("Enter");
  await page.locator(".bubble", { hasText: "Кто подписал акт?" }).waitFor({ timeout: 5000 });
  await expect.poll(() => page.getByRole("textbox", { name: "Вопрос…" }).inputValue()).toBe("");
  // A dialog without a name of its own is called "Новый диалог" too, so more than one button may
  // match.
  await button("Новый диалог").first().click();
  await question().waitFor();
  // Of the answer only the role is compared, since its words don't matter here. That it is there
  // shows that the job went on after the user had left.
  await expect
    .poll(() => group.dialogs.at(-1)?.messages.map(({ role, content }) => (role === "user" ? content : role)))
    .toEqual(["Кто подписал акт?", "assistant"]);
  // The silence was set without a number of times, so it would last for the tests after this one.
  service.switches.length = 0;
});

/** A dialog whose answer quotes the contract with the supplier. */
async function openAnswered() {
  const { group } = running;
  const anna = group.users.find(({ email }) => email === "anna@example.org");
  const contract = group.documents.find(({ title }) => title.startsWith("Договор поставки"));
  // Dialog and messages are put straight into the group, and the app isn't told. That is why the
  // list is refreshed before the dialog is opened.
  const answered = addDialog(group, { user_id: anna?.id ?? 0, title: "Сроки поставки" });
  addMessage(group, answered, { role: "user", content: "Какие сроки?" });
  addMessage(group, answered, {
    role: "assistant",
    content: "Десять рабочих дней.",
    sources: [{ document_id: contract?.id, title: contract?.title, text: "**Срок поставки** — 10" }],
    trace_id: "t1",
  });
  await button("Обновить список").click();
  await page.getByRole("button", { name: /^Сроки поставки/ }).click();
  await page.getByText("Десять рабочих дней.").waitFor();
  return answered;
}

test("an answer shows its sources in full and how it came about; its dialog is shared", async () => {
  const answered = await openAnswered();

  await button("Фрагменты диалога").click();
  const sources = dialog("Фрагменты диалога");
  await sources.getByRole("button", { name: /Показать полностью/ }).click();
  // The quoted fragment doesn't contain this sentence, so it can only come from the text of the
  // contract itself.
  await sources.getByText("Остаток покупатель платит в течение 14 календарных дней").waitFor();
  expect(await findAccessFaults(page)).toEqual([]);
  await sources.getByRole("button", { name: "Закрыть" }).click();

  await button("Трассировка").click();
  const trace = dialog("Трассировка");
  await trace.getByRole("heading", { name: "Вызовы инструментов" }).waitFor();
  expect(await findAccessFaults(page)).toEqual([]);
  await trace.getByRole("button", { name: "Закрыть" }).click();

  await button("Поделиться диалогом").click();
  // The object that is passed on is the service's own dialog, so its fields show what has been
  // saved there.
  await shareWithOne(answered);
});

async function shareWithOne(answered: Dialog) {
  const sharing = dialog("Поделиться диалогом");
  const level = (name: RegExp) => sharing.getByRole("radio", { name });
  // The refusal must show in the dialog and put the choice back to the level that still holds in
  // the service.
  running.service.switches.push({ match: "PATCH", status: 403, times: 1 });
  await level(/^Публичный/).click();
  await notice("Поделиться диалогом").waitFor();
  expect(await level(/^Все участники группы/).isChecked()).toBe(true);

  await level(/^Публичный/).focus();
  // Three steps forward and three back, and after each the focus must still be inside the dialog.
  // The key is given to expect as its message, to name the step that failed.
  for (const key of ["Tab", "Tab", "Tab", "Shift+Tab", "Shift+Tab", "Shift+Tab"]) {
    await page.keyboard.press(key);
    expect(await sharing.locator(":focus").count(), key).toBe(1);
  }
  const sent = running.service.log.length;
  // The first change takes a second to save, so the other key presses fall into that time.
  // Counting starts from the length of the log, because the refused change is in it already.
  running.service.switches.push({ match: "PATCH", delayMs: 1000, times: 1 });
  await level(/^Все участники группы/).focus();
  for (const key of ["ArrowUp", "Space", "ArrowLeft", "Space", "ArrowUp", "Space"]) {
    await page.keyboard.press(key);
  }
  await expect.poll(() => answered.access_level).toBe("invitation_only");
  // The first, and of those made while it was saved the last.
  expect(running.service.log.slice(sent).filter(({ method }) => method === "PATCH")).toHaveLength(2);
  await sharing.getByPlaceholder("Найти участника").fill("соколофф");
  await sharing.getByText("Никого не нашлось.").waitFor();
  await sharing.getByPlaceholder("Найти участника").fill("соколов");
  await sharing.getByRole("button", { name: /^Дмитрий Соколов/ }).click();
  await sharing.getByRole("button", { name: /^Убрать Дмитрий Соколов/ }).waitFor();
  // An array has to match in length here too, so this allows exactly one viewer.
  expect(answered).toMatchObject({ access_level: "invitation_only", viewers: [{ role: "viewer" }] });
  expect(await findAccessFaults(page)).toEqual([]);

  await sharing.getByRole("button", { name: /^Убрать Дмитрий Соколов/ }).click();
  await sharing.getByText("Пока никого").waitFor();
  await level(/^По ссылке/).click();
  await sharing.getByRole("button", { name: "Создать ссылку" }).click();
  await sharing.getByRole("button", { name: "Пересоздать ссылку" }).waitFor();
  expect(await sharing.getByLabel("Ссылка на диалог").inputValue()).toBe(answered.share_link_hash);

  // The refused renewal is there to leave a notice on the screen, which the next successful change
  // has to remove.
  running.service.switches.push({ match: "/share", status: 403, times: 1 });
  await sharing.getByRole("button", { name: "Пересоздать ссылку" }).click();
  await notice("Поделиться диалогом").waitFor();
  // What has succeeded since leaves no room for it.
  await level(/^Публичный/).click();
  await notice("Поделиться диалогом").waitFor({ state: "detached" });
}
