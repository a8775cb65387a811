/*
 * Drives the page of the interface kit in a real browser and checks focus, keyboard, pointer,
 * layout and live data as a user would meet them. The tests share one set of pages, started once,
 * and each opens the kit afresh with a query that sets things such as text size, open dialog or
 * number of tabs. Positions are measured with `boxOf` just before they are used, since the layout
 * may have moved. Where the page follows with a delay the tests poll; where time itself matters
 * they stop the page's clock and move it by hand.
 */
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { FakeAnswer } from "./fakeDesktop.ts";
import { findAccessFaults, startPages } from "./startPages.ts";

let pages: Awaited<ReturnType<typeof startPages>>;
beforeAll(async () => {
  pages = await startPages();
});
afterAll(() => pages.close());

/**
 * The heading is awaited so that the tests begin with a rendered page.
 */
async function openKit(query: string) {
  const page = await pages.open(`/kit.html?${query}`);
  await page.getByRole("heading", { name: "Набор элементов" }).waitFor();
  return page;
}

/** The kit with a clock that moves only when the test says so. */
async function openStopped() {
  const page = await openKit("size=lg");
  await page.clock.install({ time: 0 });
  // The timers that it has set so far would still go by the other clock.
  await page.reload();
  await page.getByRole("heading", { name: "Набор элементов" }).waitFor();
  // The clock jumps to one minute and stands still there; from now on `runFor` moves it. The
  // heading is awaited first, while time still runs for the loading page.
  await page.clock.pauseAt(60_000);
  return page;
}

/**
 * Playwright gives null for an element that is not visible. Throwing here names the cause, where
 * the sums below would fail less clearly.
 */
async function boxOf(locator: Locator) {
  const box = await locator.boundingBox();
  if (!box) throw new Error("It is not on the page");
  return { ...box, right: box.x + box.width, bottom: box.y + box.height, centerX: box.x + box.width / 2 };
}

/**
 * The pattern leaves out other buttons in the list, so that `nth` counts tabs alone.
 */
const tabNames = (page: Page) =>
  page.getByRole("list", { name: "Вкладки приложения" }).getByRole("button", { name: /^Вкладка: / });
const dialog = (page: Page) => page.getByRole("dialog");

test.each(["theme=light&open=form", "theme=dark&open=confirm"])("nobody is kept out: %s", async (query) => {
  expect(await findAccessFaults(await openKit(query))).toEqual([]);
});

test("a dialog keeps the focus, closes on Escape and gives the focus back", async () => {
  const page = await openKit("size=lg");
  const opener = page.getByRole("button", { name: "Форма" });
  await opener.click();
  await page.getByLabel("Email", { exact: true }).last().press("Tab");
  // The eye of the password is skipped: from the password straight on to the buttons.
  await page.keyboard.press("Tab");
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Отмена");
  // Several more presses show that the focus goes round inside the dialog instead of leaving it
  // after the last button.
  for (let press = 0; press < 4; press++) {
    await page.keyboard.press("Tab");
    expect(await dialog(page).evaluate((box) => box.contains(document.activeElement))).toBe(true);
  }
  await page.keyboard.press("Escape");
  expect(await dialog(page).count()).toBe(0);
  expect(await opener.evaluate((button) => button === document.activeElement)).toBe(true);
});

test("Ctrl+A takes the text of the dialog on top, and nothing behind it", async () => {
  const page = await openKit("open=busy");
  const selected = () => page.evaluate(() => getSelection()?.toString());
  // Beside the box the focus is lost to the page behind.
  for (const prepare of [() => page.keyboard.press("Tab"), () => page.mouse.click(5, 400)]) {
    await prepare();
    await page.keyboard.press("Control+a");
    // The pattern is anchored at both ends, so a single word from the page behind would make it
    // fail.
    expect(await selected()).toMatch(
      /^Удалить копию\?\s+Копия от 24\.12\.2026, 16:05 будет удалена безвозвратно\.\s*$/,
    );
  }
});

