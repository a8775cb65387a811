/*
 * Runs the document screens in a browser page whose main process is replaced by canned answers, to
 * see what happens when answers or events come late, repeated or out of step with the user. A
 * single starter is shared, and a test opens its own page, naming the first tab in the URL hash
 * and handing over answers keyed by call name. An answer can carry delayMs, which leaves time to
 * do something else before it arrives. While a page runs, tests swap entries of
 * fakeDesktop.answers, emit events to set off a new read, and look at the recorded calls.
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

/**
 * The two ids differ, so a mix-up would show: the card is opened and its edits are undone by 5,
 * while pushes, the feed, jobs and transcripts name the document 21.
 */
const DOCUMENT = { id: 5, server_id: 21, title: "Приказ", filename: "приказ.txt", graph_indexed: 1 };

/** The card of a document with three versions, and no main process behind it. */
async function openDocument(answers: Record<string, FakeAnswer> = {}) {
  const versions = [3, 2, 1].map((file_version) => ({
    file_version,
    reason: "after_reupload",
    is_current: file_version === 3,
  }));
  const view = encodeURIComponent(JSON.stringify({ name: "document", documentId: DOCUMENT.id }));
  // The answers of a test are spread last, so its own "docs.get" takes the place of the one given
  // here.
  const page = await pages.open(`/#korvan-tab=${view}&korvan-group=sales`, {
    answers: {
      "docs.get": { data: { doc: DOCUMENT, tags: [] } },
      "docs.versions": { data: { items: versions } },
      ...answers,
    },
  });
  await page.getByText("v1", { exact: true }).waitFor();
  return page;
}

/** The list of documents, with a clock that the test can move on. */
async function openDocuments(items: object[], told: object) {
  const view = encodeURIComponent(JSON.stringify({ name: "documents" }));
  const list = { items, offset: 0, total: items.length, serverFilter: { ids: [] }, ...told };
  const page = await pages.open(`/#korvan-tab=${view}&korvan-group=sales`, {
    answers: { "docs.list": { data: list } },
  });
  await page.clock.install();
  // The timers that it has set so far would still go by the other clock.
  await page.reload();
  return page;
}

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

/**
 * The filter runs inside the page and can't see variables out here, so the name is handed over as
 * an argument.
 */
const payloads = (page: Page, name: string) =>
  page.evaluate(
    (wanted) => window.fakeDesktop.calls.filter((call) => call.name === wanted).map((call) => call.payload),
    name,
  );

/** What the list has asked of the server. */
const refreshes = async (page: Page) =>
  (await payloads(page, "docs.list")).map(Object).filter(({ refresh }) => refresh);

test("a notification is heard that is, or may be, about this document", async () => {
  const page = await openDocument();
  const push = (fields: object) =>
    page.evaluate(
      (body) => window.fakeDesktop.emit("onPushEvent", { kind: "message", body }),
      JSON.stringify({ message: "Документ обработан", category: "documents", ...fields }),
    );
  // Each one asks the server at once, while the versions are read once for several.
  const questions = async () =>
    (await payloads(page, "docs.get")).filter((payload) => !Object.hasOwn(Object(payload), "refresh")).length;
  // Calls that carry a refresh key are left out, so what counts is the reads without it, compared
  // with those made while the card opened.
  const before = await questions();
  // Of these five pushes two count. Document 22, the group logistika and the category dialogs each
  // rule this card out; "21" in sales fits although it is a string, and the last one names no
  // document, so it may mean this one. Hence before + 2.
  await push({ documentId: 22 });
  await push({ documentId: 21, group: "logistika" });
  await push({ category: "dialogs" });
  await push({ documentId: "21", group: "sales" });
  await push({});
  await expect.poll(questions).toBe(before + 2);
});

test("a document is in work from the order to read it anew until its row tells how that has ended", async () => {
  const failed = { ...DOCUMENT, uuid: "a", graph_indexed: 0, has_embedding: 0, updated_at: "2026-01-01" };
  const page = await openDocument({ "docs.get": { data: { doc: failed, tags: [] } } });
  const isInWork = page.getByText("Опрос каждые 15 сек…");
  await page.getByText("Ошибка").waitFor();
  await button(page, "Полная переобработка").click();
  await page.getByRole("dialog").getByRole("button").last().click();
  await isInWork.waitFor();

  await page.evaluate(
    (doc) => {
      // The answer is swapped before the event goes out, because the event makes the card read its
      // row again, and it must then find the finished one.
      window.fakeDesktop.answers["docs.get"] = { data: { doc, tags: [] } };
      return window.fakeDesktop.emit("onChatEvent", { kind: "docs-updated", payload: {} });
    },
    { ...failed, graph_indexed: 1, graph_indexed_at: "2026-01-02" },
  );
  await isInWork.waitFor({ state: "detached" });
  await page.getByText("Готов").waitFor();
});

