/*
 * Runs the rooms of installRooms on a fake shell with fake pages and fake timers. The tests ask
 * for rooms over the bridge channels from windows of two groups, and then play the page, the user
 * or the system by navigating, closing, answering a question or replacing `evaluate`. The outcome
 * is read from the shell's site windows, the focus flags and the payloads sent to the
 * application's windows. Notices and closings wait for timers, so each check holds only for the
 * moment to which the clock has been moved.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { CHANNELS } from "../bridge/channels.ts";
import { FakeShell, FakeSitePage } from "../desktop/FakeShell.ts";
import { WindowRegistry } from "../windows/WindowRegistry.ts";
import { installRooms } from "./installRooms.ts";

/**
 * The address carries the id of the meeting, by which a request without localId and serverId still
 * finds the room.
 */
const URL_42 = "https://room.example/join?meetingID=m-42";

beforeEach(() => {
  // Time stands still until a test moves it. Moving it by 0 ms with the async call still lets
  // promises that are ready settle, which many tests rely on.
  vi.useFakeTimers();
  // Vitest runs the function that beforeEach returns once the test is over, so real timers come
  // back after a failure too.
  return () => vi.useRealTimers();
});

/** Whether a script waits for the user to press a button in a notice. */
const isAnswer = (script: string) => script.includes("__korvanRoomDialog");

/** Two windows of the application that show different groups. */
function setUp() {
  const shell = new FakeShell({ folder: "/tmp" });
  const windows = new WindowRegistry();
  const size = { width: 800, height: 600, title: "" };
  const [sales, logistika] = [shell.createWindow(size), shell.createWindow(size)];
  // The main window is deliberately the one of the other group, so a message about a room of sales
  // that goes astray would turn up here.
  windows.setMainWindow(logistika);
  // Groups are kept by page id, the same id that `ask` passes as the sender. A request that names
  // no group gets its group this way.
  windows.windowActiveGroups.set(sales.page.id, "sales");
  windows.windowActiveGroups.set(logistika.page.id, "logistika");
  const onEnter = vi.fn();
  const { isRoomOpen, closeRoomsOf } = installRooms(shell, windows, onEnter);

  const ask = (channel: { name: string } | string, from: typeof sales, payload: object) =>
    shell.invoke(String(channel), payload, from.page.id);
  // The fields of `request` come last and replace the defaults. Passing null for localId or
  // serverId takes that number out of the request.
  const open = (from: typeof sales, request: object = {}) =>
    ask(CHANNELS.openConferenceRoom, from, {
      url: URL_42,
      localId: 7,
      serverId: 42,
      title: "Планёрка",
      ...request,
    });
  // The channel is dropped, so an empty list means that the window was sent nothing at all.
  const told = ({ page }: typeof sales) => page.sent.map(({ payload }) => payload);
  return { shell, windows, sales, logistika, isRoomOpen, closeRoomsOf, onEnter, ask, open, told };
}

async function openRoom() {
  const around = setUp();
  await around.open(around.sales);
  const [room] = around.shell.siteWindows;
  // Stops here with a clear message, and lets the callers use `room` without checking for
  // undefined.
  if (!room) throw new Error("No room has opened");
  return { ...around, room };
}