test("a question takes a very long Russian paragraph at once", async () => {
  const page = await openKit("");
  // The sentence has 29 characters, so the field gets 290,000 of them. The test passes if `fill`
  // is done within its 20 seconds.
  const paragraph = "Очень важный текст, пункт 1. ".repeat(10_000);
  await page.getByPlaceholder("Вопрос…").fill(paragraph, { timeout: 20_000 });
}, 40_000);

test("Ctrl+Z takes back what was typed in one go, and not a letter", async () => {
  const page = await openKit("");
  const question = page.getByPlaceholder("Вопрос…");
  await question.fill("Сколько стоит доставка?");
  await question.press("Home");
  // These are 13 separate key strokes, put before the text because of Home. One Ctrl+Z must take
  // back all of them and still leave what `fill` had set.
  await page.keyboard.type("SMS, e-mail: ");
  await page.keyboard.press("Control+Z");
  await expect.poll(() => question.inputValue()).toBe("Сколько стоит доставка?");
});

test("Ctrl+Z leads out of no form, however often it is pressed", async () => {
  const page = await openKit("");
  const question = page.getByPlaceholder("Вопрос…");
  await question.fill("Сколько стоит доставка?");
  await page.getByRole("button", { name: "Много полей" }).click();
  const name = dialog(page).getByLabel("Название *");
  await name.fill("Планёрка");
  // Three presses are more than this field has changes to take back. The surplus must neither
  // reach the question filled earlier nor move the focus, so what is typed next still lands in the
  // empty name.
  for (let press = 0; press < 3; press++) await page.keyboard.press("Control+Z");
  await page.keyboard.type("Обход");
  expect(await name.inputValue()).toBe("Обход");
  expect(await question.inputValue()).toBe("Сколько стоит доставка?");
});

test("a date stays whole when what was typed is taken back and made again", async () => {
  const page = await openKit("");
  const start = page.getByLabel("Начало");
  await start.fill("");
  // Typed without leading zeros, the date is written out as "12.01.2040 09:00" when Tab leaves the
  // field. Undo and redo have to pass over that rewriting too without leaving a half-made date.
  await page.keyboard.type("12.1.2040 9:00");
  await page.keyboard.press("Tab");
  for (let press = 0; press < 3; press++) await page.keyboard.press("Control+Z");
  for (let press = 0; press < 3; press++) await page.keyboard.press("Control+Shift+Z");
  expect(await start.inputValue()).toBe("12.01.2040 09:00");
});

test("a press that begins inside a dialog and ends beside it does not close it", async () => {
  const page = await openKit("open=form");
  const box = await boxOf(dialog(page));
  await page.mouse.move(box.x + 40, box.y + 100);
  await page.mouse.down();
  // When a press and its release hit different elements, the browser sends the click to their
  // common ancestor, which can look like a click beside the dialog. The plain click further down
  // shows that a real one still closes it.
  await page.mouse.move(20, 400);
  await page.mouse.up();
  expect(await dialog(page).count()).toBe(1);
  await page.mouse.click(20, 400);
  expect(await dialog(page).count()).toBe(0);
});

test("text that was typed in a form is not given up for a click beside it", async () => {
  const page = await openKit("open=long");
  const name = dialog(page).getByLabel("Название *");
  await name.fill("Планёрка");
  await page.mouse.click(20, 400);
  expect(await name.inputValue()).toBe("Планёрка");
  await name.fill("");
  // Text in the search box does not count as typed work: with the name empty again, the click
  // beside closes the dialog.
  await dialog(page).getByRole("searchbox").fill("Анна");
  await page.mouse.click(20, 400);
  expect(await dialog(page).count()).toBe(0);
});

