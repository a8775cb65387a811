import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startPages } from "./startPages.ts";

let pages: Awaited<ReturnType<typeof startPages>>;
beforeAll(async () => {
  pages = await startPages();
});
afterAll(() => pages.close());

async function openList(size = "lg") {
  const page = await pages.open(`/kit.html?size=${size}`);
  await scroller(page).scrollIntoViewIfNeeded();
  return page;
}

const selectAll = (page: Page) =>
  page.getByRole("region", { name: "Длинный список" }).getByRole("checkbox", { name: "Выбрать все" });
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const scroller = (page: Page) => page.locator(".papers .rows-scroller");
const scrollTo = (page: Page, top: number) =>
  scroller(page).evaluate((list, top) => list.scrollTo(0, top), top);

/** The ids of the rows in sight from the upper edge to the lower; they count down by one from row to row. */
const idsInSight = (page: Page) =>
  scroller(page).evaluate((list) => {
    const { left, top, bottom } = list.getBoundingClientRect();
    const ids = new Set<number>();
    for (let y = top + 2; y < bottom; y += 10) {
      const row = document.elementFromPoint(left + 60, y)?.closest(".list-row");
      ids.add(Number(/id (\d+)/.exec(row?.textContent ?? "")?.[1]));
    }
    return [...ids];
  });

const countDown = (from: number, count: number) => Array.from({ length: count }, (_, index) => from - index);

/** What has the focus: a row by its id, anything else by its name. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const { activeElement } = document;
    return /id \d+/.exec(activeElement?.textContent ?? "")?.[0] ?? activeElement?.ariaLabel;
  });

test.each(["sm", "lg"])("every row in sight is drawn, and few others, at text size %s", async (size) => {
  const page = await openList(size);
  await button(page, "50 000 строк").click();
  await page.getByText("50 000 строк появились").waitFor();
  for (const first of [50_000, 20_000]) {
    await scrollTo(page, 36 * (50_000 - first));
    await expect.poll(async () => (await idsInSight(page))[0]).toBe(first);
    const ids = await idsInSight(page);
    expect(ids).toEqual(countDown(first, ids.length));
    expect(ids.length).toBeGreaterThan(9);
  }
  await scrollTo(page, 36 * 50_000);
  await expect.poll(() => idsInSight(page)).toContain(1);
  expect(await page.locator(".papers .list-row").count()).toBeLessThan(50);
});

test("one stop for Tab, and keys that walk through the rows", async () => {
  const page = await openList();
  await selectAll(page).focus();
  const steps = [
    ["Tab", "id 200"],
    ["ArrowDown", "id 199"],
    ["End", "id 1"],
    ["ArrowDown", "id 1"],
    ["PageUp", "id 11"],
    ["Tab", "Открыть документ"],
    ["Tab", "Удалить документ"],
    ["Shift+Tab", "Открыть документ"],
    ["ArrowUp", "id 12"],
    ["Home", "id 200"],
  ] as const;
  for (const [key, target] of steps) {
    await page.keyboard.press(key);
    // A row far away has to be read first, and takes the focus with it when it comes.
    await expect.poll(() => focused(page), { message: key }).toContain(target);
  }
  await page.keyboard.press("Enter");
  await page.getByText("Открыта строка 200").waitFor();
  for (let press = 0; press < 3; press++) await page.keyboard.press("Tab");
  expect(await scroller(page).evaluate((list) => list.contains(document.activeElement))).toBe(false);
});

test("a list that is read again keeps its place and the focus", async () => {
  const page = await openList();
  await page.getByText("id 198").click();
  const add = button(page, "Строка сверху");
  await add.evaluate((element) => (element as HTMLElement).click());
  await expect.poll(async () => (await idsInSight(page))[0]).toBe(201);
  expect(await focused(page)).toBe("id 198");

  await scrollTo(page, 36 * 50 + 10);
  await expect.poll(async () => (await idsInSight(page))[0]).toBe(151);
  const before = await idsInSight(page);
  await add.evaluate((element) => (element as HTMLElement).click());
  await page.locator(".papers [aria-setsize='202']").first().waitFor();
  await expect.poll(() => idsInSight(page)).toEqual(before);
  await page.keyboard.press("ArrowDown");
  expect(await focused(page)).toBe("id 197");
});

test("rows are selected by box, Ctrl, Shift and the space key, and not opened", async () => {
  const page = await openList();
  const row = (id: number) => page.locator(".papers .list-row", { hasText: `id ${id}` });
  const selected = async () => {
    const texts = await page.locator(".papers .list-row.selected").allTextContents();
    return texts.map((text) => Number(/id (\d+)/.exec(text)?.[1]));
  };
  // A hand need not hit the box itself: from the edge to the words all is its place.
  await row(199).click({ position: { x: 2, y: 2 } });
  await row(196).click({ position: { x: 38, y: 38 }, modifiers: ["Shift"] });
  await row(197)
    .getByRole("button")
    .first()
    .click({ modifiers: ["Control"] });
  await expect.poll(selected).toEqual([199, 198, 196]);
  await page.keyboard.press("Shift+ArrowUp");
  await page.keyboard.press("Space");
  await expect.poll(selected).toEqual([199, 197, 196]);
  await page.keyboard.press("Control+A");
  await page.getByText("Выбрано 200").waitFor();
  await selectAll(page).click();
  await expect.poll(selected).toEqual([]);
  expect(await page.getByText("Открыта строка").count()).toBe(0);
});

test("a list from this computer tells what has failed until the server has answered, and asks one again that is lost", async () => {
  const page = await openList();
  const line = page.getByRole("region", { name: "Длинный список" }).getByRole("status").last();
  await page.clock.install();
  const change = (payload: object) =>
    page.evaluate((given) => {
      window.fakeDesktop.emit("onChatEvent", { kind: "docs-updated", payload: given });
    }, payload);
  await change({ offline: true, failure: "Нет соединения" });
  await line.getByText("Нет связи с сервером — показаны сохранённые данные").waitFor();
  const asked = () =>
    page.evaluate(() => window.fakeDesktop.calls.filter(({ name }) => name === "docs.list").length);
  const before = await asked();
  await page.clock.runFor(10_000);
  expect(await asked()).toBe(before);
  await expect.poll(() => page.clock.runFor(5000).then(asked)).toBe(before + 1);

  await change({ offline: false, failure: "На диске не осталось места", isLocal: true });
  await page.getByRole("alert").getByText("На диске не осталось места").waitFor();
  await change({ offline: false, failure: "Сервер недоступен" });
  const failed = "Сервер ответил ошибкой — показаны сохранённые данные";
  await line.getByText(failed).waitFor();
  // Somebody has changed a document here.
  await change({});
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await line.textContent()).toBe(failed);
  await change({ offline: false });
  await expect.poll(() => line.textContent()).toBe("");
});