test("edits that the server leaves as they are stay chosen", async () => {
  const line = { op: "del", text: "Срок — 10 дней", old_lineno: 7 };
  const anchors = [4, 2].map((edit_index) => ({ edit_index, old_lineno: 7 }));
  const skipped = [{ file_version: 3, edit_index: 2, reason: "chain_gap" }];
  const page = await openDocument({
    "docs.versionDiff": { data: { hunks: [{ header: "@@", lines: [line] }], edit_anchors: anchors } },
    "docs.undoEdits": { data: { undone: [], skipped, new_version: null } },
  });
  await button(page, "Сравнить").nth(1).click();
  await button(page, "Сравнить").nth(0).click();
  await button(page, "Отметить правку 2 к отмене").click();
  await button(page, "Убрать выбранные правки").click();
  await page.getByText("Правки не убраны. В истории версий пропуск.").waitFor();
  expect(await payloads(page, "docs.undoEdits")).toEqual([
    { id: 5, refs: [{ file_version: 3, edit_index: 2 }] },
  ]);
  await button(page, "Закрыть подсказку").click();
  await page.getByText("Выбрано правок: 1").waitFor();
});

test("a comparison that was closed does not come back when its edits are undone", async () => {
  const line = { op: "del", text: "Срок — 10 дней", old_lineno: 7 };
  const edits = {
    hunks: [{ header: "@@", lines: [line] }],
    edit_anchors: [{ edit_index: 2, old_lineno: 7 }],
  };
  const page = await openDocument({
    "docs.versionDiff": { data: edits },
    "docs.undoEdits": { data: { undone: [{}], skipped: [], new_version: 4 }, delayMs: 1000 },
  });
  await button(page, "Сравнить").nth(1).click();
  await button(page, "Сравнить").nth(0).click();
  await button(page, "Отметить правку 2 к отмене").click();
  await button(page, "Убрать выбранные правки").click();
  await button(page, "Закрыть").click();
  // The message proves that the answer has arrived. Counting dialogs any earlier would find none,
  // whatever the answer does later.
  await page.getByText("Отменено правок: 1").waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);
});

test("a dialog about a document that comes late opens behind a form", async () => {
  const page = await openDocument({ "chat.createDialog": { data: 9, delayMs: 1000 } });
  await button(page, "Спросить о документе").click();
  await button(page, "Изменить").click();
  await page.getByRole("button", { name: /^Вкладка: Чат/ }).waitFor();
  // Filling the field shows that the form outlived the new tab and can still be used.
  await page.getByLabel("Описание").fill("Для всех отделов");
  await button(page, "Отмена").click();
});

test("a document that comes late takes nobody from what he has gone on to", async () => {
  const feed = { items: [{ content_type: "document", id: 21, title: "Приказ" }], total: 1, pages: 1 };
  const view = encodeURIComponent(JSON.stringify({ name: "feed" }));
  const page = await pages.open(`/#korvan-tab=${view}&korvan-group=sales`, {
    answers: { "feed.list": { data: feed }, "docs.findByServerId": { data: DOCUMENT, delayMs: 3000 } },
  });
  const item = page.getByRole("button", { name: "Документ: Приказ" });
  const tab = page.getByRole("button", { name: /^Вкладка: Приказ/ });
  await item.click();
  // Typing in the search counts as having gone on to something else: the tab is added, but the
  // feed stays in front.
  await page.getByPlaceholder("Поиск по названию...").fill("Пр");
  await tab.waitFor();
  expect(await item.isVisible()).toBe(true);

  // Nothing tells that it is on its way, so it may be asked for twice.
  await item.click();
  await page.waitForTimeout(600);
  await item.click();
  await item.waitFor({ state: "hidden" });
  // The answers fall due about 3000 and 3600 ms after the first click, so a second more lets the
  // later one come too. The count of 2 is the tab from before plus one for this pair: the second
  // answer adds no third.
  await page.waitForTimeout(1000);
  expect(await tab.count()).toBe(2);
});