test("a form at work keeps the focus on its button and is sent once", async () => {
  const page = await openKit("open=long");
  await page.clock.install({ time: 0 });
  // Page timers stand still from here, so work that waits for one stays unfinished during the
  // checks.
  await page.clock.pauseAt(60_000);
  await dialog(page).getByRole("button", { name: "Создать" }).press("Enter");
  const atWork = dialog(page).getByRole("button", { name: "Создаём…" });
  await atWork.waitFor();
  expect(await atWork.evaluate((button) => button === document.activeElement)).toBe(true);

  // The array lives in the page and is read through its handle later. The listener is added after
  // the first sending, so it counts only repeated ones, and capturing lets it see them before
  // handlers further down.
  const sent = await page.evaluateHandle(() => {
    const forms: (EventTarget | null)[] = [];
    document.addEventListener("submit", (event) => forms.push(event.target), { capture: true });
    return forms;
  });
  await atWork.press("Enter");
  // Enter in a field submits a form as well, so the second way of sending is tried too.
  await dialog(page).getByLabel("Название *").press("Enter");
  expect(await sent.evaluate((forms) => forms.length)).toBe(0);
});

test("the whole of a long form can be used in the smallest window", async () => {
  const page = await openKit("size=lg&open=long");
  await page.setViewportSize({ width: 680, height: 500 });
  // The smallest distance from the dialog to the four edges of the 680 × 500 window. It is
  // positive only if the dialog lies wholly inside.
  const roomAround = async () => {
    const { x, y, right, bottom } = await boxOf(dialog(page));
    return Math.min(x, y, 680 - right, 500 - bottom);
  };
  await expect.poll(roomAround).toBeGreaterThan(0);
  const box = await boxOf(dialog(page));
  const more = dialog(page).getByRole("button", { name: "Ещё — теги" });
  await more.click();
  await dialog(page).getByRole("checkbox", { name: "Претензии" }).check();
  // The box must be exactly the same, so the tags that were unfolded have to find room within the
  // dialog and may not make it grow or shift.
  expect(await boxOf(dialog(page))).toEqual(box);
});

test("a busy question stays until its cross is used", async () => {
  const page = await openKit("open=busy");
  await page.keyboard.press("Escape");
  await page.mouse.click(20, 400);
  // The button is still found after Escape and a click beside, so neither has closed the dialog.
  expect(await dialog(page).getByRole("button", { name: "Удаляем…" }).isDisabled()).toBe(true);
  // A click beside the dialog, or a button that is disabled now, leaves nothing focused.
  await page.keyboard.press("Tab");
  expect(await dialog(page).evaluate((box) => box.contains(document.activeElement))).toBe(true);
  await dialog(page).getByRole("button", { name: "Закрыть" }).click();
  expect(await dialog(page).count()).toBe(0);
});

test.each(["sm", "lg"])(
  "a dialog follows the pointer and stays in the window at text size %s",
  async (size) => {
    const page = await openKit(`size=${size}&open=form`);
    const header = dialog(page).getByRole("heading", { name: "Сменить вход" });
    // The header is measured anew for each drag, because the one before has moved it. The grip is
    // 5 pixels below its top edge.
    const drag = async (x: number, y: number) => {
      const { centerX, y: top } = await boxOf(header);
      await page.mouse.move(centerX, top + 5);
      await page.mouse.down();
      await page.mouse.move(centerX + x, top + 5 + y);
      await page.mouse.up();
    };
    const rest = await boxOf(dialog(page));
    /** The rounding of the scaled page leaves up to two pixels between where the dialog is and should be. */
    const distanceTo = async (x: number, y: number) => {
      const box = await boxOf(dialog(page));
      return Math.max(Math.abs(box.x - x), Math.abs(box.y - y));
    };
    await drag(100, 50);
    await expect.poll(() => distanceTo(rest.x + 100, rest.y + 50)).toBeLessThan(2);
    await drag(2000, 2000);
    // The margin of 8 pixels scales with the text: 9.2 for "lg" and 7.2 for "sm". A dialog dragged
    // far beyond the 1280 × 800 window should stop with its right and bottom edges that far from
    // the window's.
    const margin = size === "lg" ? 8 * 1.15 : 8 * 0.9;
    const corner = { x: 1280 - margin - rest.width, y: 800 - margin - rest.height };
    await expect.poll(() => distanceTo(corner.x, corner.y)).toBeLessThan(2);
  },
);

