/*
 * Drives the app against a local service to check when unsent text survives and when it
 * disappears. Drafts belong to a window and outlast a killed process, while those of a deleted
 * dialog or a forgotten group have to go. The tests read a draft back from its field, or search
 * local storage for its text once the field is gone. Each test starts its own app and registers
 * the stop with onTestFinished, so nothing passes from one test to the next.
 */
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { startApp } from "../driver/startApp.ts";
import { addDialog, addMessage } from "../service/dialogs.ts";
import { startService } from "../service/startService.ts";
import { signIn, startSignedIn } from "../startSignedIn.ts";

const field = (page: Page) => page.getByRole("textbox", { name: "Вопрос…" });
const firstField = (page: Page) => page.getByPlaceholder("Спросите о документах");
/**
 * The exact match keeps a short name such as «Удалить» from also finding «Удалить диалог …»;
 * first() settles the case of several buttons with the same name.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).first();
const dialogRow = (page: Page) => page.getByRole("button", { name: /^Сроки поставки/ });

test("each window keeps its own questions, and after a crash none is lost for want of its window", async () => {
  const service = await startService();
  // Vitest runs these hooks in reverse order, so the app registered further down stops before the
  // service it talks to.
  onTestFinished(() => service.stop());
  const group = service.groups.get("sales");
  const anna = group?.users.find(({ email }) => email === "anna@example.org");
  if (!group || !anna) throw new Error("The sample groups have changed");
  const dialog = addDialog(group, { user_id: anna.id, title: "Сроки поставки" });
  addMessage(group, dialog, { role: "user", content: "Какие сроки?" });
  const { app, page } = await signIn(service);
  onTestFinished(() => app.stop());

  await button(page, "AI-помощник").click();
  await firstField(page).fill("Новый вопрос");
  await dialogRow(page).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Открыть в новой вкладке" }).click();
  await button(page, "Вкладка: Сроки поставки").click({ button: "right" });
  const other = await app.waitForWindow(() =>
    page.getByRole("menuitem", { name: "Открыть в отдельном окне" }).click(),
  );
  await field(other).waitFor();
  await dialogRow(page).click();
  await button(page, "Открыть здесь").click();

  // What another window has asked before is not its own when it is asked here.
  group.scripts.push((job) => job.send({ type: "done", answer: job.store("Семь дней").content }));
  await field(other).fill("Из этого окна");
  await field(other).press("Enter");
  await other.getByText("Семь дней").first().waitFor();
  // From here on a POST is answered with 503, so the question asked in the main window fails and
  // its text has to come back into the field.
  service.switches.push({ match: "POST", status: 503 });
  await field(page).fill("Из этого окна");
  await field(page).press("Enter");
  await expect.poll(() => field(page).inputValue(), { timeout: 40_000 }).toBe("Из этого окна");
  service.switches.length = 0;
  // The new text goes after whatever the field holds. Had the failed question of the main window
  // leaked in here, the value would begin with «Из этого окна», and the check after the reload
  // would fail.
  await field(other).fill(`${await field(other).inputValue()}Из другого окна`);
  await field(page).press("Enter");
  const countAsked = () => dialog.messages.filter(({ content }) => content === "Из этого окна").length;
  // One message came from the separate window, the other from the main one on its second try; the
  // try that met the 503 added none.
  await expect.poll(countAsked).toBe(2);
  await expect.poll(() => field(page).isEnabled()).toBe(true);
  await field(page).fill("И ещё один");

  await other.reload();
  await expect.poll(() => field(other).inputValue()).toBe("Из другого окна");

  // What was stored reaches the disk a little later.
  await page.waitForTimeout(6000);
  // SIGKILL cannot be handled by the process, so nothing can be saved on the way out.
  app.kill("SIGKILL");
  await app.ended;
  // The same home folder carries the stored drafts over into the second run.
  const again = await startApp({ homeFolder: app.homeFolder, env: { NODE_EXTRA_CA_CERTS: service.caFile } });
  onTestFinished(() => again.stop());
  const { mainPage } = again;
  await button(mainPage, "AI-помощник").click();
  await expect.poll(() => firstField(mainPage).inputValue()).toBe("Новый вопрос");
  await dialogRow(mainPage).click();
  await expect.poll(() => field(mainPage).inputValue()).toBe("И ещё один");
  // Once the main window's own draft is emptied, returning to the dialog brings up the one written
  // in the separate window.
  await field(mainPage).fill("");
  await button(mainPage, "Новый диалог").click();
  await dialogRow(mainPage).click();
  await expect.poll(() => field(mainPage).inputValue()).toBe("Из другого окна");
});

test("a question that was begun or changed in a deleted dialog is not kept", async () => {
  const { page, stop } = await startSignedIn();
  onTestFinished(stop);
  // Stringifying escapes quotes but leaves Cyrillic letters alone, so the text is found even
  // inside nested JSON. The result turns false only when neither the new question nor the changed
  // message is stored.
  const isKept = () => page.evaluate(() => JSON.stringify(localStorage).includes("Ещё вопрос"));
  await button(page, "AI-помощник").click();
  await page.getByRole("button", { name: /^Где теряются сделки/ }).click();
  await field(page).fill("Ещё вопрос");
  await button(page, "Изменить сообщение").click();
  // Typed keys go to whatever has the focus, so this relies on the editor of the message having
  // taken it.
  await page.keyboard.type(" Ещё вопрос");
  await expect.poll(isKept).toBe(true);
  await button(page, "Удалить диалог «Где теряются сделки»").click();
  await button(page, "Удалить").click();
  await expect.poll(isKept, { timeout: 10_000 }).toBe(false);
});

test("a forgotten group takes along what was being written there, also in another window", async () => {
  const { page, stop } = await startSignedIn();
  onTestFinished(stop);
  await button(page, "AI-помощник").click();
  await firstField(page).fill("Кому поручить");
  await button(page, "Вкладка: Главная").click();
  await button(page, "Забыть группу").click();
  await page.getByText("Что ещё не отправлено, пропадёт.").waitFor();
  await button(page, "Отмена").click();
  await button(page, "Вкладка: Чаты").click();
  // With this draft gone, the second warning further down can come only from the article in the
  // other window.
  await firstField(page).fill("");
  await button(page, "Закрыть вкладку: Чаты").click();

  await button(page, "Статьи").click();
  await button(page, "Вкладка: Статьи").click({ button: "right" });
  // The wait starts before the click, since a window that opened earlier than the listener would
  // be missed.
  const opening = page.context().waitForEvent("page");
  await page.getByRole("menuitem", { name: "Открыть в отдельном окне" }).click();
  const other = await opening;
  await button(other, "Новая статья").click();
  await other.getByLabel("Содержание").fill("Только для своих");
  const isKept = () => other.evaluate(() => JSON.stringify(localStorage).includes("Только для своих"));
  await expect.poll(isKept).toBe(true);

  await button(page, "Забыть группу").click();
  await page.getByText("Что ещё не отправлено, пропадёт.").waitFor();
  await button(page, "Забыть").click();
  // Only the editor goes; the window itself has to stay open, because isKept is evaluated in it
  // afterwards.
  await other.getByLabel("Содержание").waitFor({ state: "detached" });
  await expect.poll(isKept).toBe(false);
});