test("a meeting has one room, whichever way somebody comes to it", async () => {
  const { shell, sales, open, ask, isRoomOpen, onEnter } = setUp();
  // A refused address must not count as entering a meeting, hence the check of onEnter right after
  // it.
  expect(await open(sales, { url: "ftp://room.example/" })).toEqual({ ok: false, error: "bad-url" });
  expect(onEnter).not.toHaveBeenCalled();
  expect(await open(sales)).toEqual({ ok: true });
  const [room] = shell.siteWindows;
  expect(room?.options.title).toBe("Видеоконференция — Планёрка");
  expect(room?.page.permissions?.origin).toBe("https://room.example");
  expect(onEnter).toHaveBeenCalledOnce();

  const again = { ok: true, alreadyOpen: true };
  const elsewhere = "https://room.example/other";
  // The address and localId lead nowhere here, so serverId alone must match. Text and number are
  // equal as keys: roomKeysOf turns both 42 and "42" into `s42`.
  expect(await open(sales, { url: elsewhere, localId: null, serverId: "42" })).toEqual(again);
  // Now both numbers are missing, and only the meetingID in the address is left to match.
  expect(await open(sales, { localId: null, serverId: null })).toEqual(again);
  // Neither the numbers nor the address belong to the first room, so a second window opens.
  expect(await open(sales, { url: elsewhere, localId: 8, serverId: 43 })).toEqual({ ok: true });
  expect(await ask(CHANNELS.focusConferenceRoom, sales, { meetingId: "m-42" })).toEqual({ ok: true });
  // The older room has come forward, which shows that the search went by meetingId and not by the
  // newest window.
  expect(shell.siteWindows.map(({ hasFocus }) => hasFocus)).toEqual([true, false]);
  expect(isRoomOpen("42", "sales")).toBe(true);
});

test("rooms of two groups with equal numbers know nothing of each other", async () => {
  const { shell, sales, logistika, open, ask, isRoomOpen, told } = setUp();
  await open(sales);
  const numbers = { localId: 7, serverId: 42 };
  expect(isRoomOpen("42", "logistika")).toBe(false);
  // With null for the group, a room of any group counts.
  expect(isRoomOpen("42", null)).toBe(true);
  expect(await ask(CHANNELS.focusConferenceRoom, logistika, numbers)).toMatchObject({ error: "not-open" });
  expect(await open(logistika, { url: "https://room.example/join?meetingID=m-1" })).toEqual({ ok: true });

  // Both rooms carry the numbers 7 and 42, but only the one of the asking window's group is closed
  // and counted.
  expect(await ask(CHANNELS.closeConferenceRooms, logistika, numbers)).toEqual({ ok: true, closed: 1 });
  expect(shell.siteWindows.map((room) => room.isDestroyed())).toEqual([false, true]);
  expect(told(sales)).toEqual([]);

  // The window that takes the place of the opener shows another group.
  sales.destroy();
  // The count is taken first because this window may already have been told about the end of its
  // own room.
  const before = told(logistika).length;
  shell.siteWindows[0]?.destroy();
  expect(told(logistika)).toHaveLength(before);
});

test("with its user a group loses the rooms that were entered in his name, from whichever window", async () => {
  const { shell, sales, logistika, open, closeRoomsOf, told } = setUp();
  const meeting = (id: string) => ({ url: `https://room.example/join?meetingID=${id}` });
  await open(sales);
  await open(logistika, meeting("m-1"));
  // The group in the request goes before that of the window, so this room belongs to logistika
  // although sales opened it. Having no numbers, it is known by its meeting alone.
  await open(sales, { ...meeting("m-2"), localId: null, serverId: null, group: "logistika" });
  shell.siteWindows[1]?.focus();
  closeRoomsOf("logistika");
  await vi.advanceTimersByTimeAsync(0);
  // In the order of opening: the room of sales stays, and both rooms of logistika go, whichever
  // window asked for them.
  expect(shell.siteWindows.map((room) => room.isDestroyed())).toEqual([false, true, true]);
  // It would lead the next user to a conference of another number.
  expect(told(logistika)).toEqual([]);
  // Had the closed room kept its key, the answer would contain `alreadyOpen`.
  expect(await open(logistika, meeting("m-2"))).toEqual({ ok: true });
});

