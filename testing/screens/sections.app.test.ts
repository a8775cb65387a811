/*
 * Drives the signed-in app through a browser page and checks its tags, articles, documents and
 * feed from the user's side. One running instance, its page and its sample group serve the whole
 * sequence, so what a test creates, changes or deletes stays there for those after it. Actions go
 * through accessible roles, labels and visible text; the group's data is changed directly where
 * somebody else's change has to be imitated. Many reloads are part of what is checked, because
 * unsaved texts and the last feed must outlive them.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { addArticle } from "../service/articles.ts";
import { addTag } from "../service/tags.ts";
import { findAccessFaults } from "../startPages.ts";
import { startSignedIn } from "../startSignedIn.ts";

let running: Awaited<ReturnType<typeof startSignedIn>>;
let page: Page;
beforeAll(async () => {
  running = await startSignedIn();
  page = running.page;
});
afterAll(() => running.stop());

// Emptying the array in place keeps the one the service holds, so no switch left by a test slows
// the next. The reload closes open forms but leaves localStorage and the request log as they were.
beforeEach(async () => {
  running.service.switches.length = 0;
  await page.reload();
});

/**
 * With exact, a string must match the whole name, so "Удалить" does not also find "Удалить тег
 * Акции". Both helpers read page only when called, which lets them be defined before beforeAll has
 * set it.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const row = (name: string) => page.locator(".row-main", { hasText: name });

test("a tag is created under another, keeps its parent when only its text changes, and is deleted", async () => {
  await button("Теги").click();
  await button("Новый тег").click();
  await button("Создать").click();
  await page.getByText("Введите название тега").waitFor();
  // One that comes from the server only now can be chosen as well, and moves no other away under the hand.
  addTag(running.group, { name: "Склад" });
  await page.evaluate(() => window.desktop.domain("tags.list", { refresh: true }));
  await expect.poll(() => page.getByRole("group").getByText(/./).last().textContent()).toBe("Склад");
  // The spaces around the name must be gone after saving: the deletion question is later looked
  // for as «Акции», with the quotes right against the word.
  await page.getByLabel("Название *").fill(" Акции ");
  await page.getByRole("checkbox", { name: /^Цены/ }).check();
  await button("Создать").click();

  await row("Акции").click();
  await page.getByText("Родительские теги (1)").waitFor();
  // A tag is not offered as its own parent. count() does not wait, so the wait for the open form
  // has to come first, or 0 would prove nothing.
  expect(await page.getByRole("checkbox", { name: /^Акции/ }).count()).toBe(0);
  await page.getByLabel("Описание").fill("Скидки на месяц");
  await button("Сохранить").click();
  await row("Скидки на месяц").click();
  await page.getByText("Родительские теги (1)").waitFor();
  expect(await findAccessFaults(page)).toEqual([]);
  await button("Отмена").click();

  await page.getByPlaceholder("Поиск по названию...").fill("Акц");
  await expect.poll(() => page.locator(".row-main").count()).toBe(1);
  await button("Удалить тег Акции").click();
  await page.getByText("«Акции» будет удалён.").waitFor();
  await button("Удалить").click();
  await page.getByText("По запросу «Акц» ничего не совпало").waitFor();

  // The focus goes on to the next row instead of being lost with the deleted one.
  await button("Очистить поиск").click();
  await button("Удалить тег Клиенты").click();
  await button("Удалить").click();
  await row("Клиенты").waitFor({ state: "detached" });
  await expect.poll(() => page.locator(".row-main:focus").count()).toBe(1);
});

test("an article is written, also after its form or window was closed, and opens with all that was written", async () => {
  await button("Статьи").click();
  await button("Новая статья").click();
  // Typing without a click shows that the title has the focus when the form opens, and Enter that
  // it leads on to the content, where "Заявления" is found below.
  await page.keyboard.type("Отпуска летом");
  await page.keyboard.press("Enter");
  await page.keyboard.type("Заявления");
  await button("Опубликован").click();
  await button("По приглашению").click();
  await page.getByRole("checkbox", { name: "Регламенты" }).check();
  await button("Закрыть").click();
  await button("Новая статья").click();
  await expect.poll(() => page.getByLabel("Содержание").inputValue()).toBe("Заявления");
  await page.getByLabel("Содержание").fill("Заявления до мая");
  await page.reload();
  await button("Статьи").click();
  await button("Новая статья").click();
  await page.getByText("Здесь то, что вы не успели сохранить").waitFor();
  await button("Создать").click();
  await row("Заявления до мая").click();
  await page.getByText("Теги (1)").waitFor();
  expect(await button("Опубликован").getAttribute("aria-pressed")).toBe("true");
  expect(await button("По приглашению").getAttribute("aria-pressed")).toBe("true");

  // The text ends in a space, so the comparison after reopening also shows that unsaved text comes
  // back untrimmed.
  const longText = `Заявления до июня. ${"Отпускные приходят за три дня. ".repeat(4)}`;
  await page.getByLabel("Содержание").fill(longText);
  await page.reload();
  // This saves a different text while the unsaved one waits in storage. The function runs inside
  // the page and cannot see the test's variables, so the title is written out again.
  await page.evaluate(async () => {
    const { domain } = window.desktop;
    const [article] = (await domain("articles.list", { search: "Отпуска летом" })) as { id: number }[];
    const fields = { title: "Отпуска летом", description: "Заявления до апреля" };
    await domain("articles.save", { id: article?.id, fields, tagIds: null });
  });
  await button("Статьи").click();
  await row("Заявления до апреля").click();
  await page.getByText("С тех пор текст изменили").waitFor();
  // The unsaved text wins over the newer saved one, with a notice. Only after its deletion is
  // confirmed does the form show "Заявления до апреля".
  await expect.poll(() => page.getByLabel("Содержание").inputValue()).toBe(longText);
  await button("Отмена").click();
  await page.getByText("Удалить новый текст?").waitFor();
  await button("Удалить").click();
  await row("Заявления до апреля").click();
  await expect.poll(() => page.getByLabel("Содержание").inputValue()).toBe("Заявления до апреля");
  // Also at once after the last letter.
  await page.getByLabel("Содержание").fill(longText);
  await button("Отмена").click();
  await button("Удалить").click();
});

test("a section is named when it opens, and what others see happen there is said", async () => {
  const isSaid = async (words: string, act: () => Promise<void>) => {
    // Listening starts before the act, since an announcement could be gone again by the time the
    // act is done.
    const hearing = page.getByRole("status").getByText(words, { exact: true }).waitFor();
    await act();
    await hearing;
  };
  await button("Документы").press("Enter");
  await page.getByRole("region", { name: "Документы" }).and(page.locator(":focus")).waitFor();
  const first = page.locator(".row-main").first();
  await isSaid("Выбрано", () => first.press("Space"));
  await isSaid("Выбор снят", () => first.press("Space"));
  await isSaid("Скопировано", () => button("Скопировать ссылку").press("Enter"));
  await isSaid("Ничего не найдено", () => page.getByPlaceholder("Поиск документов…").fill("Щука"));
});

test("two windows with the same form keep a text each", async () => {
  await button("Статьи").click();
  await button("Вкладка: Статьи").click({ button: "right" });
  // The wait for the new window starts before the click that opens it; begun afterwards, it could
  // miss the event.
  const opening = page.context().waitForEvent("page");
  await page.getByRole("menuitem", { name: "Открыть в отдельном окне" }).click();
  const other = await opening;
  await other.getByRole("button", { name: "Новая статья" }).click();
  await other.getByLabel("Содержание").fill("Из другого окна");
  // Both windows share localStorage, so this makes sure the other text is stored before that
  // window is closed.
  await other.waitForFunction(() => JSON.stringify(localStorage).includes("Из другого окна"));

  await button("Статьи").click();
  await button("Новая статья").click();
  const text = page.getByLabel("Содержание");
  await expect.poll(() => text.inputValue()).toBe("");
  await text.fill("Из этого окна");
  await other.close();
  await page.reload();
  await button("Статьи").click();
  // A set leaves the order of the two texts open, yet it only reaches two entries if the forms
  // opened with different ones.
  const found = new Set<string>();
  for (let form = 1; form <= 2; form++) {
    await button("Новая статья").click();
    await page.getByText("Здесь то, что вы не успели сохранить").waitFor();
    found.add(await text.inputValue());
    await button("Отмена").click();
  }
  expect(found).toEqual(new Set(["Из этого окна", "Из другого окна"]));
});

test("an article opens with its newest text; whoever writes over a newer one is told, and may replace it or leave it", async () => {
  const [article] = running.group.articles;
  if (!article) throw new Error("The sample groups have changed");
  // Changes the group's own article object in place, as a colleague's save would. The time one
  // second ahead makes this text count as newer than what was loaded before.
  const write = (content: string) =>
    Object.assign(article, { content, updated_at: new Date(Date.now() + 1000).toISOString() });
  const text = page.getByLabel("Содержание");
  await button("Статьи").click();
  await row(article.title).waitFor();
  // The list must have finished loading first, or it could already hold the text written next and
  // the test would not show that opening fetches it.
  await page.getByText("Синхронизация с сервером…").waitFor({ state: "detached" });
  write("Новее списка");
  await row(article.title).click();
  await expect.poll(() => text.inputValue()).toBe("Новее списка");
  await text.fill("Моя правка");
  write("Правка коллеги");
  await button("Сохранить").click();
  await page.getByText("Пока вы писали, текст изменили.").waitFor();
  await button("Отмена").click();

  await row("Правка коллеги").click();
  await text.fill("Моя правка");
  write("Вторая правка");
  await button("Сохранить").click();
  await page.getByText("Пока вы писали, текст изменили.").waitFor();
  // After a key it is no second half of a double click.
  await page.keyboard.press("Shift");
  await button("Сохранить").click();
  await row("Моя правка").waitFor();
  await expect.poll(() => article.content).toBe("Моя правка");

  // Whoever has begun a new line before the newest text is here goes on in it.
  write("Третья правка");
  // Holding the list back for a second leaves time to open the form with the old text and add a
  // line before the newest one arrives.
  running.service.switches.push({ match: "/api/articles?page=1&limit=50", times: 1, delayMs: 1000 });
  await row("Моя правка").click();
  await text.press("Control+End");
  await text.press("Enter");
  const written = await text.inputValue();
  expect(written).toMatch(/правка\n$/);
  await page.locator(".row-main", { hasText: "Третья правка" }).waitFor();
  expect(await text.inputValue()).toBe(written);
});

test("the feed opens with what it showed last, and shows the filter that was chosen last", async () => {
  const { log, switches } = running.service;
  // The log is not emptied between tests, so the exact numbers below rely on no earlier test
  // having asked for the feed.
  const requests = () => log.filter(({ path }) => path.includes("/api/feed")).length;
  await button("Что нового").click();
  await page
    .getByRole("button", { name: /^Документ: / })
    .first()
    .waitFor();
  expect(requests()).toBe(1);

  // The answer to the first choice comes after that to the second.
  switches.push({ match: "type=document", delayMs: 1500 });
  await page.getByRole("tab", { name: "Документы" }).click();
  await page.getByRole("tab", { name: "Статьи" }).click();
  await page
    .getByRole("button", { name: /^Статья: / })
    .first()
    .waitFor();
  // Two seconds outlast the 1.5 second delay, so the late answer for documents has come by the
  // time their absence is checked.
  await page.waitForTimeout(2000);
  expect(await page.getByRole("button", { name: /^Документ: / }).count()).toBe(0);

  await page.reload();
  await button("Что нового").click();
  await page
    .getByRole("button", { name: /^Статья: / })
    .first()
    .waitFor();
  // Three requests are the opening and the two filter choices; reopening after the reload adds
  // none, as the stored feed is shown.
  expect(requests()).toBe(3);

  // A savedAt of 0 makes the stored feed look very old, so the next opening has to ask again and
  // the count goes from 3 to 4.
  await page.evaluate(() => {
    for (const [key, text] of Object.entries(localStorage)) {
      if (key.startsWith("feed-cache"))
        localStorage.setItem(key, text.replace(/"savedAt":\d+/, '"savedAt":0'));
    }
  });
  await page.reload();
  await button("Что нового").click();
  await expect.poll(requests).toBe(4);
});

test("whoever has read on in the feed stays there when something new comes", async () => {
  // Counting down adds "Заметка 1" last, which makes it the newest and puts "Заметка 50" far below
  // it.
  for (let number = 60; number > 0; number--) addArticle(running.group, { title: `Заметка ${number}` });
  await button("Что нового").click();
  // Opening alone could show the feed stored by an earlier test, without these articles.
  await button("Обновить ленту").click();
  const item = (title: string) => page.getByRole("listitem").filter({ has: button(`Статья: ${title}`) });
  await item("Заметка 1").hover();
  // Each try scrolls 300 pixels further, until "Заметка 50" has been loaded and rendered.
  await expect
    .poll(async () => {
      await page.mouse.wheel(0, 300);
      return item("Заметка 50").count();
    })
    .toBe(1);
  const place = Number(await item("Заметка 50").getAttribute("aria-posinset"));

  addArticle(running.group, { title: "Свежая" });
  // Moves the page's clock six minutes on and reports focus, as if the reader had come back to the
  // window after a while.
  await page.evaluate(() => {
    const later = Date.now() + 6 * 60_000;
    Date.now = () => later;
    window.dispatchEvent(new Event("focus"));
  });
  // The new article counts above the reader's place: an item at position 50 must now say 51, and
  // must still be rendered to say so.
  await expect.poll(() => item("Заметка 50").getAttribute("aria-posinset")).toBe(String(place + 1));
});
