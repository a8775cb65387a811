/*
 * Checks the notification history of the hub and the reading aloud of new notifications, against a
 * fake desktop. openHub loads the page with two groups, of which sales is active, and with the
 * rows of HISTORY; calls then tells what the page asked of the desktop. Events reach the page
 * through fakeDesktop.emit, and what it does in return is read from the recorded calls, since no
 * sound or real window comes of it.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { FakeAnswer } from "../fakeDesktop.ts";
import { findAccessFaults, startPages } from "../startPages.ts";

let pages: Awaited<ReturnType<typeof startPages>>;
beforeAll(async () => {
  pages = await startPages();
});
afterAll(() => pages.close());

const GROUPS = ["sales", "logistika"].map((short_name, index) => ({
  short_name,
  display_name: short_name,
  email: "anna@example.org",
  has_password: true,
  is_active: index === 0,
}));
const USER = { id: 1, name: "Анна Иванова", email: null, is_admin: true, role: "Редактор" };

/**
 * The age grows with the id, at 40 minutes for each step: row 6 is 240 minutes old and reads «4
 * ч», also when the test runs a little later. Fields given by the caller replace the defaults, so
 * a row is unread unless it brings a read_at.
 */
const row = (id: number, fields: object) => ({
  id,
  category: null,
  title: "Korvan",
  message: "",
  group_name: "sales",
  deeplink: null,
  dialog_id: null,
  document_id: null,
  conference_id: null,
  created_at: new Date(Date.now() - id * 40 * 60_000).toISOString(),
  read_at: null,
  ...fields,
});
/**
 * Two of the four rows have no read_at, which matches the unread count of 2 in openHub. The row of
 * logistika belongs to the group that is not active, so opening it has to involve a change of
 * group.
 */
const HISTORY = [
  row(1, {
    category: "chat",
    title: "Справка для директора: риски и деньги",
    message: "Ответ готов",
    dialog_id: "5",
  }),
  row(2, {
    category: "conferences",
    title: "Презентация для клиентов",
    message: "Видеоконференция началась",
  }),
  row(6, {
    category: "documents",
    message: "Документ обработан: его содержание доступно AI-помощнику, и по нему можно задавать вопросы",
    document_id: "5",
    group_name: "logistika",
    read_at: "2026-12-31",
  }),
  row(40, { category: "shared_access", message: "Олег Панин открыл вам диалог", read_at: "2026-12-31" }),
];

/**
 * Answers of the test come last and replace the defaults by name.
 */
async function openHub(answers: Record<string, FakeAnswer> = {}, path = "/") {
  const page = await pages.open(path, {
    answers: {
      authStatus: { data: { groups: GROUPS, hasCookie: true, cachedUser: USER } },
      "theme.get": { data: { theme: "light" } },
      "textSize.get": { data: { textSize: "lg" } },
      "backups.checkRecovery": { data: {} },
      "docs.countsByGroup": { data: {} },
      "shortcuts.status": { data: {} },
      "push.notificationsUnread": { data: { count: 2 } },
      "push.notificationsList": { data: { items: HISTORY } },
      ...answers,
    },
  });
  await page.getByRole("heading", { name: "Ваши группы" }).waitFor();
  return page;
}

const calls = (page: Page, name: string) =>
  page.evaluate(
    (wanted) => window.fakeDesktop.calls.filter((call) => call.name === wanted).map((call) => call.payload),
    name,
  );
/**
 * The pattern fixes only the start, as the button's name may go on after the word.
 */
const openHistory = (page: Page) => page.getByRole("button", { name: /^Уведомления/ }).click();

test("the history tells what is new, and a row opens what it is about in its own group", async () => {
  const page = await openHub();
  await openHistory(page);
  const list = page.getByRole("list", { name: "Уведомления" });
  // Opening the history marks everything as read, as the next check shows, yet the two marks stay
  // visible so that the reader can tell what is new.
  await expect.poll(() => list.getByRole("img", { name: "Новое" }).count()).toBe(2);
  expect(await calls(page, "push.notificationsMarkAllRead")).toHaveLength(1);
  expect(await findAccessFaults(page)).toEqual([]);

  await list.getByRole("button", { name: /^Документ logistika · 4 ч/ }).click();
  await expect.poll(() => calls(page, "switchGroup")).toEqual(["logistika"]);
  expect(await page.getByRole("dialog").count()).toBe(0);
});

test("a window that keeps its group opens another one for what is new elsewhere", async () => {
  const view = encodeURIComponent(JSON.stringify({ name: "hub" }));
  // The fragment binds this window to sales, so a row of logistika may not switch it.
  const page = await openHub({}, `/#korvan-tab=${view}&korvan-group=sales`);
  await openHistory(page);
  await page.getByRole("button", { name: /^Документ logistika/ }).click();
  await expect
    .poll(() => calls(page, "popOutTab"))
    .toEqual([[{ name: "documents" }, "", "logistika", "korvan://documents?group=logistika"]]);
  expect(await calls(page, "switchGroup")).toEqual([]);
});

// An empty history and a failed one have to read differently, so the error is shown in its own
// words.
test.each([
  { answer: { data: { items: [] } }, text: "Уведомлений пока нет" },
  { answer: { error: "Диск переполнен" }, text: "Диск переполнен" },
])("without rows the history says «$text»", async ({ answer, text }) => {
  const page = await openHub({ "push.notificationsList": answer });
  await openHistory(page);
  await page.getByText(text).waitFor();
});

test("a notification is said aloud, unless something is being read already or a conference is open", async () => {
  const switches = {
    pushVoiceEnabled: true,
    pushVoiceSayTitle: true,
    pushVoiceSayType: true,
    pushVoiceSayGroup: true,
    pushVoiceId: "maria",
  };
  const page = await openHub({
    "push.getPrefs": { data: switches },
    "voice.ttsSpeak": { data: { ok: true, reqId: 1 } },
  });
  // The extra fields are spread into the event itself, not into its JSON body. The as const below
  // keeps the two arguments a pair, so that each has its own type in the page.
  const tell = (message: string, about: object = {}) =>
    page.evaluate(
      ([text, more]) => {
        const body = JSON.stringify({ message: text, category: "documents", group: "logistika" });
        window.fakeDesktop.emit("onPushEvent", {
          kind: "message",
          id: text,
          body,
          subject: "Договор",
          ...more,
        });
      },
      [message, about] as const,
    );
  await tell("Документ удалён", { isInConference: true });
  await tell("Документ обработан");
  // The spoken text joins the type, the title, the message and the group, in this order; the
  // switches above turn on the parts around the message.
  const said = "Получено уведомление. Документ. Договор. Документ обработан. Группа logistika";
  // Comparing the whole list of calls also proves that the message sent during a conference was
  // not spoken.
  await expect.poll(() => calls(page, "voice.ttsSpeak")).toEqual([{ text: said, voiceId: "maria" }]);
  await tell("Документ изменён");
  // The conference message did not ask for the settings, the other two did. Waiting for the second
  // request shows that the last message has been taken up before the silence is checked.
  await expect.poll(() => calls(page, "push.getPrefs")).toHaveLength(2);
  // The fake never reports an end of the first reading, so it still counts as going on and the
  // last message stays unspoken.
  expect(await calls(page, "voice.ttsSpeak")).toHaveLength(1);
});
