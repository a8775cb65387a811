import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { startSignedIn } from "../startSignedIn.ts";

let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;
beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
});
afterAll(() => running.stop());
beforeEach(() => page.reload());

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const dialogs = () => page.getByRole("dialog").evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel));
const title = (name: string) => page.getByRole("heading", { name, exact: true, level: 1 });

test("the second half of a double click never answers what the first has opened", async () => {
  await button("Настройки").dblclick();
  expect(await dialogs()).toEqual(["Настройки"]);
  await page.keyboard.press("Escape");

  await button("Пользователи").dblclick();
  await button(/Дмитрий Соколов/).click();
  const { x = 0, y = 0 } = (await button("Активен — отключить").boundingBox()) ?? {};
  await button("Удалить пользователя").dblclick();
  expect(await dialogs()).toEqual(["Пользователь", "Удалить пользователя?"]);
  // What was under the button of one dialog is the button of the other.
  await button("Отмена").dblclick();
  await button("Закрыть").last().dblclick();
  expect(await dialogs()).toEqual([]);

  const before = structuredClone(running.group.users);
  await page.mouse.dblclick(x + 10, y + 10);
  expect(await dialogs()).toEqual(["Пользователь"]);
  await button("Активен — отключить").waitFor();
  expect(running.group.users).toEqual(before);
  await button("Закрыть").last().click();

  await button("Документы").first().click();
  await button("Скрыть подсказку").click();
  await button("Скрыть подсказку").waitFor({ state: "detached" });
  // By now the button for uploads lies where the cross was. Its dialog would stay open.
  page.once("filechooser", () => {});
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await page.getByText("Загрузка…").count()).toBe(0);
});

test("quick clicks that are meant one by one all count", async () => {
  // Two steps back.
  await button("Документы").click();
  await page.locator(".row-main").first().dblclick();
  await title("Документ").waitFor();
  await page.locator(".screen-title").getByRole("button", { name: "Документы" }).dblclick();
  await title("Ваши группы").waitFor();

  // A menu is clicked away, and what lay under it is opened.
  await button("Теги").click();
  const row = page.locator(".row-main").first();
  const { x = 0, y = 0 } = (await row.boundingBox()) ?? {};
  await button("sales").click();
  await page.mouse.dblclick(x + 300, y + 10);
  expect(await dialogs()).toEqual(["Изменить тег"]);
  await button("Отмена").click();

  // Tabs are closed in a row.
  for (let opened = 0; opened < 3; opened += 1) {
    await button("На главную").click();
    await button("Статьи").click();
  }
  const close = button("Закрыть вкладку: Статьи");
  await close.first().dblclick();
  expect(await close.count()).toBe(1);
});
