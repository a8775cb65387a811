/*
 * Tries out what surrounds the screens of a window: its tabs, the change of groups, links,
 * notifications and focus. The desktop side is a fake that gives prepared answers, takes events
 * and records every call. Most tests therefore first replace an answer, then do what makes the
 * window ask for it, and then poll the page or the recorded calls. The fake doesn't connect its
 * answers with each other: a successful switch shows another group only if the test has also
 * replaced the status. Each test has pages of its own.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { FakeAnswer } from "../fakeDesktop.ts";
import { startPages } from "../startPages.ts";

let pages: Awaited<ReturnType<typeof startPages>>;
beforeAll(async () => {
  pages = await startPages();
});
afterAll(() => pages.close());

/** What the main process says while a group is active; each has a user of its own. */
function status(active: string | null, connected = ["sales", "logistika"]): FakeAnswer {
  const groups = connected.map((short_name) => ({
    short_name,
    display_name: short_name,
    email: "anna@example.org",
    has_password: true,
    is_active: short_name === active,
    user_id_on_server: 1,
    user_name: `Анна из ${short_name}`,
    user_is_admin: 0,
    user_role: "Редактор",
  }));
  // Without an active group this object is built all the same, but the expression below passes
  // null on in its place.
  const cachedUser = { id: 1, name: `Анна из ${active}`, email: null, is_admin: false, role: "Редактор" };
  return { data: { groups, hasCookie: true, cachedUser: active && cachedUser } };
}

/**
 * The view is encoded because JSON has quotes and braces, and could hold an "&" that would end the
 * value too early.
 */
const popout = (view: object, group: string) =>
  `/#korvan-tab=${encodeURIComponent(JSON.stringify(view))}&korvan-group=${group}`;

/**
 * A test's own answers are spread last and so win over the common ones. The path matters only for
 * a window that starts with a view of its own.
 */
async function openWindow(answers: Record<string, FakeAnswer> = {}, path = "/") {
  const page = await pages.open(path, {
    answers: {
      authStatus: status("sales"),
      "theme.get": { data: { theme: "light" } },
      "textSize.get": { data: { textSize: "lg" } },
      "backups.checkRecovery": { data: {} },
      "push.notificationsUnread": { data: {} },
      "shortcuts.status": { data: {} },
      "updates.getState": { data: {} },
      "docs.countsByGroup": { data: {} },
      ...answers,
    },
  });
  // What a test answers from here on is news to the window.
  await expect.poll(() => calls(page, "authStatus")).toBeGreaterThan(0);
  return page;
}

/**
 * Merged by name, so answers that aren't mentioned stay as they were.
 */
const answer = (page: Page, answers: Record<string, FakeAnswer>) =>
  page.evaluate((given) => void Object.assign(window.fakeDesktop.answers, given), answers);
const emit = (
  page: Page,
  member: "onChatEvent" | "onDeepLink" | "onTabsReturn" | "onPushEvent",
  event: unknown,
) => page.evaluate(([name, value]) => window.fakeDesktop.emit(name, value), [member, event] as const);
const calls = (page: Page, name: string) =>
  page.evaluate((wanted) => window.fakeDesktop.calls.filter((call) => call.name === wanted).length, name);

const CLOSE = "Закрыть вкладку: ";
/**
 * The titles are read off the labels of the close buttons, so "Закрыть вкладку: Документы" gives
 * "Документы". The prefix goes along as an argument, because the function runs in the page and
 * can't see this file's constants.
 */
const tabs = (page: Page) =>
  page
    .locator(`[aria-label^="${CLOSE}"]`)
    .evaluateAll((buttons, prefix) => buttons.map((button) => button.ariaLabel?.slice(prefix.length)), CLOSE);
/**
 * Kept to the navigation, since the tab of a section has a button with the same word in its name.
 */
const sectionButton = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "Разделы активной группы" }).getByRole("button", { name });

async function switchGroup(page: Page, group: string) {
  // The button bears the name of whichever group is active. The pattern has to fit the whole name,
  // or the groups' own buttons on the home screen, "logistika · anna@…", would match as well.
  await page.getByRole("button", { name: /^(sales|logistika)$/ }).click();
  await page.getByRole("menuitem", { name: group }).click();
}

test("each group has its own tabs, and its name and user come with them", async () => {
  const page = await openWindow();
  await sectionButton(page, "Документы").click();
  expect(await tabs(page)).toEqual(["Главная", "Документы"]);

  // The status is replaced before the switch, so that the window finds the new group when it asks
  // again.
  await answer(page, { authStatus: status("logistika") });
  await switchGroup(page, "logistika");
  await page.getByText("Анна из logistika").waitFor();
  expect(await tabs(page)).toEqual(["Главная"]);
  expect(await page.title()).toBe("Korvan — logistika — Главная");

  // This time another window makes the change.
  await answer(page, { authStatus: status("sales") });
  await emit(page, "onChatEvent", { kind: "groups-changed" });
  await page.getByRole("button", { name: "sales" }).waitFor();
  // The tabs of the first group have been kept, and the one that was in front is in front again,
  // as the title shows.
  expect(await tabs(page)).toEqual(["Главная", "Документы"]);
  expect(await page.title()).toBe("Korvan — sales — Документы");
  expect(await calls(page, "loginActive")).toBe(0);
  // Each time for the user's present rights.
  await expect.poll(() => calls(page, "profile.get")).toBe(3);
});

