/*
 * Tests the page of a single document against a sample service: its version history, comparison,
 * editing and deletion. Most tests open a document from the list of news and then change the
 * service's record of it, or make a request slow or failing, to see how the page follows. The
 * records are shared by all tests, so a changed document stays changed, and the test that really
 * deletes one comes last.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { addVersion, type Document } from "../service/documents.ts";
import { addEditRound } from "../service/edits.ts";
import { findAccessFaults } from "../startPages.ts";
import { startSignedIn } from "../startSignedIn.ts";

let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;
beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
  // Fetches the documents once before the first test, since a document can be opened only when the
  // app has its own row for it.
  await page.evaluate(() => window.desktop.domain("docs.list", { refresh: true }));
});
afterAll(() => running.stop());

beforeEach(async () => {
  running.service.switches.length = 0;
  await page.reload();
});

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });

/**
 * Gives back the service's own record, so a test can change it as a colleague would and see there
 * what has arrived. It waits for the app's row first, and at the end for the history to be drawn.
 */
async function openDocument(name: string): Promise<Document> {
  const document = running.group.documents.find(({ title }) => title.includes(name));
  if (!document) throw new Error(`The sales group has no document ${name}`);
  const findHere = (serverId: number) => window.desktop.domain("docs.findByServerId", { serverId });
  await expect.poll(() => page.evaluate(findHere, document.id)).toBeTruthy();
  await button("Что нового").click();
  await page.getByRole("button", { name: new RegExp(`^Документ: .*${name}`) }).click();
  await page.getByText("Загрузка оригинала").waitFor();
  return document;
}

test("an edit of the assistant is found in the comparison and taken back", async () => {
  const document = await openDocument("Договор поставки");
  const edits = [
    { old: "10 рабочих дней", now: "15 рабочих дней" },
    { old: "14 календарных дней", now: "21 календарного дня" },
  ];
  addEditRound(document, edits, null);
  await button("Обновить").click();
  await page.getByText("Правки ИИ можно убрать в сравнении версий").waitFor();
  expect(await findAccessFaults(page)).toEqual([]);

  await button("Сравнить").nth(1).click();
  // Escape lets go of the first version picked, so both have to be picked anew for the comparison.
  await page.keyboard.press("Escape");
  await button("Сравнить").nth(1).click();
  await button("Сравнить").nth(0).click();
  await page.getByRole("heading", { name: "Изменения v2 → v3" }).waitFor();
  // Marks only the first of the two edits, counted from 0.
  await button("Отметить правку 0 к отмене").click();
  expect(await findAccessFaults(page)).toEqual([]);
  await button("Убрать выбранные правки").click();

  // Taking an edit back makes a further version, v4, and the comparison moves on to it from the
  // same v2.
  await page.getByRole("heading", { name: "Изменения v2 → v4" }).waitFor();
  await page.getByText("Отменено правок: 1. Документ отправлен на обработку.").waitFor();
  // The marked edit is back at 10 days, while the other keeps its 21: only what was chosen is
  // undone.
  expect(document.content).toContain("10 рабочих дней");
  expect(document.content).toContain("21 календарного дня");
});

test("a new title leaves what a colleague has written meanwhile, and waits for the server to be back", async () => {
  const document = await openDocument("Прайс-лист");
  await button("Изменить").click();
  // The text changes on the service while the form is open. Saving must send the title alone, or
  // the old text would overwrite this one.
  document.content = "Цены коллеги";
  await page.getByLabel("Заголовок *").fill("Цены на 2027 год");
  // Breaks the connection once, so the first save fails and the second, from the same open form,
  // goes through.
  running.service.switches.push({ match: "PATCH", times: 1, fault: "drop-in-header" });
  await button("Сохранить").click();
  await page.getByText("Не удалось сохранить: нет связи с сервером").waitFor();
  // After a key it is no second half of a double click.
  await page.keyboard.press("Shift");
  await button("Сохранить").click();
  await page.getByText("Цены на 2027 год.txt").waitFor();
  expect(document).toMatchObject({ title: "Цены на 2027 год", content: "Цены коллеги" });
});

test("the history shows what another window has just saved", async () => {
  const document = await openDocument("Памятка");
  await page.evaluate(async (serverId) => {
    const { domain } = window.desktop;
    // The app numbers its rows itself: `docs.update` takes the row's own id, not the one the
    // service knows the document by.
    const row = (await domain("docs.findByServerId", { serverId })) as { id: number };
    await domain("docs.update", { id: row.id, fields: { content: "Новые цены" } });
  }, document.id);
  await page.getByText("После правки текста в файле").waitFor();
});

test("the form of an open text file has the text of the version that has just come", async () => {
  const document = await openDocument("Памятка");
  // Opens the form just to read it and cancels, so that no unsaved text is left to hide that of
  // the next version.
  const readInForm = async () => {
    await button("Изменить").click();
    const text = await page.getByLabel("Содержание").inputValue();
    await button("Отмена").click();
    return text;
  };
  const upload = async (text: string) => {
    const file = { filename: "памятка.md", type: "application/octet-stream", bytes: Buffer.from(text) };
    const { file_version } = addVersion(document, file, "after_reupload", null);
    // A service that doesn't process its documents reads no text in them.
    document.content = null;
    await page.evaluate(() => window.desktop.domain("docs.list", { refresh: true }));
    await page.getByText(`v${file_version}`, { exact: true }).waitFor();
    // Opens the form again at each try, because the text may be read some time after the version
    // is shown.
    await expect.poll(readInForm).toBe(text);
  };
  await upload("Вход со двора");
  // A second upload shows that the form doesn't hold on to the text it had for the first.
  await upload("Вход с улицы");
});

test("a document that a slow server refuses to delete is back in the list, which says why", async () => {
  const { title } = await openDocument("Памятка");
  // Repeated thirty times, the reason is far longer than a line. The note has to wrap it: no width
  // may be hidden.
  const reason = `Документ подшит к делу ${"№ 118, ".repeat(30)}его хранит архив`;
  const body = JSON.stringify({ detail: reason });
  running.service.switches.push({ match: "DELETE", delayMs: 1500, status: 403, body, times: 1 });
  await button("Удалить документ").click();
  await button("Удалить").click();
  const note = page.getByText(`«${title}» не удалён: ${reason}`);
  expect(await note.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);
  // The row had left the list at the click and returns after the refusal, as the service still has
  // the document.
  await page.locator(".documents .list-row").getByText(title).waitFor();
  await button("Скрыть").click();
});

test("a deleted document leaves the screen before a slow server knows of it", async () => {
  const document = await openDocument("Памятка");
  running.service.switches.push({ match: "DELETE", delayMs: 3000 });
  await button("Удалить документ").click();
  await button("Удалить").click();
  await page.getByText("История версий").waitFor({ state: "detached" });
  // The history is gone while the service, held for 3 seconds, still has the document. The page
  // has therefore not waited for the answer; the deletion itself is awaited below.
  expect(running.group.documents).toContain(document);
  await expect.poll(() => running.group.documents, { timeout: 10_000 }).not.toContain(document);
});