test("a room that is closed for its conference says why, and tells both windows", async () => {
  const { sales, room, open, ask, told } = await openRoom();
  const closed = { localId: 7, serverId: 42, reason: "closed", comesBack: true };
  const request = { localId: 7, serverId: 42, notice: "deleted" };
  // The answer counts the room at once, while its window still stands there with the notice.
  expect(await ask(CHANNELS.closeConferenceRooms, sales, request)).toEqual({ ok: true, closed: 1 });
  expect(told(sales)).toEqual([closed]);
  // A notice is loaded as an encoded address, so its words can be read only after decoding the
  // last load.
  expect(decodeURIComponent(room.page.loads.at(-1) ?? "")).toContain("Видеоконференция удалена");
  await vi.advanceTimersByTimeAsync(1200);
  expect(room.isDestroyed()).toBe(true);
  // The second message comes when the window goes. By then comesBack is false, as the first
  // message has already brought the user back.
  expect(told(sales)).toEqual([closed, { ...closed, comesBack: false }]);
  expect(await open(sales)).toEqual({ ok: true });
});

// Who left by himself sees the notice for 1.2 seconds, and who was surprised by the end has 5
// seconds to read it.
test.each([
  { end: "the user has left", page: "exit", closesAfterMs: 1200 },
  { end: "is over for everybody", page: "ended", closesAfterMs: 5000 },
])(
  "a meeting that $end can be entered at once, and the new room stays in front",
  async ({ page, closesAfterMs }) => {
    const { shell, sales, room, open } = await openRoom();
    // A question gets a promise that never settles, like a user who does not answer. Every other
    // script gets the state of the page.
    room.page.evaluate = (script) => (isAnswer(script) ? new Promise(() => {}) : page);
    room.page.emit("navigated", { url: URL_42, isNewDocument: false });
    await vi.advanceTimersByTimeAsync(0);
    // There is no `alreadyOpen`, because the old window no longer stands for the meeting although
    // it still shows its notice.
    expect(await open(sales)).toEqual({ ok: true });
    const [, next] = shell.siteWindows;
    next?.focus();
    // One second more than the notice takes, so that a late attempt to bring the application
    // forward would also show.
    await vi.advanceTimersByTimeAsync(closesAfterMs + 1000);
    expect([room.isDestroyed(), sales.hasFocus, next?.isDestroyed()]).toEqual([true, false, false]);

    // Some desktops need to be told more than once who comes forward, but not when another room has opened since.
    next?.destroy();
    await vi.advanceTimersByTimeAsync(100);
    expect(sales.hasFocus).toBe(true);
    // Cleared by hand, so that any further call for focus can be seen. The room opened next must
    // put an end to such calls.
    sales.hasFocus = false;
    await open(sales);
    await vi.advanceTimersByTimeAsync(1000);
    expect(sales.hasFocus).toBe(false);
  },
);

// The newer room closes 1200 ms after it was left. At 0 ms the user changes rooms before that, and
// at 1300 ms just after it, when the application may already be coming forward.
test.each([
  { when: "closes", afterMs: 0 },
  { when: "has just closed", afterMs: 1300 },
])("who goes on in an older meeting stays there when the one that he has left $when", async ({ afterMs }) => {
  const { shell, sales, open, room } = await openRoom();
  await open(sales, { url: "https://room.example/other", localId: 8, serverId: 43 });
  const [, newer] = shell.siteWindows;
  // Another host counts as leaving, and here no question is asked.
  newer?.page.navigate("https://elsewhere.example/");
  await vi.advanceTimersByTimeAsync(afterMs);
  room.focus();
  // The application's window may have had focus by now; only what happens from here on matters.
  sales.hasFocus = false;
  await vi.advanceTimersByTimeAsync(2000);
  expect([newer?.isDestroyed(), sales.hasFocus]).toEqual([true, false]);
});

test("a room that cannot be reached says so, and is no obstacle to the next try or to who works elsewhere", async () => {
  // Set before the room opens, so that the room's first load is the one that fails. It fails once
  // only, and the page with the notice can load.
  vi.spyOn(FakeSitePage.prototype, "load").mockRejectedValueOnce(new Error("net::ERR_CONNECTION_REFUSED"));
  const { sales, room, open, told } = await openRoom();
  await vi.advanceTimersByTimeAsync(0);
  expect(decodeURIComponent(room.page.loads.at(-1) ?? "")).toContain("Сервер видеосвязи не отвечает");
  // A room that failed gives up its place at once, so the next try gets a new window during the 8
  // seconds of the notice.
  expect(await open(sales)).toEqual({ ok: true });
  await vi.advanceTimersByTimeAsync(8000);
  expect(room.isDestroyed()).toBe(true);
  expect(told(sales)).toEqual([{ localId: 7, serverId: 42, reason: "closed", comesBack: false }]);
  expect(sales.hasFocus).toBe(false);
});