test("a group that is chosen in the hub shows its dialogs, and the keys go on in them", async () => {
  const page = await openWindow();
  await answer(page, { authStatus: status("logistika") });
  // Pressed with the keyboard and not clicked, since what counts afterwards is where the focus has
  // gone.
  await page.getByRole("button", { name: /logistika · anna@example.org/ }).press("Enter");
  await expect.poll(() => page.title()).toBe("Korvan — logistika — Чаты");
  await page.locator(".pane:focus-within").waitFor();
  await page.keyboard.press("Tab");
  // The space in the selector matters: after Tab the focus must be on something inside the pane,
  // not on the pane itself or outside it.
  expect(await page.locator(".pane :focus").count()).toBe(1);
});

test("after another group was chosen at the top the keys go on in its tab", async () => {
  const page = await openWindow();
  await sectionButton(page, "AI-помощник").click();
  await answer(page, { authStatus: status("logistika") });
  await switchGroup(page, "logistika");
  await page.locator(".pane:focus").waitFor();

  await answer(page, { authStatus: status("sales") });
  await switchGroup(page, "sales");
  // The assistant was in front when this group was left, so the way back has to end in its
  // question field. The two locators together match only if that very field has the focus.
  await page.getByPlaceholder("Спросите о документах").and(page.locator(":focus")).waitFor();
});

test("a screen that was loaded anew has the focus, as any that was just opened", async () => {
  const page = await openWindow();
  await sectionButton(page, "Теги").press("Enter");
  await page.locator(".pane:focus").waitFor();
  await page.keyboard.press("Control+R");
  await page.locator(".pane:focus").waitFor();
});

test("a click on the end of a tab's name leads to the tab and doesn't close it", async () => {
  const page = await openWindow();
  const names = ["Документы", "Теги", "Статьи"];
  // The middle button opens each section in a tab of its own, and the window stays where it is.
  for (const name of names) await sectionButton(page, name).click({ button: "middle" });
  for (const name of names) {
    const label = page.getByRole("button", { name: `Вкладка: ${name}` }).getByText(name);
    const { x = 0, y = 0, width = 0 } = (await label.boundingBox()) ?? {};
    // Two pixels inside the right edge of the name: for a label at 100 that is 80 wide, the click
    // lands at 178. A close button that reached over the name would be hit there.
    await page.mouse.click(x + width - 2, y + 5);
    await expect.poll(() => page.title()).toBe(`Korvan — sales — ${name}`);
  }
  expect(await tabs(page)).toEqual(["Главная", ...names]);
});

test("coming back to a tab brings back the cursor", async () => {
  const page = await openWindow();
  await page.getByRole("button", { name: "Подключить группу" }).click();
  const link = page.getByLabel("Ссылка группы или имя");
  await link.pressSequentially("dunra");
  // Two steps back from the end of "dunra" put the cursor after "dun". Only if it is still there
  // does the "ma" typed later make "dunmara"; at the end it would make "dunrama".
  await link.press("ArrowLeft");
  await link.press("ArrowLeft");
  await sectionButton(page, "Документы").click({ button: "middle" });
  await page.getByRole("button", { name: "Вкладка: Документы" }).click();
  await page.getByRole("button", { name: "Вкладка: Главная" }).click();
  await page.keyboard.type("ma");
  expect(await link.inputValue()).toBe("dunmara");
});

test("coming back to a tab leads into the dialog that has opened there, not to what it covers", async () => {
  // The suggested names take three seconds, so the user has written into the search field and left
  // the tab before the dialog opens.
  const page = await openWindow({
    pickFiles: { data: [{ path: "/Акт.pdf" }] },
    "docs.suggestNames": { data: [], delayMs: 3000 },
    "docs.previewMerge": { data: [] },
  });
  await sectionButton(page, "Документы").click();
  await page.getByRole("button", { name: "Загрузить файлы" }).click();
  await page.getByPlaceholder("Поиск документов…").fill("акт");
  await page.getByRole("button", { name: "Вкладка: Главная" }).click();
  // The dialog opens in a tab that isn't shown, so it can only be waited for as attached, not as
  // visible.
  await page.getByText("Названия документов").waitFor({ state: "attached" });
  await page.getByRole("button", { name: "Вкладка: Документы" }).click();
  // The search field was the last to have the focus in this tab, but the dialog now lies over it
  // and must get the focus instead.
  await page.locator("[role=dialog]:focus").waitFor();
});

test("only a view that can stand alone is offered a window of its own", async () => {
  const page = await openWindow();
  await page.getByRole("button", { name: "Мои документы" }).click();
  // A locator is looked up anew each time it is used, so this one serves for the menus of both
  // tabs.
  const item = page.getByRole("menuitem", { name: "Открыть в отдельном окне" });
  await page.getByRole("button", { name: "Вкладка: Мои документы" }).click({ button: "right" });
  expect(await item.isDisabled()).toBe(true);
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Вкладка: Главная" }).click({ button: "right" });
  expect(await item.isDisabled()).toBe(false);
});

