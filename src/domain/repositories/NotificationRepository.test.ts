/*
 * Exercises the notification store end to end: which pushes become rows, what a row holds, what
 * pruning removes and which reading time is kept. openHistory gives each test a repository over
 * stores of its own, and the tests then go through its public methods alone. The reading test
 * names its first row by id 1, so it counts on starting with an empty table.
 */
import { expect, test, vi } from "vitest";
import { createTestStores } from "../../../testing/createTestStores.ts";
import { NotificationRepository } from "./NotificationRepository.ts";

async function openHistory() {
  const { openSharedDb } = await createTestStores();
  return new NotificationRepository(openSharedDb);
}

test("a message that comes again is one row, and so is one without id that says the same", async () => {
  const history = await openHistory();
  const messages = [
    { body: "а", id: "m1" },
    { body: "другое", id: "m1" },
    { body: { message: "а", group: "sales" }, id: "" },
    { body: { message: "а", group: "sales" } },
    { body: { message: "а", group: "logistika" } },
    { body: " ", id: "m2" },
  ];
  const recorded = [];
  for (const message of messages) recorded.push(await history.insert(message));

  // The second message repeats the id m1 and is dropped although its text differs. The third has
  // an empty id and is keyed by its content, so the fourth collides with it, while another group
  // makes the fifth a new row. The blank body is turned away before any key is made, for m2 would
  // have been a new one.
  expect(recorded.map((id) => id !== null)).toEqual([true, false, true, false, true, false]);
  expect(await history.list()).toMatchObject([
    { group_name: "logistika" },
    { group_name: "sales", push_id: null, dedup_key: expect.stringMatching(/^h:/) },
    { message: "а", dedup_key: "id:m1", title: "Korvan" },
  ]);
});

test("a row keeps the subject as its title, and link and ids as they came", async () => {
  const history = await openHistory();
  const body = {
    title: "Korvan",
    message: "а",
    click: "https://korvan.example/5",
    dialogId: 0,
    documentId: "",
  };
  // The subject wins over the payload's title once trimmed; a blank one, as in the next message,
  // gives way to it.
  await history.insert({ body, subject: "  Договор № 5 " });
  await history.insert({ body: { title: "Отчёт" }, subject: " " });
  expect(await history.list()).toMatchObject([
    { title: "Отчёт", message: "", dialog_id: null },
    { title: "Договор № 5", deeplink: "https://korvan.example/5", dialog_id: "0", document_id: "" },
  ]);
});

test("beyond 300 rows the oldest goes, of equal times the one that came first", async () => {
  const history = await openHistory();
  for (let minute = 0; minute <= 300; minute++) {
    // Minutes 0 and 1 share one time, so of the 301 rows the id decides that m0 goes and m1 stays
    // last.
    const createdAt = new Date(minute < 2 ? 0 : minute * 60_000).toISOString();
    await history.insert({ body: "а", id: `m${minute}`, createdAt });
  }
  await history.prune();
  const kept = await history.list(1000);
  expect(kept).toHaveLength(300);
  expect(kept.at(-1)?.push_id).toBe("m1");
});

test("the first reading counts", async () => {
  // The clock stands at 0 for the first reading and at one second for the second; timers stay
  // real.
  vi.useFakeTimers({ toFake: ["Date"], now: 0 });
  const history = await openHistory();
  for (const id of ["m1", "m2"]) await history.insert({ body: "а", id });
  await history.markRead(1);
  expect(await history.unreadCount()).toBe(1);
  vi.setSystemTime(1000);
  await history.markAllRead();
  // Row 1 already has a time, so neither this call nor markAllRead moves it from 0 to one second.
  await history.markRead(1);
  vi.useRealTimers();

  expect(await history.unreadCount()).toBe(0);
  expect((await history.list()).map(({ read_at }) => read_at)).toEqual([
    "1970-01-01T00:00:01.000Z",
    "1970-01-01T00:00:00.000Z",
  ]);
});