test("a transcript that comes late opens behind a form", async () => {
  const conference = { id: 3, server_id: 30, title: "Планёрка", status: "ended" };
  const recording = { id: 4, state: "published", transcript_status: "ready", transcript_document_id: 21 };
  const view = encodeURIComponent(JSON.stringify({ name: "conference", conferenceId: conference.id }));
  const page = await pages.open(`/#korvan-tab=${view}&korvan-group=sales`, {
    answers: {
      "conf.get": { data: { conference, recordings: [recording], tags: [] } },
      "docs.findByServerId": { data: DOCUMENT, delayMs: 1000 },
    },
  });
  await button(page, "Стенограмма").click();
  await button(page, "Изменить").click();
  await page.getByRole("button", { name: /^Вкладка: Приказ/ }).waitFor();
  await page.getByLabel("Название *").fill("Летучка");
});

test("a deleted version is gone although the server still names it", async () => {
  const page = await openDocument();
  await button(page, "Удалить версию 1").click();
  await button(page, "Удалить").click();
  await page.getByText("Версия 1 удалена").waitFor();
  // The canned "docs.versions" goes on listing 3, 2 and 1, so a list drawn straight from it would
  // show v1 again.
  await page.getByText("v1", { exact: true }).waitFor({ state: "detached" });
});

test("a download that ends late closes no form that was opened since", async () => {
  const file = { savedTo: "/home/anna/приказ.txt", filename: "приказ.txt" };
  const page = await openDocument({ "docs.downloadFile": { data: file, delayMs: 1500 } });
  await button(page, "Поделиться…").click();
  await button(page, "Сохранить в «Загрузки» и показать в папке").click();
  await button(page, "Закрыть").click();
  await button(page, "Показать фрагменты (?)").click();
  await page.getByText("Скачано в Загрузки: приказ.txt").waitFor();
  expect(await page.getByRole("dialog", { name: "Фрагменты документа" }).count()).toBe(1);
});

// The knownIds are server ids. When 21 is among them, the newest page is enough to follow the
// document; with only 22 there, or with another sort order, the refresh must go beyond it.
test.each([
  { place: "on the first page", knownIds: [21], orderIndex: 0, newestOnly: true },
  { place: "further back", knownIds: [22], orderIndex: 0, newestOnly: false },
  { place: "in a sorted list", knownIds: [21], orderIndex: 2, newestOnly: false },
  // The server would tell nothing of the others, and they would look given up.
  { place: "beside a search", knownIds: [21], orderIndex: 0, typed: "Указ", newestOnly: true },
])("a document in work $place has only the pages asked for that tell of it", async (given) => {
  const processing = {
    at: 1,
    jobs: { 21: [{ status: "running" }] },
    gavPending: [],
    graphErrors: {},
    knownIds: given.knownIds,
  };
  const page = await openDocuments([{ ...DOCUMENT, graph_indexed: 0, updated_at: "2100-01-01" }], {
    processing,
  });
  await page.getByLabel("Сортировка документов").selectOption({ index: given.orderIndex });
  await page.getByPlaceholder("Поиск документов…").fill(given.typed ?? "");
  await page.getByText("1 в обработке").waitFor();
  await page.evaluate(() => {
    // Emptying the record in place drops what loading, sorting and searching have asked, so that
    // just the calls after that are compared.
    window.fakeDesktop.calls.length = 0;
    return window.fakeDesktop.emit("onChatEvent", { kind: "docs-updated", payload: { offline: false } });
  });
  const ticks = async () => (await refreshes(page)).map(({ newestOnly, search }) => ({ newestOnly, search }));
  // A poll moves the page's clock on by a second and then looks. toEqual treats a key that is
  // undefined as absent, so the expected object without search also demands that the typed "Указ"
  // is not sent along.
  await expect.poll(() => page.clock.runFor(1000).then(ticks)).toEqual([{ newestOnly: given.newestOnly }]);
});

test("a sorted list asks the server where a document belongs that was sent from anywhere here", async () => {
  const page = await openDocuments([DOCUMENT], { processing: {} });
  await page.getByLabel("Сортировка документов").selectOption({ label: "По названию" });
  const sorted = async () => (await refreshes(page)).filter(({ sortBy }) => sortBy === "title").length;
  await expect.poll(sorted).toBe(1);
  await page.evaluate(() => window.fakeDesktop.emit("onChatEvent", { kind: "docs-updated", payload: {} }));
  await expect.poll(sorted).toBe(2);
});