test("while a switch runs the old screens take no input; a failed one gives them back", async () => {
  // An answer that is pending never comes, so the window stays in the middle of the switch and can
  // be looked at there.
  const page = await openWindow({ switchGroup: { pending: true } });
  await page.getByRole("button", { name: /logistika · anna@example.org/ }).click();
  expect(await page.locator("[inert]").count()).toBe(1);

  const other = await openWindow({ switchGroup: { error: "Группа не подключена" } });
  await switchGroup(other, "logistika");
  // Only after the call has been made do the checks below say something about the failed switch
  // and not about the time before it.
  await expect.poll(() => calls(other, "switchGroup")).toBe(1);
  expect(await other.locator("[inert]").count()).toBe(0);
  expect(await other.title()).toBe("Korvan — sales — Главная");
});

test("a link that comes while the window changes its group is followed once it has", async () => {
  // The switch takes a second, and the link to the first group arrives within it. A second call of
  // switchGroup shows that the link was kept and not dropped.
  const page = await openWindow({ switchGroup: { data: true, delayMs: 1000 } });
  await answer(page, { authStatus: status("logistika") });
  await switchGroup(page, "logistika");
  await emit(page, "onDeepLink", "korvan://documents?group=sales");
  await expect.poll(() => calls(page, "switchGroup")).toBe(2);
  // The second switch takes a second as well, which leaves time to put this status in place before
  // it is read.
  await answer(page, { authStatus: status("sales") });
  await expect.poll(() => page.title()).toBe("Korvan — sales — Документы");
});

test("a window whose group is gone shows that and none of its screens", async () => {
  // The status names another group as the active one, so the window has to sign in to its own,
  // which is counted just below.
  const page = await openWindow(
    { loginActive: { data: { user: null } } },
    popout({ name: "documents" }, "logistika"),
  );
  await page.getByPlaceholder("Поиск документов…").waitFor();
  expect(await calls(page, "loginActive")).toBe(1);

  // Now only one group is connected, and the one this window belongs to is missing from the list.
  await answer(page, { authStatus: status("sales", ["sales"]) });
  await emit(page, "onChatEvent", { kind: "groups-changed" });
  await page.getByRole("heading", { name: "Группа «logistika» отключена" }).waitFor();
  expect(await page.getByPlaceholder("Поиск документов…").count()).toBe(0);
});

test("files that were chosen stay, wherever one clicks while they are read", async () => {
  const scan = { kind: "pdf", path: "/Акт.pdf", name: "Акт.pdf", pageNumber: 1 };
  // Reading takes three seconds, so that "Читаем файлы" is on the screen long enough for a click
  // beside the dialog.
  const page = await openWindow(
    {
      pickFiles: { data: [{ path: scan.path }] },
      "docs.suggestNames": { data: [] },
      "docs.previewMerge": { data: [scan], delayMs: 3000 },
    },
    popout({ name: "documents" }, "sales"),
  );
  await page.getByRole("button", { name: "Загрузить файлы" }).click();
  // The click beside the dialog comes twice, once while the files are read and once when the
  // choice is offered. Neither may throw the files away.
  for (const text of ["Читаем файлы", "Загрузить быстро"]) {
    await page.getByRole("dialog").getByText(text).waitFor();
    await page.mouse.click(5, 5);
  }
  await page.getByRole("button", { name: "Загрузить быстро" }).click();
  await expect.poll(() => calls(page, "docs.uploadFiles")).toBe(1);
});

test("what came of a deletion waits for somebody who looks, and is no news to the other lists", async () => {
  const items = [{ id: 5, server_id: 21, title: "Приказ", filename: "приказ.txt", graph_indexed: 1 }];
  const page = await openWindow({
    "docs.list": {
      data: { items, offset: 0, total: 1, ids: [5], serverFilter: { ids: [] }, processing: {} },
    },
    "docs.deleteMany": { data: { deletedCount: 1, refusedCount: 0 }, delayMs: 1500 },
  });
  await sectionButton(page, "Документы").click({ button: "middle" });
  await sectionButton(page, "Документы").click({ button: "middle" });
  const lists = page.getByRole("button", { name: "Вкладка: Документы" });
  await lists.first().click();
  await page.getByLabel("Выбрать все").click();
  await page.getByRole("button", { name: "Удалить", exact: true }).click();
  // Counted before the deletion is confirmed: a higher number then means that it is done and the
  // lists are being read again, while the home screen is in front.
  const readBefore = await calls(page, "docs.list");
  await page.getByRole("dialog").getByRole("button", { name: "Удалить", exact: true }).click();
  await page.getByRole("button", { name: "Вкладка: Главная" }).click();
  await expect.poll(() => calls(page, "docs.list")).toBeGreaterThan(readBefore);

  // The list that is looked at first is the one that didn't start the deletion, and it shows the
  // note. The other one, opened after it, must not show it a second time.
  await lists.last().click();
  const note = page.getByText("Удалено документов: 1");
  await note.waitFor();
  await lists.first().click();
  await page.getByText("Приказ").first().waitFor();
  expect(await note.isVisible()).toBe(false);
});

