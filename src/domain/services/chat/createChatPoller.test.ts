/*
 * Runs the poller on fake timers against a stub client that logs the second of each request and
 * serves one shared message array. A test can push to that array after the start, and the next
 * request sees the new messages. Callbacks append to a single list, so the order of statuses,
 * answer and giving up can be compared as a whole.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ServiceMessage } from "../client/dialogs.ts";
import { answersTo } from "./answersTo.ts";
import { createChatPoller } from "./createChatPoller.ts";

const MINUTE_MS = 60_000;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2027, 0, 4, 10) });
  return () => vi.useRealTimers();
});

const at = (minute: number) => new Date(Date.UTC(2027, 0, 4, 10, minute)).toISOString();

/**
 * The minute serves as id, uuid and creation time, so id order and time order agree.
 */
const message = (role: "user" | "assistant", minute: number, content: string) =>
  ({ id: minute, uuid: String(minute), role, content, created: at(minute) }) as ServiceMessage;

/** Watches for the answer to a question of 10:01 in a dialog that the list may not show. */
function startPoller({
  isListed = true,
  askedAt = at(1) as string | null,
  messages = [message("user", 1, "Когда?")],
} = {}) {
  const requests: [request: "list" | "dialog", second: number][] = [];
  const heard: unknown[] = [];
  const note = (request: "list" | "dialog") =>
    requests.push([request, (Date.now() - Date.UTC(2027, 0, 4, 10)) / 1000]);
  const client = {
    async getDialogs() {
      note("list");
      return { items: isListed ? [{ id: 5, message_count: messages.length }] : [] };
    },
    async getDialog() {
      note("dialog");
      return { messages };
    },
  };
  const poller = createChatPoller(client as unknown as Parameters<typeof createChatPoller>[0]);
  const asked = { question: "Когда?", questionId: null, askedAt, passedId: 0, userMsgCreatedAt: at(0) };
  poller.start({
    dialogServerId: 5,
    findAnswer: (read) => answersTo(asked, read).at(-1),
    baselineCount: messages.length,
    // The poller reports a status on each tick; repeats are dropped so that the list shows the
    // changes.
    onStatus: (label) => heard.at(-1) !== label && heard.push(label),
    onNewAssistant: ({ content }) => heard.push(content),
    onGiveUp: () => heard.push("given up"),
  });
  return { poller, messages, requests, heard };
}

test("asks more and more slowly, fetches the dialog now and then, and gives up after 40 minutes", async () => {
  const { poller, requests, heard } = startPoller();
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(requests).toEqual([
    ["list", 0],
    ["list", 20],
    ["dialog", 20],
    ["list", 40],
    ["list", 60],
    ["dialog", 60],
  ]);
  await vi.advanceTimersByTimeAsync(60 * MINUTE_MS);
  expect(heard).toEqual(["Поиск источников", "Анализ", "Генерация ответа", "given up"]);
  const lists = requests.filter(([request]) => request === "list").map(([, second]) => second);

  // Ticks at 0, 20 … 280 s fill indexes 0 to 14. The one at 300 s is the first with the 40 s
  // interval, hence 340.
  expect(lists.slice(14, 17)).toEqual([280, 300, 340]);
  expect(lists.slice(-2)).toEqual([2180, 2300]);
  // The tick after 2300 s falls at 2420 s, past the 2400 s limit, and fetches the dialog without
  // asking for the list.
  expect(requests.at(-1)).toEqual(["dialog", 2420]);
  expect(poller.isRunning()).toBe(false);
});

test.each([
  { isListed: true, askedAt: at(1) },
  { isListed: false, askedAt: at(1) },
  { isListed: true, askedAt: null },
])(
  "finds the newest answer to the question, the dialog being listed: $isListed, the question of $askedAt",
  async ({ isListed, askedAt }) => {
    const before = [message("assistant", 0, "Старый"), message("user", 1, "Когда?")];
    const { messages, heard } = startPoller({ isListed, askedAt, messages: before });
    messages.push(
      message("assistant", 2, "Начало"),
      message("assistant", 3, "В марте"),
      message("assistant", 4, " "),
    );
    // Listed, the count of 7 exceeds the baseline of 2 and the dialog is fetched at once;
    // unlisted, it counts as 0 and the fetch waits for the second tick, at 20 s.
    messages.push(message("user", 5, "А кто?"), message("assistant", 6, "Другой ответ"));
    await vi.advanceTimersByTimeAsync(MINUTE_MS);
    expect(heard).toEqual(["Поиск источников", "В марте"]);
  },
);

test("says nothing any more once it is stopped, even while it asks", async () => {
  const { poller, messages, heard } = startPoller();
  messages.push(message("assistant", 2, "В марте"));
  // The synchronous advance starts the first tick but leaves its list request pending, so the stop
  // lands in the middle of it.
  vi.advanceTimersByTime(0);
  poller.stop();
  await vi.advanceTimersByTimeAsync(60 * MINUTE_MS);
  expect(heard).toEqual(["Поиск источников"]);
});
