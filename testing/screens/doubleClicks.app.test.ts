/*
 * Checks which presses count when clicks or a held key come in quick succession: the second half
 * of a double click must not hit what the first has just opened or moved into place, while quick
 * clicks meant singly must all work. One signed-in program serves the file and is reloaded before
 * each test. Clicks come either as real double clicks or through a helper that sends two single
 * ones side by side, and the outcome is often read from the labels of the open dialogs.
 */
import type { Locator, Page } from "playwright-core";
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

/** A double click that is two single ones to the browser. */
async function clickUnsteadily(target: Locator) {
  // The mouse works with places in the window and doesn't scroll by itself. A button 100 by 30 at
  // (20, 40) is pressed at (70, 55) and (76, 57), both still on it.
  await target.scrollIntoViewIfNeeded();
  const { x = 0, y = 0, width = 0, height = 0 } = (await target.boundingBox()) ?? {};
  const middle = { x: x + width / 2, y: y + height / 2 };
  // Both at once: while the computer is busy, the second would come too late.
  await Promise.all([page.mouse.click(middle.x, middle.y), page.mouse.click(middle.x + 6, middle.y + 2)]);
}

test("the second half of a double click never answers what the first has opened", async () => {
  await button("Настройки").dblclick();
  expect(await dialogs()).toEqual(["Настройки"]);
  await page.keyboard.press("Escape");

  await button("Пользователи").dblclick();
  await button(/Дмитрий Соколов/).click();
  // Remembered while the dialog is open. Later a double click at this place opens the dialog with
  // its first half, and the second would land on the button that disables the user.
  const { x = 0, y = 0 } = (await button("Активен — отключить").boundingBox()) ?? {};
  await clickUnsteadily(button("Удалить пользователя"));
  expect(await dialogs()).toEqual(["Пользователь", "Удалить пользователя?"]);
  // What was under the button of one dialog is the button of the other.
  await button("Отмена").dblclick();
  await button("Закрыть").last().dblclick();
  expect(await dialogs()).toEqual([]);

  // A deep copy, because comparing the live list with itself would pass whatever has changed.
  const before = structuredClone(running.group.users);
  await page.mouse.dblclick(x + 10, y + 10);
  expect(await dialogs()).toEqual(["Пользователь"]);
  await button("Активен — отключить").waitFor();
  expect(running.group.users).toEqual(before);
  await button("Закрыть").last().click();

  await button("Документы").first().click();
  // The button for uploads comes to lie where the cross was. Its dialog would stay open.
  page.once("filechooser", () => {});
  await clickUnsteadily(button("Скрыть подсказку"));
  await button("Скрыть подсказку").waitFor({ state: "detached" });
  expect(await page.getByText("Загрузка…").count()).toBe(0);

  await clickUnsteadily(page.getByLabel("Сортировка документов"));
  await page.getByRole("option", { name: "По названию" }).waitFor();
});

test("a double click opens what one click would, and takes away one of several things", async () => {
  await button("Подключить группу").dblclick();
  await page.keyboard.type("dunmara");
  expect(await page.getByLabel("Ссылка группы или имя").inputValue()).toBe("dunmara");
  await button("Отмена").click();

  await button("Настройки").click();
  await clickUnsteadily(button("Показать журнал"));
  // After a key it is a press of its own.
  await page.keyboard.press("Shift");
  await button("Скрыть журнал").click();
  await button("Показать журнал").waitFor();
  await button("Закрыть").last().click();

  await page.evaluate(() => {
    const crosses = ["Анна", "Олег", "Вера"].map((name) => {
      const cross = document.createElement("button");
      cross.textContent = `Убрать: ${name}`;
      // Set one under another, the next cross moves up to the place of the one removed, right
      // under the second press.
      cross.style.display = "block";
      cross.onclick = () => cross.remove();
      return cross;
    });
    document.querySelector(".pane > *")?.prepend(...crosses);
  });
  await clickUnsteadily(button("Убрать: Анна"));
  const crosses = button(/^Убрать/);
  expect(await crosses.allTextContents()).toEqual(["Убрать: Олег", "Убрать: Вера"]);
  // Of presses that come steadily, some count.
  const press = async () => {
    await crosses.first().click();
    return crosses.count();
  };
  await expect.poll(press, { interval: 100 }).toBe(0);
});

test("a form takes one press of a double click, so that its warning can be read before the next", async () => {
  // The page must be drawn first: with no pane yet, the optional call to prepend would do nothing
  // and say nothing.
  await title("Ваши группы").waitFor();
  await page.evaluate(() => {
    const form = document.createElement("form");
    form.append(
      Object.assign(document.createElement("button"), { type: "submit", textContent: "Сохранить" }),
    );
    // Each submit that gets through adds the sentence once, so the form's text tells how many
    // there were.
    form.onsubmit = (event) => {
      event.preventDefault();
      form.append(" Пока вы писали, текст изменили.");
    };
    document.querySelector(".pane > *")?.prepend(form);
  });
  const warnings = () => page.getByText("текст изменили").allTextContents();
  await clickUnsteadily(button("Сохранить"));
  expect(await warnings()).toEqual(["Сохранить Пока вы писали, текст изменили."]);
  // After a key it is a press of its own.
  await page.keyboard.press("Shift");
  await button("Сохранить").click();
  expect(await warnings()).toEqual([`Сохранить${" Пока вы писали, текст изменили.".repeat(2)}`]);
});

test("Enter that is held after it has sent a form doesn't open the next", async () => {
  await button("Теги").click();
  await button("Новый тег").click();
  await page.keyboard.type("Срочное");
  await page.keyboard.down("Enter");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // A second down without an up is what a held key sends as a repeat. The last press, after the
  // key was let go, opens the dialog again, so the focus does lie on that button.
  await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  expect(await dialogs()).toEqual([]);
  await page.keyboard.press("Enter");
  expect(await dialogs()).toEqual(["Новый тег"]);
});

test("quick clicks that are meant one by one all count", async () => {
  // Two steps back.
  await button("Документы").click();
  await page.locator(".row-main").first().dblclick();
  await title("Документ").waitFor();
  // Both presses count: the first leads to the list of documents, the second on to the groups.
  await clickUnsteadily(page.locator(".screen-title").getByRole("button", { name: "Документы" }));
  await title("Ваши группы").waitFor();

  // A menu is clicked away, and what lay under it is opened.
  await button("Теги").click();
  const row = page.locator(".row-main").first();
  // Measured before the menu opens, so that the first half can close the menu and the second open
  // the row.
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
  // Of three tabs the two presses close two, as the next one moves into the place of the first.
  await clickUnsteadily(close.first());
  expect(await close.count()).toBe(1);
});