test("the refusal of a deletion leaves all tabs when it is tried again", async () => {
  const dialog = {
    id: 7,
    server_id: 8,
    title: "Приёмка",
    user_id: 1,
    access_level: "public",
    created_at: "",
    updated_at: "",
  };
  const page = await openWindow({
    "chat.getDialogs": { data: [dialog] },
    "chat.deleteDialog": { error: "Недостаточно прав" },
  });
  await sectionButton(page, "AI-помощник").click({ button: "middle" });
  await sectionButton(page, "AI-помощник").click({ button: "middle" });
  const lists = page.getByRole("button", { name: "Вкладка: Чаты" });
  const refusal = page.getByText("«Приёмка» не удалён");
  // The pointer is moved onto the entry first, as a user would do to reach the button that deletes
  // it.
  const remove = async () => {
    await page.getByRole("listitem").getByText("Приёмка").hover();
    await page.getByRole("button", { name: /^Удалить диалог/ }).click();
    await page.getByRole("dialog").getByRole("button", { name: "Удалить", exact: true }).click();
  };
  await lists.first().click();
  await remove();
  await refusal.waitFor();
  // The second try never gets an answer, so the old refusal can only vanish because of the try
  // itself, not because of its result.
  await answer(page, { "chat.deleteDialog": { pending: true } });
  await lists.last().click();
  await remove();
  // The refusal was seen in the first tab and the new try was made in the last, so its notice has
  // to go there too.
  await lists.first().click();
  await refusal.waitFor({ state: "detached" });
});

test("an upload goes on after a visit to another group, in whichever tab somebody looks", async () => {
  const page = await openWindow({
    pickFiles: { data: [{ path: "/Акт.txt" }] },
    "docs.suggestNames": { data: [{ name: "Акт.txt" }] },
    "docs.previewMerge": { data: [] },
  });
  await sectionButton(page, "Документы").click({ button: "middle" });
  await sectionButton(page, "Документы").click({ button: "middle" });
  const lists = page.getByRole("button", { name: "Вкладка: Документы" });
  await lists.last().click();
  await page.getByRole("button", { name: "Загрузить файлы" }).click();
  const dialog = page.getByRole("dialog", { name: "Названия документов" });
  await dialog.getByLabel("Акт.txt").fill("Акт сверки");
  // Away and back again, told only through the event, as if another window had made the changes.
  // The loop ends in the group it began in, where the name typed above must still be there.
  for (const group of ["logistika", "sales"]) {
    await answer(page, { authStatus: status(group) });
    await emit(page, "onChatEvent", { kind: "groups-changed" });
    await page.getByRole("button", { name: group, exact: true }).waitFor({ state: "attached" });
  }
  expect(await dialog.getByLabel("Акт.txt").inputValue()).toBe("Акт сверки");
  // Cancelled in the last tab, the upload is over for the first one as well.
  await dialog.getByRole("button", { name: "Отмена" }).click();
  await lists.first().click();
  expect(await dialog.count()).toBe(0);
});

test("tabs of another group never come to the one that is shown", async () => {
  // Every switch fails at first, so the window stays in its group whatever the events below ask
  // for.
  const page = await openWindow({ switchGroup: { error: "Группа не подключена" } });
  await sectionButton(page, "Документы").waitFor();
  const returned = [{ view: { name: "document", documentId: 5 }, title: "Договор" }];
  // This document belongs to a group that is connected but not shown. It is kept for that group
  // and turns up after the switch at the end.
  await emit(page, "onTabsReturn", { items: returned, group: "logistika" });
  const users = { view: { name: "users" }, title: "" };
  // This group isn't among the connected ones. Its document is left out, while the user list,
  // whose view names no single item, joins the tabs of the group that is shown.
  await emit(page, "onTabsReturn", { items: [...returned, users], group: "forgotten" });
  // The switch that the link needs fails. The section opens, but not dialog 5, since that number
  // would mean another dialog in this group.
  await emit(page, "onDeepLink", "korvan://chat?dialogId=5&group=logistika");
  // Nothing of a dialog: only the section.
  await page.getByPlaceholder("Поиск по диалогам").waitFor();
  expect(await tabs(page)).toEqual(["Чаты", "Пользователи"]);
  expect(await calls(page, "chat.getMessages")).toBe(0);

  // Only now can the switch succeed. The document appears once, although two events had brought
  // it.
  await answer(page, { authStatus: status("logistika"), switchGroup: { data: true } });
  await switchGroup(page, "logistika");
  await expect.poll(() => tabs(page)).toEqual(["Главная", "Договор"]);
});