test("a menu opens at the pointer, stays in the window and is used by keyboard", async () => {
  const page = await openKit("size=lg");
  const menu = page.getByRole("menu", { name: "Меню" });
  await tabNames(page)
    .nth(1)
    .click({ button: "right", position: { x: 10, y: 10 } });
  const tab = await boxOf(tabNames(page).nth(1));
  // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.6 pixels, which leaves room
  // for rounding.
  expect((await boxOf(menu)).x).toBeCloseTo(tab.x + 10, -0.5);
  await page.keyboard.press("Escape");
  expect(await menu.count()).toBe(0);

  await tabNames(page).last().click({ button: "right" });
  expect((await boxOf(menu)).right).toBeLessThan(1280);
  // Nothing stands to the right of the last tab, so the last item that can be chosen closes the others.
  await page.keyboard.press("ArrowUp");
  await page.keyboard.press("Enter");
  expect(await tabNames(page).allTextContents()).toEqual([expect.stringContaining("Документы")]);
});

test("a click goes through suggestions that have only just come", async () => {
  const page = await openKit("size=lg");
  await page.getByLabel("Поиск тегов").fill("Дог");
  const menu = page.locator(".suggestions > .menu");
  // Starts the menu's animation anew, sets it to the given time and asks what a click in the
  // middle would hit. All this happens in one synchronous call, so no real time passes between
  // setting and asking.
  const isHitAfter = (ms: number) =>
    menu.evaluate((element: HTMLElement, currentTime) => {
      // It may have come a while ago.
      element.style.animation = "none";
      // The result is not needed: the call makes the browser apply the style without animation.
      // Otherwise both changes of the style could be taken together and the animation would not
      // start again.
      element.getAnimations();
      element.style.animation = "";
      for (const animation of element.getAnimations()) Object.assign(animation, { currentTime });
      const { x, y, width, height } = element.getBoundingClientRect();
      return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    }, ms);
  // The change has to fall between 250 and 350 ms: before it the point belongs to something else,
  // after it to the menu.
  expect(await isHitAfter(250)).toBe(false);
  expect(await isHitAfter(350)).toBe(true);
});

test("a list is searched once the typing has rested, and cleared by the cross", async () => {
  const page = await openStopped();
  const field = page.getByRole("searchbox", { name: "Поиск документов…" });
  const searched = page.getByText(/^Ищем: /);
  await field.fill("договор");
  await page.clock.runFor(390);
  await field.fill("договор поставки");
  // 780 ms have passed since the first text, but only 390 since the second. The old search must
  // still stand, which shows that typing restarts the wait; 10 ms more complete the 400.
  await page.clock.runFor(390);
  expect(await searched.textContent()).toBe("Ищем: накладная");
  await page.clock.runFor(10);
  await expect.poll(() => searched.textContent()).toBe("Ищем: договор поставки");

  await page.getByRole("button", { name: "Очистить поиск" }).click();
  // The button that was clicked does not keep the focus; the field gets it back for the next
  // search.
  expect(await field.evaluate((input) => input === document.activeElement)).toBe(true);
  expect(await field.inputValue()).toBe("");
});

test("tabs are one stop for the Tab key, and the arrows choose among them", async () => {
  const page = await openKit("size=lg");
  const tabs = page.getByRole("tablist", { name: "Состояние" });
  await tabs.getByRole("tab", { name: "Все" }).press("ArrowRight");
  await page.keyboard.press("ArrowRight");
  // Among tabs the arrows select as they move, so the same tab must be both selected and focused.
  const last = tabs.getByRole("tab", { name: "Скоро", selected: true });
  expect(await last.evaluate((tab) => tab === document.activeElement)).toBe(true);
  await page.keyboard.press("Tab");
  expect(await tabs.evaluate((list) => list.contains(document.activeElement))).toBe(false);
});