test("a meeting is left only after a question, by whichever road", async () => {
  const { sales, room, told } = await openRoom();
  const answer = async (text: string) => {
    // The user must be in the room, since this decides whether the application comes forward
    // afterwards.
    room.focus();
    room.page.question?.resolve(text);
    // Cleared so that the next question is not mistaken for the one that has been answered.
    room.page.question = null;
    await vi.advanceTimersByTimeAsync(0);
  };
  room.close();
  const { question } = room.page;
  expect(question?.title).toBe("Вы хотите покинуть видеоконференцию?");
  room.close();
  // The very same question is still waiting: a second attempt to close does not ask again.
  expect(room.page.question).toBe(question);
  await answer("");
  expect(room.isDestroyed()).toBe(false);

  // This is the address to which the hook in the page goes when somebody clicks the command to
  // leave. It leads to the same question as closing the window.
  room.page.navigate("korvan-room-leave:1");
  await answer("leave");
  // The application comes forward as soon as the answer is given, but is told of the exit only
  // when the window goes, 1200 ms later.
  expect(sales.hasFocus).toBe(true);
  expect(told(sales)).toEqual([]);
  await vi.advanceTimersByTimeAsync(1200);
  expect(told(sales)).toEqual([{ localId: 7, serverId: 42, reason: "exit", comesBack: true }]);
});

test("a quit asks in one room after the other, and goes on when the last one is left", async () => {
  const { shell, sales, open, room } = await openRoom();
  await open(sales, { url: "https://room.example/other", localId: 8, serverId: 43 });
  const other = shell.siteWindows[1];
  const hasQuit = vi.fn();
  shell.on("quit-ended", hasQuit);

  shell.quit();
  // Only the first room has been asked, and it was brought forward for that. The other one must
  // wait for its turn.
  expect([room.hasFocus, other?.page.question]).toEqual([true, null]);
  room.page.question?.resolve("leave");
  await vi.advanceTimersByTimeAsync(500);
  // During a quit the room is gone within 500 ms, and the next room comes forward in place of the
  // application.
  expect([room.isDestroyed(), sales.hasFocus, other?.hasFocus]).toEqual([true, false, true]);
  // Staying calls off the whole quit. The closing that follows is an ordinary one, and leaving
  // then must not take the quit up again.
  other?.page.question?.resolve("stay");
  await vi.advanceTimersByTimeAsync(0);
  other?.close();
  other?.page.question?.resolve("leave");
  await vi.advanceTimersByTimeAsync(1200);
  expect(other?.isDestroyed()).toBe(true);
  expect(hasQuit).not.toHaveBeenCalled();

  await open(sales);
  shell.quit();
  // Closed windows stay in the fake shell's list, so the third room has index 2.
  shell.siteWindows[2]?.page.question?.resolve("leave");
  await vi.advanceTimersByTimeAsync(0);
  expect(hasQuit).toHaveBeenCalledOnce();
});

test.each([
  { page: "ended", isNewDocument: false },
  { page: "exit", isNewDocument: false },
  { page: null, isNewDocument: true },
  // The question may go before the browser tells of the next page.
  { page: "exit" },
])("a meeting whose page says $page calls off the quit that waits in it", async ({ page, isNewDocument }) => {
  const { shell, room } = await openRoom();
  const hasQuit = vi.fn();
  shell.on("quit-ended", hasQuit);
  room.focus();
  shell.quit();
  const { question } = room.page;
  // Replaced after the question was put, so the waiting question is untouched and only later
  // scripts get the new state.
  room.page.evaluate = (script) => (isAnswer(script) ? new Promise(() => {}) : page);
  if (isNewDocument !== undefined) room.page.emit("navigated", { url: URL_42, isNewDocument });
  await vi.advanceTimersByTimeAsync(0);
  // A question ends with the page that it stands in. This failure must not be taken for consent to
  // leave, or the quit would go on.
  question?.reject(new Error("The page has gone"));
  // Long enough for the longest of these notices, which takes 5000 ms.
  await vi.advanceTimersByTimeAsync(6000);
  expect(room.isDestroyed()).toBe(true);
  expect(hasQuit).not.toHaveBeenCalled();
});

