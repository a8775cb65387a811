/*
 * Drives the signed-in program against a test service, from searching and filtering the list of
 * documents to deleting, processing and editing what is in it. The program and the service start
 * once for the file, and the documents that a test adds or deletes stay so for the next, while
 * before each test the switches are emptied, the page is reloaded and the list is opened. Tests
 * change the service's own objects in running.group, push switches that delay requests or make
 * them fail, and then read the outcome off the page.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { isInSight } from "../isInSight.ts";
import { addDocument } from "../service/documents.ts";
import { findAccessFaults } from "../startPages.ts";
import { startSignedIn } from "../startSignedIn.ts";

let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;
beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
});
afterAll(() => running.stop());

beforeEach(async () => {
  // Switches left over from one test, such as the delay on "search=" that has no times, would
  // otherwise act on the next.
  running.service.switches.length = 0;
  await page.reload();
  await button("Документы").click();
  await heading().waitFor();
});

/**
 * These helpers are functions because page is set only in beforeAll; a locator made right here
 * would find it undefined.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const heading = () => page.getByRole("heading", { name: /^Документы · \d/ });
const rows = () => page.locator(".documents .list-row");
const names = () => page.locator(".documents .row-main .ellipsis:first-child").allTextContents();

test("documents are found, and selected ones are deleted, also when the server misses one", async () => {
  const { documents } = running.group;
  // Kept as a number, because later headings are reckoned from it: two documents go, which gives
  // count - 2, and one is added, which gives count - 1.
  const count = documents.length;
  await heading().getByText(`· ${count}`).waitFor();
  expect(await findAccessFaults(page)).toEqual([]);

  const [first, second, third] = await names();
  const field = page.getByPlaceholder("Поиск документов…");
  // A slow line shows them late, but it shows them.
  running.service.switches.push({ match: "search=", times: 1, delayMs: 3000 });
  await field.fill(first?.replace(/\.\w+$/, "") ?? "");
  await page.locator(".document-search .menu").waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(() => rows().count()).toBe(1);
  await rows().getByRole("checkbox").check();
  await button("Очистить поиск").click();
  await expect.poll(() => rows().count()).toBeGreaterThan(2);
  // The one that a search found stays selected beside the others.
  await page.getByRole("checkbox", { name: `Выбрать ${second}` }).check();
  await page.getByText("Выбрано 2").waitFor();

  // One of the two deletions fails with 500. The message then says 1 of 2, yet both rows leave the
  // list, so the third document comes first.
  running.service.switches.push({ match: "DELETE /g/sales/api/documents", times: 1, status: 500 });
  await page.locator(".rows-head").getByRole("button", { name: "Удалить" }).click();
  await page.getByText("Выбрано 2 — удалим их безвозвратно.").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Удалить" }).click();
  await page.getByText("Удалено 1 из 2. Остальные удалятся, когда появится сеть.").waitFor();
  await heading()
    .getByText(`· ${count - 2}`)
    .waitFor();
  expect((await names())[0]).toBe(third);

  await field.fill("Нет такого");
  await expect.poll(() => rows().count()).toBe(0);
  const file = { filename: "a.txt", type: "text/plain", bytes: Buffer.from("a") };
  // Added in the service behind the page's back, it shows up in the heading after a refresh even
  // though the search finds nothing: the heading counts the whole list, not the matches.
  addDocument(running.group, { title: "Новый приказ" }, file, null);
  await button("Обновить список").click();
  await heading()
    .getByText(`· ${count - 1}`)
    .waitFor();

  await button("Назад").click();
  await button("Документы").click();
  await heading().waitFor();
  expect(await page.getByText("Удалено 1 из 2").count()).toBe(0);
});

test("after Enter no suggestions come over the list", async () => {
  const { log, switches } = running.service;
  const field = page.getByPlaceholder("Поиск документов…");
  const menu = page.locator(".document-search .menu");
  switches.push({ match: "search=", delayMs: 500 });
  /** Asks as the field does: when this answer has come, an earlier one has, too. */
  const suggestions = () => page.evaluate(() => window.desktop.domain("docs.suggest", { query: "а" }));
  const [title = ""] = await names();

  await field.fill(title.slice(0, 12));
  await field.press("Enter");
  await expect.poll(() => rows().count()).toBe(1);
  await suggestions();
  expect(await menu.count()).toBe(0);

  const before = log.length;
  await field.press("Backspace");
  // Here the request is already logged when Enter is pressed, so its answer arrives after the list
  // was asked for. Only entries past before count, since the first search may be in the log as
  // well.
  await expect.poll(() => log.slice(before).some(({ path }) => path.includes("search="))).toBe(true);
  await field.press("Enter");
  await suggestions();
  expect(await menu.count()).toBe(0);

  // Without Enter the menu does open, which shows that the two checks before it could have failed.
  await field.press("Backspace");
  await menu.waitFor();
});