test("choices are one stop for the Tab key, arrows lead along them, and a blank chooses", async () => {
  const page = await openKit("size=lg");
  const choices = page.getByRole("group", { name: "Какие чаты показывать" });
  const focused = () => choices.locator(":focus").allTextContents();
  const chosen = choices.locator("[aria-pressed=true]");
  // The checkbox is the stop just before the group, so one Tab from it shows where the group is
  // entered.
  await page.getByRole("region", { name: "Выбор" }).getByRole("checkbox", { name: "Выбрать все" }).focus();
  await page.keyboard.press("Tab");
  await expect.poll(focused).toEqual(["Мои"]);
  await page.keyboard.press("ArrowLeft");
  await expect.poll(focused).toEqual(["Все"]);
  await page.keyboard.press("Tab");
  await expect.poll(focused).toEqual([]);
  await page.keyboard.press("Shift+Tab");
  // The arrow had moved the focus to "Все", yet coming back leads to "Мои": the group's one stop
  // belongs to the chosen button and not to the last focused one.
  await expect.poll(focused).toEqual(["Мои"]);
  await page.keyboard.press("ArrowRight");
  // Unlike the tabs, these buttons are only focused by the arrow. The choice changes to "Чужие"
  // with the blank.
  expect(await chosen.textContent()).toBe("Мои");
  await page.keyboard.press("Space");
  await expect.poll(() => chosen.textContent()).toBe("Чужие");
});

test("a disabled control explains itself, above it or, where there is no room, below", async () => {
  const page = await openKit("size=lg");
  const control = page.getByRole("button", { name: "Недоступна, но объяснена" });
  const tip = page.getByRole("tooltip", { name: /Сначала подключите группу/ });
  // `force` skips Playwright's check that the element itself receives the pointer, which a
  // disabled control need not do.
  await control.hover({ force: true });
  await tip.waitFor();
  expect((await boxOf(tip)).bottom).toBeLessThan((await boxOf(control)).y);

  await page.mouse.move(0, 0);
  // Leaving the control first makes the next hover a new one. Scrolled to the upper edge, it has
  // no room for the tip above it.
  await control.evaluate((button) => button.scrollIntoView({ block: "start" }));
  await control.hover({ force: true });
  await tip.waitFor();
  await expect.poll(async () => (await boxOf(tip)).y - (await boxOf(control)).bottom).toBeGreaterThan(0);
});

test("a tip that has come with the focus makes way for the hand", async () => {
  const page = await openKit("size=lg");
  const tip = page.getByRole("tooltip", { name: /Метки для документов/ });
  await page.getByRole("button", { name: "С подсказкой" }).focus();
  await tip.waitFor();
  // The pointer moves nowhere near the button: any movement of the mouse should end a tip that the
  // keyboard brought.
  await page.mouse.move(5, 5);
  await tip.waitFor({ state: "detached" });
});

test("a divider follows the pointer, and its place is kept until a double click", async () => {
  const page = await openKit("size=lg");
  const divider = page.getByRole("separator", { name: "Изменить ширину списка диалогов" });
  await divider.scrollIntoViewIfNeeded();
  const rest = await boxOf(divider);
  // The way starts from the place measured at the beginning, so this helper fits only while the
  // divider still stands there.
  const drag = async (distance: number) => {
    await page.mouse.move(rest.centerX, rest.y + 20);
    await page.mouse.down();
    await page.mouse.move(rest.centerX + distance, rest.y + 20, { steps: 3 });
    await page.mouse.up();
  };
  await drag(80);
  // It is drawn a moment after the hand has moved; the rest is the rounding of the scaled page.
  await expect.poll(async () => Math.abs((await boxOf(divider)).x - rest.x - 80)).toBeLessThan(2);
  const width = await divider.getAttribute("aria-valuenow");
  await page.reload();
  // The same width after a reload means that it was stored and not just held by the page.
  expect(await divider.getAttribute("aria-valuenow")).toBe(width);
  await divider.dblclick();
  expect(await divider.getAttribute("aria-valuenow")).toBe("320");
  await divider.press("ArrowLeft");
  await page.reload();
  // One press of the arrow takes 16 from the 320 that the double click restored, and this width
  // outlives a reload as well.
  expect(await divider.getAttribute("aria-valuenow")).toBe("304");
});