test("whoever ends or deletes a meeting in which a quit waits for his answer stays in the application", async () => {
  const { shell, sales, room, ask } = await openRoom();
  const hasQuit = vi.fn();
  shell.on("quit-ended", hasQuit);
  shell.quit();
  // The question still waits in the page when the request arrives, so the notice takes the place
  // of both.
  await ask(CHANNELS.closeConferenceRooms, sales, { localId: 7, serverId: 42, notice: "ended" });
  room.page.question?.reject(new Error("The page has gone"));
  await vi.advanceTimersByTimeAsync(1200);
  expect(room.isDestroyed()).toBe(true);
  expect(hasQuit).not.toHaveBeenCalled();
});

test("a page that hangs cannot keep its window", async () => {
  const { room } = await openRoom();
  // It throws at once and gives no promise, so the question cannot even be put. The window must
  // then close without an answer.
  room.page.evaluate = () => {
    throw new Error("The page does not answer");
  };
  room.close();
  await vi.advanceTimersByTimeAsync(1200);
  expect(room.isDestroyed()).toBe(true);
});

test.each([
  { road: "another host", leave: "https://elsewhere.example/", isAllowed: false },
  { road: "the same host", leave: "https://room.example/client", isAllowed: true },
])("a page that goes to $road", async ({ leave, isAllowed }) => {
  const { room } = await openRoom();
  // `navigate` tells whether the page may go there. The way to another host is barred, and the
  // window closes instead.
  expect(room.page.navigate(leave)).toBe(isAllowed);
  await vi.advanceTimersByTimeAsync(1200);
  expect(room.isDestroyed()).toBe(!isAllowed);
});

test("the end of a meeting replaces the question, and closes the window by itself", async () => {
  const { sales, room, told } = await openRoom();
  room.focus();
  room.close();
  room.page.evaluate = (script) => (isAnswer(script) ? new Promise(() => {}) : "ended");
  // No navigation is reported here, so the room must find out by asking its page from time to
  // time.
  await vi.advanceTimersByTimeAsync(5000);
  expect(decodeURIComponent(room.page.loads.at(-1) ?? "")).toContain("Видеоконференция завершена");
  room.page.question?.reject(new Error("The page has gone"));
  // The window with the notice is still open, and the application must not cover it before the
  // user has read it.
  expect(sales.hasFocus).toBe(false);
  await vi.advanceTimersByTimeAsync(5000);
  expect(told(sales)).toEqual([{ localId: 7, serverId: 42, reason: "ended", comesBack: true }]);
});

test.each([
  { place: "elsewhere", page: "ended", closesAfterMs: 5000, comesBack: false },
  { place: "elsewhere", page: "exit", closesAfterMs: 1200, comesBack: false },
  { place: "a breakout room", page: "ended", closesAfterMs: 5000, comesBack: true },
])("a meeting whose page says $page while its user is in $place", async (end) => {
  const { shell, sales, room, told } = await openRoom();
  room.page.emit("window-requested", { url: "https://room.example/breakout" });
  // The breakout window exists in every row, but only this row puts the user into it. He counts as
  // being in the meeting there.
  if (end.comesBack) shell.siteWindows[1]?.focus();
  room.page.evaluate = (script) => (isAnswer(script) ? new Promise(() => {}) : end.page);
  room.page.emit("navigated", { url: URL_42, isNewDocument: false });
  // One millisecond before the end, to show that the window stays for the full time even when no
  // notice is loaded.
  await vi.advanceTimersByTimeAsync(end.closesAfterMs - 1);
  // A window comes forward with each page that it is told to load.
  expect(room.page.loads).toHaveLength(end.comesBack ? 2 : 1);
  expect(room.isDestroyed()).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(room.isDestroyed()).toBe(true);
  expect(sales.hasFocus).toBe(end.comesBack);
  expect(told(sales)).toMatchObject([{ reason: end.page, comesBack: end.comesBack }]);
});