test("a form in a tab behind stays, whatever leads to another group", async () => {
  const page = await openWindow();
  await page.getByRole("button", { name: "Подключить группу" }).click();
  const link = page.getByLabel("Ссылка группы или имя");
  await link.fill("dunmara");
  await sectionButton(page, "Документы").click({ button: "middle" });
  await page.getByRole("button", { name: "Вкладка: Документы" }).click();
  await emit(page, "onTabsReturn", { items: [{ view: { name: "users" }, title: "" }], group: "logistika" });
  await emit(page, "onDeepLink", "korvan://chat?dialogId=5&group=logistika");
  // Both events lead to the other group, but the half-written form would be lost with a switch. A
  // window of its own is opened instead, and this one stays where it is.
  await expect.poll(() => calls(page, "popOutTab")).toBe(1);
  expect(await calls(page, "switchGroup")).toBe(0);
  await page.getByRole("button", { name: "Вкладка: Главная" }).click();
  expect(await link.inputValue()).toBe("dunmara");
});

test("a notification marks the tabs in the background that it concerns, in its own group alone", async () => {
  const page = await openWindow();
  await sectionButton(page, "Документы").click();
  await page.getByRole("button", { name: "На главную" }).click();
  const push = (group: string) =>
    emit(page, "onPushEvent", {
      kind: "message",
      body: JSON.stringify({ message: "Готов", category: "documents", group }),
    });
  // The other group's notification comes first. If it were counted too, the mark would show 2 and
  // not 1.
  await push("logistika");
  await push("sales");
  const news = page.getByTitle("Новые уведомления");
  expect(await news.allTextContents()).toEqual(["1"]);
  await page.getByRole("button", { name: "Вкладка: Документы" }).click();
  // Looking into the tab has used up the mark, so it must not be back once the tab is in the
  // background again.
  await page.getByRole("button", { name: "На главную" }).click();
  expect(await news.count()).toBe(0);
});

test("a tab in the background tells whether its meeting is on", async () => {
  const meeting = (status: string) => ({
    "conf.list": { data: [{ id: 5, status, scheduled_at: "2026-01-12T09:00:00Z" }] },
  });
  const page = await openWindow(meeting("upcoming"));
  // The page's clock is replaced so that half a minute can pass at once. It has to happen before
  // the tab arrives, whose timers would otherwise run on the real clock.
  await page.clock.install();
  const returned = { view: { name: "conference", conferenceId: 5 }, title: "Планёрка" };
  await emit(page, "onTabsReturn", { items: [returned], group: "sales" });
  await page.getByRole("button", { name: "На главную" }).click();
  const tab = (name: string) => page.getByRole("button", { name: `Вкладка: ${name}`, exact: true });
  await tab("Планёрка").waitFor();

  // The list is also read without asking the service. Only calls with "refresh" in their payload
  // are counted here.
  const refreshes = () =>
    page.evaluate(
      () =>
        window.fakeDesktop.calls.filter(
          ({ name, payload }) => name === "conf.list" && JSON.stringify(payload).includes("refresh"),
        ).length,
    );
  for (const { status, name, count } of [
    { status: "live", name: "Планёрка — видеоконференция идёт", count: 1 },
    { status: "ended", name: "Планёрка", count: 2 },
  ]) {
    // Every 30 seconds there is one more refresh, so the count is 1 and then 2. The new state is
    // told through the event, and the second round shows that the asking goes on while the meeting
    // is live.
    await page.clock.fastForward(30_000);
    await expect.poll(refreshes).toBe(count);
    await answer(page, meeting(status));
    await emit(page, "onChatEvent", { kind: "conferences-updated", payload: {} });
    await tab(name).waitFor();
  }
});

test("whoever comes back to a list has it read anew, once the press that leads there has hit", async () => {
  const page = await openWindow({ "tags.list": { data: [] } });
  await sectionButton(page, "Теги").click();
  await page.getByText("Нет тегов").waitFor();
  // Object() turns a missing payload into an empty object, so calls without one can be asked for
  // ifOld too.
  const asked = () =>
    page.evaluate(
      () => window.fakeDesktop.calls.filter(({ payload }) => Object(payload).ifOld === true).length,
    );
  // Event, wait and count are done in one go inside the page, so that the way between test and
  // page can't stretch the 350 milliseconds. In that time nothing may be read yet, or the list
  // could move under a press that is still on its way.
  const askedSoonAfterFocus = page.evaluate(async () => {
    window.dispatchEvent(new Event("focus"));
    await new Promise((resolve) => setTimeout(resolve, 350));
    return window.fakeDesktop.calls.filter(({ payload }) => Object(payload).ifOld === true).length;
  });
  expect(await askedSoonAfterFocus).toBe(0);
  await expect.poll(asked).toBe(1);

  await page.getByRole("button", { name: "Вкладка: Главная" }).click();
  // The window gets the focus while another tab is in front, and the press then leads to the list.
  // Coming back this way has to bring one more reading, which makes two in all.
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await page.getByRole("button", { name: "Вкладка: Теги" }).click();
  await expect.poll(asked).toBe(2);
});