test("an error over the list of documents stays until the list was read again", async () => {
  const page = await openDocuments([DOCUMENT], { processing: {} });
  await page.evaluate(() => {
    window.fakeDesktop.answers["docs.delete"] = { error: "Недостаточно прав" };
  });
  await button(page, "Удалить документ Приказ.txt").click();
  // All three steps run in one go inside the page. With a round trip for each, the delayed list
  // could be read before the deletion fails.
  await button(page, "Удалить").evaluate((confirm: HTMLElement) => {
    const { answers, emit } = window.fakeDesktop;
    answers["docs.list"] = { ...answers["docs.list"], delayMs: 300 };
    // The document is back, and the list still being read, when the reason comes.
    emit("onChatEvent", { kind: "docs-updated", payload: {} });
    confirm.click();
  });
  const error = page.getByRole("alert");
  await error.waitFor();
  const refreshing = page.getByText("Синхронизация с сервером…");
  await refreshing.waitFor();
  // The read that ends here began before the error came, so it must not clear it; nor may 25
  // seconds on the clock. The next event starts a read after the error, and that one takes it
  // away.
  await page.clock.runFor(25_000);
  await refreshing.waitFor({ state: "detached" });
  expect(await error.count()).toBe(1);
  await page.evaluate(() => window.fakeDesktop.emit("onChatEvent", { kind: "docs-updated", payload: {} }));
  await error.waitFor({ state: "detached" });
});

test("an error over the list of documents waits for whoever looks at another tab", async () => {
  const page = await openDocuments([DOCUMENT], { processing: {} });
  await page.evaluate(() => {
    window.fakeDesktop.answers["docs.delete"] = { error: "Недостаточно прав" };
  });
  await page.getByRole("button", { name: /^Приказ/ }).click({ button: "middle" });
  await button(page, "Удалить документ Приказ.txt").click();
  await button(page, "Удалить").click();
  await page.getByRole("button", { name: /^Вкладка: Приказ/ }).click();
  const error = page.getByText("«Приказ» не удалён: Недостаточно прав");
  // The list is behind the other tab now, so the error can be in the page without being seen, and
  // waiting for it to be visible would not do.
  await error.waitFor({ state: "attached" });
  await page.clock.runFor(10_000);
  await button(page, "Вкладка: Документы").click();
  await page.evaluate(
    (items) => {
      const { answers, emit } = window.fakeDesktop;
      answers["docs.list"] = {
        data: { items, offset: 0, total: 1, serverFilter: { ids: [] }, processing: {} },
      };
      return emit("onChatEvent", { kind: "docs-updated", payload: {} });
    },
    [{ ...DOCUMENT, title: "Указ" }],
  );
  await page.getByText("Указ").waitFor();
  // Ten seconds behind another tab and a new read have not used the error up. Its time runs once
  // it is in view, and five seconds later it is gone.
  expect(await error.isVisible()).toBe(true);
  await page.clock.runFor(5000);
  await error.waitFor({ state: "detached" });
});

test("a long text is copied as it stands in the file, but for marks that turn letters around", async () => {
  // Line lengths go from 0 to 39 words and start over, so empty lines and trailing spaces are in
  // the text as well.
  const lines = Array.from({ length: 900 }, (_, number) => "слово ".repeat(number % 40));
  const columns = `Плитка${"\u00a0".repeat(9)}1${"\u00a0".repeat(9)}84\u00a0500,00`;
  const text = `Начало${lines.join("\n")}\n${columns}\n${"слово ".repeat(9000)}Конец`;
  // U+202E turns the letters after it around. It goes into the answer but not into the expected
  // text, while the non-breaking spaces and line ends must come back one for one.
  const page = await openDocument({ "docs.textContent": { data: { text: `\u202e${text}` } } });
  await button(page, "Показать").click();
  await page.locator(".text-box").selectText();
  expect(await page.evaluate(() => String(getSelection()))).toBe(text);
});

test("the scrollbar of a long text leads where it is dragged to", async () => {
  const text = Array.from({ length: 4000 }, (_, number) => `${number}. Плитка «Волна» 20 × 30, 84 500,00`);
  const page = await openDocument({ "docs.textContent": { data: { text: text.join("\n") } } });
  await button(page, "Показать").click();
  const box = page.locator(".text-box");
  // A text that grows on its way moves away from the hand.
  const length = () => box.evaluate(({ scrollHeight }) => scrollHeight);
  const before = await length();
  await box.evaluate((element) => element.scrollTo(0, element.scrollHeight / 2));
  // The first frame callback runs before that frame is drawn, so the second is needed to be sure
  // that the scrolled text has been laid out.
  await page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
  );
  expect(await length()).toBe(before);
});