test("a document that a slow server refuses to delete says why to whoever has left the list and comes back", async () => {
  // Three seconds leave time to confirm, go away from the list and return before the refusal
  // comes, so the message must outlive the screen that asked.
  running.service.switches.push({ match: "DELETE", delayMs: 3000, status: 403, times: 1 });
  await button(/^Удалить документ/)
    .first()
    .click();
  await button("Удалить").click();
  await button("Назад").click();
  await button("Документы").click();
  await page.getByText("» не удалён: Недостаточно прав для этого действия").waitFor();
});

test("a list of choices closes when Ctrl+F leads out of it", async () => {
  const order = page.getByLabel("Сортировка документов");
  const isOpen = () => order.evaluate((select) => select.matches(":open"));
  await order.click();
  await expect.poll(isOpen).toBe(true);
  await page.keyboard.press("Control+KeyF");
  await expect.poll(isOpen).toBe(false);
});

test("a status is filtered by the server, which may keep one waiting", async () => {
  const filter = page.getByLabel("Фильтр по статусу обработки");
  running.service.switches.push({ match: "status=processed", times: 1, status: 500 });
  await filter.selectOption("processed");
  await page.getByText("может только сервер").waitFor();
  await button("Попробовать ещё раз").click();
  await expect.poll(() => rows().count()).toBeGreaterThan(1);
  // This counts on no failed document in the shared group; the tests that add some stand further
  // down.
  await filter.selectOption("failed");
  await page.getByText("Нет документов с выбранным статусом.").waitFor();
});

test("the list follows the server's work by itself", async () => {
  await rows().first().waitFor();
  const [name = ""] = await names();
  const document = running.group.documents.find(({ title }) => name.startsWith(title));
  if (!document) throw new Error("The list shows a document that the service does not have");
  // The job is set on the service's own object, so the page learns of it at the next refresh.
  // After the jobs are emptied below nobody presses a button: the mark must go by the page's own
  // asking.
  document.jobs = [{ status: "running" }];
  await button("Обновить список").click();
  await page.getByText("1 в обработке").waitFor();
  await rows().getByText("Анализируем документ…").waitFor();
  document.jobs = [];
  await page.getByText("1 в обработке").waitFor({ state: "detached" });
});

test("a document that is read anew is in work on its card until somebody stops that in the list", async () => {
  const file = { filename: "Акт.txt", type: "text/plain", bytes: Buffer.from("Акт") };
  addDocument(running.group, { title: "Акт сверки", updated_at: "2026-01-01T00:00:00Z" }, file, null);
  await button("Обновить список").click();
  const open = () => rows().getByText("Акт сверки").click();
  await open();
  await page.getByText("✕ Ошибка").waitFor();
  await button("Полная переобработка").click();
  await page.getByRole("dialog").getByRole("button").last().click();
  await page.getByText("Опрос каждые 15 сек…").waitFor();

  await button("Документы").click();
  await page.getByRole("checkbox", { name: "Выбрать Акт сверки" }).check();
  await page.locator(".rows-head").getByRole("button", { name: "Остановить обработку" }).click();
  await button("Остановить").click();
  await page.getByText("Обработка остановлена").waitFor();
  // Stopping the work brings the old state back, and the card, opened anew, must not go on showing
  // the order that was given there before.
  await open();
  await page.getByText("✕ Ошибка").waitFor();
});

