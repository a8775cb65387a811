/*
 * Checks how draft texts pass from closed fields to open ones through local storage and the Web
 * Locks of the browser. A page is imitated by importing the module afresh, while storage and locks
 * are shared between such pages, as between windows of one browser. The storage is made new before
 * each test.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import type { OpenedDialog } from "../../domain/utils/chat.ts";

let stored: Record<string, string>;

/** Another page of the same browser: `main`, or one with a tab of its own. */
async function openPage(hash = "") {
  // Without the reset a second import would give the first module again. The hash must be set
  // before the import, because the module reads it once while it loads.
  vi.resetModules();
  vi.stubGlobal("location", { hash });
  return import("./chatDraft.ts");
}

beforeEach(() => {
  // The methods stand on the prototype, so `Object.keys(stored)` lists nothing but stored texts.
  stored = Object.create({
    getItem: (key: string) => stored[key] ?? null,
    setItem(key: string, value: string) {
      stored[key] = value;
    },
    removeItem(key: string) {
      delete stored[key];
    },
  });
  vi.stubGlobal("localStorage", stored);
});

test("a text belongs to its field while that is open, then to the next one of its dialog and group", async () => {
  stored["chat-draft:sales:d5"] = "Из прежней сборки";
  const main = await openPage();
  const popout = await openPage(`#korvan-tab=${encodeURIComponent('{"name":"dialogs"}')}`);
  const open = (page: typeof main, group = "sales") => {
    const place = page.createDraftPlace(group, "d5");
    const closing = new AbortController();
    place.hold(closing.signal);
    return { place, close: () => closing.abort() };
  };
  // `push` returns the new length, so each offered text is accepted and thereby removed from the
  // storage.
  const left = async ({ place }: ReturnType<typeof open>) => {
    const found: string[] = [];
    await place.takeLeft("chat-draft", (text) => found.push(text) > 0);
    return found;
  };

  const first = open(main);
  const second = open(popout);
  first.place.keep("chat-draft", "Из главного окна");
  second.place.keep("chat-draft", "Из другого окна");
  const third = open(main);
  expect(await left(open(main, "logistika"))).toEqual([]);
  // The first two fields are open and hold their locks, so asking for their texts ends after the
  // wait. Only the old key, which nobody has locked, is given out.
  expect(await left(third)).toEqual(["Из прежней сборки"]);

  second.close();
  first.close();
  // Locks are released a moment after the abort, not within it.
  await sleep(20);
  // The second field was closed first, yet the text of the main window comes first, because the
  // third field is in that window, too.
  expect(await left(third)).toEqual(["Из главного окна", "Из другого окна"]);
  expect(Object.keys(stored)).toEqual([]);
});

test("a text that was left behind is found also when the browser is too busy to tell at once that it is free", async () => {
  const { createDraftPlace } = await openPage();
  // `hold` is not called, so this text counts as left behind from the start.
  createDraftPlace("sales", "d1").keep("chat-draft", "Срок?");
  const request = navigator.locks.request.bind(navigator.locks);
  vi.spyOn(navigator.locks, "request").mockImplementation(async (name, options, whenTold) => {
    // Longer than the 2000 ms that the module waits: the first request is refused by its aborted
    // signal, and the second, which has no signal, finds the lock free.
    await sleep(2100);
    options.signal?.throwIfAborted();
    return request(name, options, whenTold);
  });
  const found: string[] = [];
  await createDraftPlace("sales", "d1").takeLeft("chat-draft", (text) => found.push(text) > 0);
  expect(found).toEqual(["Срок?"]);
});

const row = (content: string, uuid: string | null) =>
  ({ role: "user", content, uuid }) as OpenedDialog["messages"][number];

test.each([
  { sent: "never", messages: [row("Срок?", null), row("Из другого окна", "u2")], expected: ["Срок?"] },
  { sent: "though nobody heard of it", messages: [row("Срок?", "u1")], expected: [] },
  { sent: "now", resumable: true, messages: [row("Срок?", null)], expected: ["later", "Срок?"] },
])(
  "a question whose window was closed, and which was sent $sent, comes back once at most",
  async ({ messages, resumable = false, expected }) => {
    const { createDraftPlace, takeUnsent } = await openPage();
    createDraftPlace("sales", "d1").keep("asked-draft", "Срок?");
    // Two fields look for the same question at the same time, and only one may get it.
    const places = [createDraftPlace("sales", "d1"), createDraftPlace("sales", "d1")];
    const found: string[] = [];
    const takeAll = (resumable: boolean) =>
      Promise.all(
        places.map((place) =>
          takeUnsent(place, { messages, resumable }, (question) => found.push(question) > 0),
        ),
      );
    // A field in which something else stands has no place for it.
    await takeUnsent(createDraftPlace("sales", "d1"), { messages, resumable }, () => false);
    await takeAll(resumable);
    // Marks the end of the first round: a question found while the answer was still resumable
    // would stand before it.
    if (resumable) found.push("later");
    await takeAll(false);
    expect(found).toEqual(expected);
  },
);