test.each([true, false])("a meeting breaks down while its user is there: %s", async (isThere) => {
  const { sales, room, told } = await openRoom();
  // Set directly, as the flag at the moment of breakdown decides whether the application comes
  // forward.
  room.hasFocus = isThere;
  room.destroy();
  await vi.advanceTimersByTimeAsync(0);
  expect(told(sales)).toMatchObject([{ comesBack: isThere }]);
  expect(sales.hasFocus).toBe(isThere);
});

test("a breakout room closes with its conference, and alone only after a question", async () => {
  const { shell, room } = await openRoom();
  room.page.emit("window-requested", { url: "about:blank" });
  // A page of another host goes to the user's browser, and `about:blank` gets no window at all, as
  // the list below shows.
  room.page.emit("window-requested", { url: "https://elsewhere.example/" });
  expect(shell.openedUrls).toEqual(["https://elsewhere.example/"]);
  room.page.emit("window-requested", { url: "https://room.example/breakout" });
  room.page.emit("window-requested", { url: "https://room.example/second" });
  const [, first, second] = shell.siteWindows;

  first?.close();
  await vi.advanceTimersByTimeAsync(0);
  first?.page.question?.resolve("stay");
  await vi.advanceTimersByTimeAsync(0);
  expect(first?.isDestroyed()).toBe(false);
  // This page says that the meeting is over whatever script it is given, so its window closes
  // without a button being pressed.
  if (second) second.page.evaluate = () => "ended";
  second?.close();
  await vi.advanceTimersByTimeAsync(0);
  expect(second?.isDestroyed()).toBe(true);

  // The first breakout room has just been kept by its user, yet it goes with the conference at
  // once and unasked.
  room.destroy();
  expect(first?.isDestroyed()).toBe(true);
});

test.each([
  { failure: { message: "net::ERR_CERT_DATE_INVALID" }, says: "откройте в браузере страницу входа в Wi-Fi" },
  { failure: { name: "FileAddress" }, says: "Он появится в папке «Загрузки»" },
])("a window of a meeting without a page says «$says», and closes unasked", async ({ failure, says }) => {
  const { shell, room } = await openRoom();
  const error = Object.assign(new Error(), failure);
  // Set after the conference has loaded, so the failure hits the breakout window.
  vi.spyOn(FakeSitePage.prototype, "load").mockRejectedValueOnce(error);
  room.page.emit("window-requested", { url: "https://room.example/breakout" });
  const child = shell.siteWindows[1];
  await vi.advanceTimersByTimeAsync(1000);
  expect(decodeURIComponent(child?.page.loads.at(-1) ?? "")).toContain(says);
  // A window that shows only a notice has no meeting to leave, so no question holds it back.
  child?.close();
  expect(child?.isDestroyed()).toBe(true);
  expect(room.isDestroyed()).toBe(false);
});

test("without a browser for rooms the request fails, and nobody hears of a meeting that is over", async () => {
  const { shell, sales, open, told } = setUp();
  shell.siteError = new Error("no browser");
  await expect(open(sales)).rejects.toThrow("no browser");
  await vi.advanceTimersByTimeAsync(5000);
  expect(told(sales)).toEqual([]);
  expect(sales.hasFocus).toBe(false);
  shell.siteError = null;
  // The failed request must leave no trace of the room, or this one would be answered with
  // `alreadyOpen`.
  expect(await open(sales)).toEqual({ ok: true });
});