test("a program does not look like a PDF, and the server keeps the title that it has", async () => {
  // With U+202E the name would be drawn as "Счёт 418 exe.pdf". The list and the window title leave
  // the mark out, while the form shows the stored title whole, so that saving another field
  // doesn't change it.
  const title = "Счёт 418 \u202efdp.exe";
  const file = { filename: title, type: "application/octet-stream", bytes: Buffer.from("MZ") };
  const document = addDocument(running.group, { title, graph_indexed: true }, file, null);
  await button("Обновить список").click();
  await expect.poll(names).toContain("Счёт 418 fdp.exe");
  await rows().getByText("Счёт 418").click();
  await expect.poll(() => page.title()).toContain("Счёт 418 fdp.exe");

  await button("Изменить").click();
  expect(await page.getByLabel("Заголовок *").inputValue()).toBe(title);
  await page.getByLabel("Описание").fill("Пришло по почте");
  await button("Сохранить").click();
  await expect.poll(() => document).toMatchObject({ title, description: "Пришло по почте" });
});

test("the question before selected documents are deleted counts those that are hidden", async () => {
  const file = { filename: "Смета.txt", type: "text/plain", bytes: Buffer.from("Смета") };
  const add = (title: string, graph_error: string | null) =>
    addDocument(running.group, { title, graph_indexed: true, graph_error }, file, null);
  // Searching for "смета" and filtering by failed leaves only "Смета склада" in view. Hidden are
  // "Смета цеха" and "Опись склада", which makes 2; "Опись цеха" was deleted elsewhere and isn't
  // counted as hidden, although the first question still says 4.
  add("Смета склада", "Сбой");
  add("Смета цеха", null);
  add("Опись склада", "Сбой");
  const gone = add("Опись цеха", null);
  await button("Обновить список").click();
  for (const name of ["Смета склада", "Смета цеха", "Опись склада", "Опись цеха"]) {
    await page.getByRole("checkbox", { name: `Выбрать ${name}` }).check();
  }
  // As another window does it.
  await page.evaluate(async (serverId) => {
    const row = await window.desktop.domain("docs.findByServerId", { serverId });
    await window.desktop.domain("docs.delete", row);
  }, gone.id);
  const ask = () => page.locator(".rows-head").getByRole("button", { name: "Удалить" }).click();
  await ask();
  await page.getByText("Выбрано 4 — удалим их безвозвратно.", { exact: true }).waitFor();
  await button("Отмена").click();

  await page.getByPlaceholder("Поиск документов…").fill("смета");
  await page.keyboard.press("Enter");
  await page.getByLabel("Фильтр по статусу обработки").selectOption("failed");
  await expect.poll(() => rows().count()).toBe(1);
  await ask();
  await page.getByText("Из них скрыты поиском или фильтром: 2.").waitFor();
});

test("in a low window suggestions leave the field in sight, and the wheel leads on to the last row", async () => {
  await page.setViewportSize({ width: 683, height: 375 });
  const field = page.getByPlaceholder("Поиск документов…");
  await field.fill("о");
  await page.locator(".document-search .menu").waitFor();
  expect(await isInSight(field)).toBe(true);
  await page.keyboard.press("Escape");
  await field.fill("");

  const count = running.group.documents.length;
  // Turns the wheel until the row is in view. A row far off may not be in the page at all, so its
  // presence is asked before its place.
  const turnUntilSeen = async (index: number, wheel: number) => {
    const row = page.locator(`.list-row[data-index="${index}"]`);
    // The wheel acts on what lies under the pointer, so it is put low in the window, over the
    // rows.
    await page.mouse.move(340, 360);
    await expect
      .poll(async () => {
        await page.mouse.wheel(0, wheel);
        return (await row.count()) > 0 && isInSight(row);
      })
      .toBe(true);
  };
  await turnUntilSeen(count - 1, 200);
  // Whoever has gone back to the tools finds the first rows, too.
  await page.setViewportSize({ width: 683, height: 450 });
  await page.locator(".screen.listing").evaluate((screen) => screen.scrollTo(0, 0));
  await turnUntilSeen(0, -200);
});