test("sheets are put in order by hand and by keyboard", async () => {
  const page = await openKit("size=lg");
  const sheets = page.getByRole("region", { name: "Листы" }).getByRole("listitem");
  // Reduces each sheet to the word that identifies it. The list has one more item behind the four
  // sheets, the free place, which `slice` leaves out.
  const files = async () =>
    (await sheets.allTextContents()).map((text) => /Договор|scan|IMG|Накладная/.exec(text)?.[0]).slice(0, 4);
  // Rows get their heights when they come into view, which must not move the page under the pressed button.
  await sheets.nth(0).scrollIntoViewIfNeeded();
  await sheets.nth(0).hover();
  await page.mouse.down();
  // A hand is never quite still, and lets go once it sees where the sheet would land.
  await expect
    .poll(async () => {
      await sheets.nth(2).hover();
      return page.locator(".page-sheet.lands-after").count();
    })
    .toBe(1);
  // The first sheet lands after the third: Договор, scan, IMG, Накладная become scan, IMG,
  // Договор, Накладная.
  await page.mouse.up();
  await expect.poll(files).toEqual(["scan", "IMG", "Договор", "Накладная"]);

  const later = sheets.nth(1).getByRole("button", { name: "Сдвинуть вперёд" });
  await later.press("Enter");
  // The key goes to whatever has the focus, because `later` would now find the button of another
  // sheet. IMG moves from the second place to the third and then to the last, provided the focus
  // travels with it.
  await page.keyboard.press("Enter");
  expect(await files()).toEqual(["scan", "Договор", "Накладная", "IMG"]);
  // It can't go any further, so the sheet itself has the focus.
  const last = sheets.nth(3).getByRole("button", { name: "Страница 4" });
  expect(await last.evaluate((button) => button === document.activeElement)).toBe(true);

  // The second click of the pair must not remove the sheet that moves up into the free space: only
  // "scan" may go.
  await sheets.nth(0).getByRole("button", { name: "Убрать" }).dblclick();
  expect((await files()).slice(0, 3)).toEqual(["Договор", "Накладная", "IMG"]);
  await sheets.nth(1).getByRole("button", { name: "Убрать" }).press("Enter");
  // With Накладная removed, IMG becomes the second page and takes over the focus, so a keyboard
  // user does not lose the place.
  await sheets.nth(1).getByRole("button", { name: "Страница 2" }).and(page.locator(":focus")).waitFor();
});

test("a sheet lands where the mark stands: between two others, and on the free place behind the last", async () => {
  const page = await openKit("size=lg");
  const sheets = page.getByRole("region", { name: "Листы" }).getByRole("listitem");
  const files = async () =>
    (await sheets.allTextContents()).map((text) => /Договор|scan|IMG|Накладная/.exec(text)?.[0]).slice(0, 4);
  const [first = "", second = "", third = "", fourth = ""] = await files();
  await sheets.last().scrollIntoViewIfNeeded();
  // The target is given as the index of a list item and a distance from its left edge, where a
  // negative one points into the gap before it. The button is released only once the expected mark
  // is shown.
  const drag = async (from: number, [index, distance]: [number, number], mark: string) => {
    await sheets.nth(from).hover();
    await page.mouse.down();
    // A hand is never quite still, and the rows may get their heights only now.
    const isMarked = async () => {
      const { x, y } = await boxOf(sheets.nth(index));
      await page.mouse.move(x + distance, y + 60);
      return page.locator(`.page-sheet.${mark}`).count();
    };
    await expect.poll(isMarked).toBe(1);
    await page.mouse.up();
  };

  // Two pixels to the left of the third sheet the mark belongs to the second, and the first sheet
  // lands between them.
  await drag(0, [2, -2], "lands-after");
  await expect.poll(files).toEqual([second, first, third, fourth]);
  // Twelve pixels to the left of a sheet the mark stands before that sheet instead; the last sheet
  // goes between the first two.
  await drag(3, [1, -12], "lands-before");
  await expect.poll(files).toEqual([second, fourth, first, third]);
  // Index 4 is the free place, so the first sheet goes to the very end.
  await drag(0, [4, 30], "lands-after");
  await expect.poll(files).toEqual([fourth, first, third, second]);
});