test("the card of a document leads to a list that is read at once, and not some seconds later", async () => {
  const page = await openWindow();
  await sectionButton(page, "Документы").click();
  await page.getByRole("button", { name: "На главную" }).click();
  await page.clock.install({ time: 0 });
  // From here on the clock stands still, so whatever waits for a timer never happens. The reading
  // that is expected must come at once.
  await page.clock.pauseAt(60_000);
  const body = JSON.stringify({ message: "Готов", category: "documents", group: "sales" });
  await emit(page, "onPushEvent", { kind: "message", body });
  await emit(page, "onDeepLink", "korvan://documents?group=sales");
  const asked = () =>
    page.evaluate(() =>
      window.fakeDesktop.calls
        .filter(({ name }) => name === "docs.list")
        .map(({ payload }) => Object(payload))
        .filter(({ refresh, newestOnly }) => refresh && newestOnly)
        .map(({ ifOld }) => ifOld),
    );
  // Exactly one such reading, and with ifOld false, so it isn't left to the age of the list
  // whether it takes place. A second entry would mean that notification and link had each caused
  // one.
  await expect.poll(asked).toEqual([false]);
});

test("a start that failed says why and goes on when the user comes back", async () => {
  const page = await openWindow({ authStatus: { error: "Диск переполнен" } });
  await page.getByText("Диск переполнен").waitFor();
  await page.getByRole("heading", { name: "Первое подключение" }).waitFor();
  await answer(page, { authStatus: status("sales") });
  // The start isn't tried again by a timer here: the test sends the window the event that it gets
  // when a user comes back to it.
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await page.getByRole("heading", { name: "Ваши группы" }).waitFor();
  expect(await page.getByText("Диск переполнен").count()).toBe(0);
});

test("a screen that can't be drawn leaves the other tabs as they are", async () => {
  // A message that is null can't be drawn, so the screen of this dialog fails while it is being
  // built.
  const page = await openWindow({ "chat.getMessages": { data: { dialog: {}, messages: [null] } } });
  await sectionButton(page, "Документы").click();
  await page.getByPlaceholder("Поиск документов…").fill("договор");
  const broken = { view: { name: "dialogs", dialogId: 3 }, title: "Отпуск" };
  await emit(page, "onTabsReturn", { items: [broken], group: "sales" });
  // The broken tab came in behind the list, so its message is only attached. The words in the
  // search field show that the list wasn't built anew.
  await page.getByText("Этот раздел не удалось показать.").waitFor({ state: "attached" });
  expect(await page.getByPlaceholder("Поиск документов…").inputValue()).toBe("договор");
});

test("links wait for the sign-in, and the last one is followed", async () => {
  const page = await openWindow();
  await emit(page, "onDeepLink", "korvan://connect?g=archive");
  expect(await page.getByLabel("Ссылка группы или имя").inputValue()).toBe("archive");
  // The form for connecting a group is open, so neither this link nor the next is followed yet.
  // The next one takes the place of this one.
  await emit(page, "onDeepLink", "korvan://documents");
  await emit(page, "onDeepLink", "korvan://chat?dialogId=9");

  // The local id 9 belongs to another dialog than the server's.
  const dialogs = [
    { id: 9, server_id: 4 },
    { id: 3, server_id: 9 },
  ];
  await answer(page, {
    "chat.getDialogs": { data: dialogs },
    "chat.getMessages": { data: { dialog: dialogs[1], messages: [], resumable: false } },
    livePopoutTabs: {
      data: { ok: true, items: [{ windowId: 2, title: "Отпуск", view: { name: "dialogs", dialogId: "3" } }] },
    },
  });
  // Leaving the form sets the waiting link free. Its 9 is the server's number and leads to the
  // local dialog 3, which is just what the other window shows, so this one asks first.
  await page.getByRole("button", { name: "Назад к группам" }).click();
  await page.getByText("Эта страница уже открыта в отдельном окне приложения («Отпуск»).").waitFor();
  await page.getByRole("button", { name: "Открыть здесь" }).click();
  expect(await tabs(page)).toEqual(["Чаты"]);
});

test("an answer is read aloud without what the screen hides of it", async () => {
  const dialog = { id: 3, server_id: 9, title: "Отпуск" };
  // The reference in brackets and the heading "Part 2" are what must not be read aloud; what is
  // left are the two sentences expected below.
  const content = "Отпуск — 28 дней (chunks 3, 5).\n\n## Part 2\n\nОн оплачен.";
  const message = { id: 1, role: "assistant", content, created_at: "2027-01-01T09:00:00Z" };
  const opened = { data: { dialog, messages: [message], resumable: false } };
  const page = await openWindow({
    "chat.getDialogs": { data: [dialog] },
    "chat.getNewestMessages": opened,
    "chat.getMessages": opened,
  });
  await emit(page, "onDeepLink", "korvan://chat?dialogId=9");
  await page.getByRole("button", { name: "Озвучить" }).click();
  const said = () =>
    page.evaluate(() => window.fakeDesktop.calls.find(({ name }) => name === "voice.ttsSpeak")?.payload);
  await expect.poll(said).toMatchObject({ text: "Отпуск — 28 дней.\n\nОн оплачен." });
});