test("a tab is dragged along the bar, out of it, or not at all", async () => {
  const page = await openKit("size=lg");
  const names = async () =>
    (await tabNames(page).allTextContents()).map(
      (name) => /Главная|Договор|Сроки|Планёрка|Документы/.exec(name)?.[0],
    );
  const drag = async (from: number, x: number, y: number) => {
    const tab = await boxOf(tabNames(page).nth(from));
    await page.mouse.move(tab.centerX, tab.y + 15);
    await page.mouse.down();
    await page.mouse.move(x, y, { steps: 3 });
    await page.mouse.up();
  };
  const active = page.locator("[aria-current=page]");

  const third = await boxOf(page.locator(".tab").nth(2));
  // Three pixels past the middle of its neighbour are enough to change places. The active tab
  // stays the same, so a drag does not choose the tab that it moves.
  await drag(1, third.centerX + 3, third.y + 15);
  await expect.poll(names).toEqual(["Главная", "Сроки", "Договор", "Планёрка", "Документы"]);
  expect(await active.textContent()).toContain("Главная");

  const second = await boxOf(tabNames(page).nth(1));
  // A movement of five pixels that ends on the tab itself counts as a click and chooses it.
  await drag(1, second.centerX + 5, second.y + 15);
  await expect.poll(() => active.textContent()).toContain("Сроки");

  const bar = await boxOf(page.getByRole("banner"));
  // The limit for leaving lies between 15 and 17 pixels below the bar: at 15 all five tabs remain,
  // at 17 the dragged one is gone from the bar.
  await drag(1, 400, bar.bottom + 15);
  expect(await names()).toHaveLength(5);
  await drag(1, 400, bar.bottom + 17);
  await expect.poll(names).toHaveLength(4);
});

test.each([6, 12])("no tab of %s changes its width when another is chosen", async (count) => {
  const page = await openKit(`size=lg&tabs=${count}`);
  const widths = () =>
    page.locator(".tab").evaluateAll((tabs) => tabs.map((tab) => tab.getBoundingClientRect().width));
  const before = await widths();
  for (const tab of await tabNames(page).all()) {
    await tab.press("Enter");
    // The widths are compared only when the pressed tab has become the current one; before that
    // they would still be those of the previous choice.
    await tab.and(page.locator("[aria-current=page]")).waitFor();
    expect(await widths()).toEqual(before);
  }
});

test("only at an end behind which there are more do the tabs fade", async () => {
  const page = await openKit("size=lg&tabs=12");
  await page.emulateMedia({ reducedMotion: "no-preference" });
  // Reads the fades at both ends from the computed style. At the start of the row more tabs lie
  // only behind the end, which gives 0 and 24 pixels; with the last tab chosen it is the reverse.
  const fades = () =>
    page.locator(".tabs").evaluate((tabs) => {
      const style = getComputedStyle(tabs);
      return ["--fade-start", "--fade-end"].map((end) => style.getPropertyValue(end));
    });
  await expect.poll(fades).toEqual(["0px", "24px"]);
  await tabNames(page).last().press("Enter");
  await expect.poll(fades).toEqual(["24px", "0px"]);
});

test("the active tab stays in view while the window gets narrower", async () => {
  const page = await openKit("size=lg&tabs=12");
  await tabNames(page).nth(6).click();
  for (const width of [900, 700]) {
    await page.setViewportSize({ width, height: 600 });
    // List and tab are measured together on each attempt, as both may move after the window has
    // changed.
    const isInView = async () => {
      const list = await boxOf(page.getByRole("list", { name: "Вкладки приложения" }));
      const tab = await boxOf(page.locator(".tab.active"));
      return tab.x >= list.x && tab.right <= list.right;
    };
    await expect.poll(isInView).toBe(true);
  }
});

test("the buttons of a file stay in view beside a long reason", async () => {
  const page = await openKit("size=lg");
  await page.setViewportSize({ width: 600, height: 600 });
  const queue = page.getByRole("region", { name: "Отправка документов" });
  // Compares right edges, so a reason that pushed the button out of its section would be noticed.
  const isInView = async () =>
    (await boxOf(queue.getByRole("button", { name: "Удалить" }))).right <= (await boxOf(queue)).right;
  await expect.poll(isInView).toBe(true);
});

test("the core moves calmly, and rests when nobody uses the window", async () => {
  const page = await openStopped();
  // Wraps `clearRect` for all canvases of the page and counts its calls, taking each as one
  // picture. The original still runs with the same context and arguments, so the drawing goes on
  // as before.
  const paints = await page.evaluateHandle(() => {
    const counted = { count: 0 };
    const { clearRect } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.clearRect = function (...area) {
      counted.count++;
      clearRect.apply(this, area);
    };
    return counted;
  });
  /** How many pictures a second of the paused clock brings. */
  const paintsInSecond = async () => {
    const before = await paints.evaluate(({ count }) => count);
    await page.clock.runFor(1000);
    return (await paints.evaluate(({ count }) => count)) - before;
  };
  await page.getByRole("region", { name: "Знак" }).scrollIntoViewIfNeeded();
  await page.mouse.move(300, 300);
  // Each attempt runs another second of the stopped clock. Between 17 and 24 pictures a second are
  // accepted as calm.
  await expect.poll(paintsInSecond).toBeGreaterThanOrEqual(17);
  expect(await paintsInSecond()).toBeLessThanOrEqual(24);
  // After 30 seconds without input nothing may be painted any more, and a small movement of the
  // pointer has to start it again.
  await page.clock.runFor(30_000);
  expect(await paintsInSecond()).toBe(0);
  await page.mouse.move(310, 300);
  expect(await paintsInSecond()).toBeGreaterThanOrEqual(17);
});

test("the home button says so when the hub is already there", async () => {
  const page = await openKit("size=lg");
  await page.getByRole("button", { name: "На главную" }).click();
  await page.getByText("Вы уже на главной странице приложения с группами").waitFor();
});

test("a live list shows the newest answer and keeps it when a read fails", async () => {
  const page = await openKit("size=lg");
  // Sets what the next readings of the groups will get, then reports a change so that the list
  // reads at once.
  const answer = (next: FakeAnswer) =>
    page.evaluate((next) => {
      window.fakeDesktop.answers.listGroups = next;
      window.fakeDesktop.emit("onChatEvent", { kind: "groups-changed" });
    }, next);
  const list = page.getByRole("region", { name: "Группы" });

  // The first reading is answered 200 ms late and so after the second. The pause of 300 ms gives
  // it time to arrive; if it replaced the newer answer, "old" would be shown.
  await answer({ data: [{ short_name: "old" }], delayMs: 200 });
  await answer({ data: [{ short_name: "new" }] });
  await list.getByText("new").waitFor();
  await page.waitForTimeout(300);
  expect(await list.getByRole("listitem").allTextContents()).toEqual(["new"]);

  await answer({ error: "Группы не читаются" });
  await list.getByRole("alert").waitFor();
  // The alert stands beside the last good list and does not take its place.
  expect(await list.getByRole("listitem").allTextContents()).toEqual(["new"]);
});

test("a tab in the background reads once, when it is shown again", async () => {
  const page = await openKit("size=lg");
  const reads = () =>
    page.evaluate(() => window.fakeDesktop.calls.filter(({ name }) => name === "listGroups").length);
  const news = () => page.evaluate(() => window.fakeDesktop.emit("onChatEvent", { kind: "groups-changed" }));
  const isShown = page.getByRole("checkbox", { name: "Вкладка на виду" });

  await isShown.uncheck();
  const before = await reads();
  await news();
  await news();
  expect(await reads()).toBe(before);
  await isShown.check();
  // Two changes were reported while the tab was hidden, but showing it brings one reading. Once it
  // is in view, the next change is read directly, which makes two.
  await expect.poll(reads).toBe(before + 1);
  await news();
  expect(await reads()).toBe(before + 2);
});