test("an answer is read by itself but in a meeting, and until its own dialog is left", async () => {
  // The local ids 3 and 4 belong to the server's 9 and 10, so the link with dialogId=9 opens the
  // first dialog.
  const dialogs = [3, 4].map((id) => ({ id, server_id: id + 6, title: `Планы ${id}` }));
  const page = await openWindow({
    ...dialogAnswers(...dialogs),
    "voice.getAutoPlayDialog": { data: { enabled: true } },
    "voice.isInMeeting": { data: true },
    "voice.ttsSpeak": { data: { reqId: 1 } },
  });
  await emit(page, "onDeepLink", "korvan://chat?dialogId=9");
  await page.getByRole("button", { name: "Авто-озвучка ответов", pressed: true }).waitFor();
  const end = async (id: number, content: string) => {
    const message = { id, role: "assistant", content };
    // The screen looks whether all is stored as it stands there.
    const stored = { data: { dialog: dialogs[0], messages: [message], earlierCount: 0 } };
    // The stored answer is put in place before the event, because the screen compares the two when
    // the event arrives.
    await answer(page, { "chat.getMessages": stored, "chat.getNewestMessages": stored });
    await emit(page, "onChatEvent", { kind: "done", payload: { dialogId: 3, message } });
    await page.locator(".bubble", { hasText: content }).waitFor();
  };
  // This answer ends during a meeting and must not be read, not even later: the list of what was
  // said begins with the second one.
  await end(31, "Сначала смета.");
  await answer(page, { "voice.isInMeeting": { data: false } });
  await end(32, "Потом договор.");
  const said = () =>
    page.evaluate(() =>
      window.fakeDesktop.calls
        .filter(({ name }) => name === "voice.ttsSpeak")
        .map(({ payload }) => Object(payload).text),
    );
  await expect.poll(said).toEqual(["Потом договор."]);
  const reading = page.getByRole("button", { name: "Авто-озвучка ответов" });
  await reading.click();
  // Switching the reading off also stops what is being read, which is the first of the two stops
  // counted in this test.
  await expect.poll(() => calls(page, "voice.ttsStop")).toBe(1);
  // The next press would be the second half of a double click.
  await page.keyboard.press("Shift");
  await reading.click();
  await reading.and(page.locator("[aria-pressed=true]")).waitFor();
  await end(33, "И акт.");
  // The whole list is compared, so an older answer that was read again after switching back on
  // would show as well.
  await expect.poll(said).toEqual(["Потом договор.", "И акт."]);

  await answer(page, dialogAnswers(...dialogs));
  // The other dialog opens in the background. The second question for its setting shows that it
  // has been loaded, so closing it is a real test.
  await page.getByRole("button", { name: /^Планы 4/ }).click({ button: "middle" });
  await expect.poll(() => calls(page, "voice.getAutoPlayDialog")).toBe(2);
  await page.getByRole("button", { name: "Закрыть вкладку: Планы 4" }).click();
  await expect.poll(() => tabs(page)).toHaveLength(1);
  // Closing a dialog that isn't the one being read must leave the voice alone, so the count is
  // still 1. It grows only when the dialog itself is left for a new one.
  expect(await calls(page, "voice.ttsStop")).toBe(1);
  await page.getByRole("button", { name: "Новый диалог" }).click();
  await expect.poll(() => calls(page, "voice.ttsStop")).toBe(2);
});

/** The last one is what somebody opens. */
function dialogAnswers(...dialogs: object[]): Record<string, FakeAnswer> {
  // Without any dialogs at(-1) is undefined and the list is empty, which stands for a window that
  // doesn't know the dialog yet.
  const opened = { dialog: dialogs.at(-1), messages: [] };
  return {
    "chat.getDialogs": { data: dialogs },
    "chat.getMessages": { data: { ...opened, resumable: false } },
    "chat.getNewestMessages": { data: { ...opened, earlierCount: 0 } },
  };
}

test("a notification opens its dialog once that is here, and until then none that merely has its number", async () => {
  const own = { id: 9, server_id: 4, title: "Отпуск" };
  const page = await openWindow(dialogAnswers(own));
  const opened = () =>
    page.evaluate(() =>
      window.fakeDesktop.calls
        .filter(({ name }) => name === "chat.getMessages")
        .map(({ payload }) => Object(payload).dialogId),
    );
  await emit(page, "onDeepLink", "korvan://chat?dialogId=4");
  // The link gives the server's number 4, and the messages are asked for under the local id 9.
  await expect.poll(opened).toEqual([9]);
  await emit(page, "onDeepLink", "korvan://chat?dialogId=9");
  // A dialog with the local id 9 is there, but none with that number on the server. The window has
  // to stay at an empty question and must not open the wrong one.
  await page.getByRole("heading", { name: "Задайте вопрос" }).waitFor();
  // No event follows this answer: the window has to ask for the dialogs again on its own until the
  // right one is among them.
  await answer(page, dialogAnswers(own, { id: 3, server_id: 9, title: "Договоры" }));
  await expect.poll(opened).toEqual([9, 3]);
});

test("who reaches for the access of a dialog doesn't find the trash in its place", async () => {
  const own = { id: 3, server_id: 9, title: "Отпуск", user_id: 1, access_level: "group_members" };
  // The dialog belongs to the current user, since the trash would hardly be offered for somebody
  // else's.
  const page = await openWindow({ ...dialogAnswers(own), "chat.currentUserId": { data: 1 } });
  await sectionButton(page, "AI-помощник").click();
  await page.getByPlaceholder("Спросите о документах").hover();
  const access = page.getByRole("button", { name: /^Доступ:/ });
  // The place is taken while the pointer is elsewhere. When the entry is hovered over and more
  // buttons appear, the access button must not move, or a click meant for it would hit another
  // one.
  const place = await access.boundingBox();
  await page.getByRole("button", { name: /^Отпуск/ }).hover();
  expect(await access.boundingBox()).toEqual(place);
});

test.each([
  { link: "korvan://chat?dialogId=9", field: "Спросите о документах", shown: ["Чаты", "Планы"] },
  {
    link: "korvan://conference?id=9",
    field: "Ссылка, название",
    shown: ["Видеоконференции", "Видеоконференция"],
  },
])(
  "what a notification is about opens behind whoever writes by then ($link)",
  async ({ link, field, shown }) => {
    // At first neither list has the item, so the link can only open the section, and there is time
    // to begin writing in its field.
    const page = await openWindow({ ...dialogAnswers(), "conf.list": { data: [] } });
    await emit(page, "onDeepLink", link);
    await page.getByPlaceholder(field).fill("Болты");
    const row = { id: 3, server_id: 9, title: "Планы" };
    await answer(page, { ...dialogAnswers(row), "conf.list": { data: [row] } });
    // The item gets a tab of its own after the section's. Had it opened in the same tab, the field
    // and the words in it would be gone.
    await expect.poll(() => tabs(page)).toEqual(shown);
    expect(await page.getByPlaceholder(field).inputValue()).toBe("Болты");
  },
);

test("a tab keeps the dialog that was opened in it, through a reload and a visit to another group", async () => {
  const page = await openWindow(dialogAnswers({ id: 9, server_id: 4, title: "Отпуск" }));
  await sectionButton(page, "AI-помощник").click();
  await page.getByRole("button", { name: /^Отпуск/ }).click();
  await expect.poll(() => tabs(page)).toEqual(["Главная", "Отпуск"]);
  await page.keyboard.press("Control+R");
  // The dialog's messages are read each time it is shown again: once for the click above, a second
  // time after the reload, a third after the visit to the other group and a fourth after the last
  // reload.
  await expect.poll(() => calls(page, "chat.getMessages")).toBe(2);

  await answer(page, { authStatus: status("logistika") });
  await switchGroup(page, "logistika");
  await expect.poll(() => tabs(page)).toEqual(["Главная"]);
  await answer(page, { authStatus: status("sales") });
  await page.getByRole("button", { name: /sales · anna@example.org/ }).click();
  await expect.poll(() => calls(page, "chat.getMessages")).toBe(3);
  // The title comes back with the tab. The reload after it checks that the dialog is still kept
  // once the groups have changed, and not only before.
  await expect.poll(() => tabs(page)).toEqual(["Главная", "Отпуск"]);
  await page.keyboard.press("Control+R");
  await expect.poll(() => calls(page, "chat.getMessages")).toBe(4);
});

test("a conference that was just announced opens as soon as it is known", async () => {
  const page = await openWindow({ "conf.list": { data: [] } });
  await sectionButton(page, "Документы").waitFor();
  // The conference isn't in the list yet, so the link stops at the section until the number 12
  // turns up there.
  await emit(page, "onDeepLink", "korvan://conference?id=12");
  const heading = (name: string) => page.getByRole("heading", { name, exact: true });
  await heading("Видеоконференции").waitFor();
  // Known here as 5 and on the server as 12, the number in the link. It takes the place of the
  // section, so there is still just one tab.
  await answer(page, { "conf.list": { data: [{ id: 5, server_id: 12 }] } });
  await heading("Видеоконференция").waitFor();
  expect(await tabs(page)).toEqual(["Видеоконференция"]);
});

test("the way back from a section in a tab of its own leads to the groups", async () => {
  const page = await openWindow({ "conf.list": { data: [] } }, popout({ name: "conferences" }, "sales"));
  // The window began with this section and has nothing before it to go back to, so the groups are
  // where the way back ends.
  await page.getByRole("button", { name: "Назад", exact: true }).click();
  await page.getByRole("heading", { name: "Ваши группы" }).waitFor();
});

test("the choice of the system decides the theme only when the user left it to the system", async () => {
  // This replaces the fixed light theme of the common answers, under which a change in the system
  // would have no effect.
  const page = await openWindow({ "theme.get": { data: { theme: "system" } } });
  const theme = () => page.evaluate(() => document.documentElement.dataset.theme);
  await expect.poll(theme).toBe("light");
  await page.emulateMedia({ colorScheme: "dark" });
  await expect.poll(theme).toBe("dark");
});
