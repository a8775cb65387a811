/*
 * Runs createWindow against a fake shell in a temporary folder and checks what the fakes recorded:
 * window options, page loads, sent messages and opened addresses. Each test gets a new shell, an
 * empty registry and fake timers, so delayed work happens only when a test advances the time. The
 * tests play the user and the system by setting a window's frame and emitting events on the window
 * or its page.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import { FakeShell, type FakeWindow } from "../desktop/FakeShell.ts";
import { createWindow, type Popout } from "./createWindow.ts";
import { WindowRegistry } from "./WindowRegistry.ts";

let shell: FakeShell;
let windows: WindowRegistry;
const minSize = { width: 680, height: 500 };
/**
 * A function, because the shell it reads is replaced before each test.
 */
const boundsFile = () => join(shell.folder("userData"), "window-bounds.json");
const open = (popout?: Popout) => createWindow(shell, windows, popout) as FakeWindow;
const popout = (more: Partial<Popout> = {}): Popout => ({
  view: { name: "dialogs", dialogId: 5 },
  title: "Отпуск",
  group: "alpha",
  ...more,
});

beforeEach(() => {
  // Must precede the opening of windows, so that the timers they start are fake ones too.
  vi.useFakeTimers();
  shell = new FakeShell({ folder: temporaryFolder() });
  mkdirSync(shell.folder("userData"), { recursive: true });
  windows = new WindowRegistry();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test.each([
  { saved: undefined, frame: { width: 1280, height: 800 } },
  { saved: "{broken", frame: { width: 1280, height: 800 } },
  { saved: '{"x":5,"y":6,"width":0,"height":900}', frame: { x: 5, y: 6, width: 1280, height: 900 } },
  { saved: '{"width":700,"height":600}', frame: { width: 700, height: 600 } },
  { saved: '{"x":-900,"y":6,"width":"700"}', frame: { width: 1280, height: 800 } },
])("saved bounds $saved open the main window at $frame", ({ saved, frame }) => {
  if (saved !== undefined) writeFileSync(boundsFile(), saved);
  // A width of 0 is replaced on its own, and the height of 900 and the position stay. A width of
  // the wrong type costs the whole record, its position included.
  expect(open().options).toEqual({ ...frame, minSize, title: "Korvan" });
});

test("the main window comes back maximised and to its normal bounds", () => {
  const first = open();
  first.frame = { x: 10, y: 20, width: 1000, height: 700 };
  first.maximize();
  vi.advanceTimersByTime(800);
  // The frame set before maximising is what gets saved, next to the flag, so that the window has a
  // normal size to return to.
  expect(readFileSync(boundsFile(), "utf8")).toBe(
    '{"x":10,"y":20,"width":1000,"height":700,"maximized":true}',
  );

  // Closes right after a move, before any time passes: whatever is still waiting then meets a
  // closed window and must not spoil the saved bounds.
  first.emit("moved", undefined);
  first.close();
  vi.advanceTimersByTime(800);
  const second = open();
  expect(second.isMaximized()).toBe(true);
  expect(second.options).toMatchObject({ x: 10, y: 20, width: 1000, height: 700 });
});

test.each([
  { what: "dropped near the edge", more: { at: { x: 10, y: 100 } }, place: { x: -502, y: 84 } },
  { what: "opened from the menu", more: {}, place: { x: 140, y: 90 } },
])("a tab $what gets a window at $place", ({ more, place }) => {
  // The main window's corner is the base for a tab opened from the menu: 100 + 40 and 50 + 40. A
  // dropped tab ignores it and puts its grip at the drop point: 10 − 512 and 100 − 16.
  open().frame = { x: 100, y: 50, width: 1280, height: 800 };
  expect(open(popout(more)).options).toEqual({
    ...place,
    width: 1024,
    height: 720,
    minSize,
    title: "Отпуск",
  });
  // The next one leaves its upper left corner in view.
  expect(open(popout(more)).options).toMatchObject({ x: place.x + 30, y: place.y + 30 });
});

test.each([
  { what: "opened from the menu", main: { x: 0, y: 20 }, more: {}, y: 60, height: 668 },
  { what: "dropped far below", main: { x: 0, y: 0 }, more: { at: { x: 700, y: 500 } }, y: 228, height: 500 },
  { what: "dropped on another display", main: { x: 0, y: 0 }, more: { at: { x: 2000, y: 500 } }, y: 484 },
])("a tab $what of a laptop ends above the panel", ({ main, more, y, height = 720 }) => {
  const workArea = { x: 0, y: 0, width: 1366, height: 728 };
  vi.spyOn(shell, "primaryDisplay").mockReturnValue({ workArea, scaleFactor: 1 });
  open().frame = { ...main, width: 1280, height: 700 };
  const { options } = open(popout(more));
  // The work area ends at 728. From y 60 that leaves 668 of the usual 720. A drop at 500 asks for
  // y 484, but the minimum height of 500 pulls the top up to 228. At x 2000 the grip is outside
  // the primary display, so nothing is adjusted.
  expect(options).toMatchObject({ y, height });
  // The next one leaves its upper left corner in view.
  expect(open(popout(more)).options.x).toBe((options.x ?? 0) + 30);
});

test("a pop-out is pinned before its page loads and starts with its tab", () => {
  const window = open(popout({ title: "" }));
  // A title without text falls back to the name of the group.
  expect(window.options.title).toBe("Korvan — alpha");
  expect(windows.windowGroups.get(window.page.id)).toBe("alpha");
  expect(window.page.loads[0]?.fragment).toBe(
    "korvan-tab=%7B%22name%22%3A%22dialogs%22%2C%22dialogId%22%3A5%7D&korvan-group=alpha",
  );
});

test.each([
  { reported: [], returned: [{ view: popout().view, title: "Отпуск" }] },
  {
    reported: [{ view: { name: "tags" }, title: "Теги" }] as const,
    returned: [{ view: { name: "tags" }, title: "Теги" }],
  },
])("a closed pop-out that reported $reported gives its tabs back", ({ reported, returned }) => {
  const main = open();
  const window = open(popout());
  windows.popoutLiveTabs.set(window.page.id, [...reported]);
  // The closed handler has to read the reported tabs before it forgets the page; in the other
  // order it would return the tab the window was opened with every time.
  window.close();
  expect(main.page.sent).toContainEqual({
    channel: "tabs:return",
    payload: { items: returned, group: "alpha" },
  });
  // The main window has reported no group here, so a remaining entry could only come from the
  // closed pop-out.
  expect(windows.liveGroupsNow()).toEqual([]);
});

test("a page that ends is reloaded three times within a minute, then left to the user", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const window = open();
  const crash = () => window.page.emit("gone", { reason: "crashed", exitCode: 5 });
  // Five endings, at 0, 10, 20, 30 and 40 seconds. Only three lead to a reload, and the last
  // warning still counts four.
  for (let second = 0; second < 50; second += 10) {
    crash();
    vi.advanceTimersByTime(10_000);
  }
  expect(window.page).toMatchObject({ reloads: 3, standIn: "stopped.html" });
  expect(console.warn).toHaveBeenLastCalledWith(
    "[main] render-process-gone: reason=crashed exitCode=5; crashes/60s=4",
  );

  // The next ending comes 61 seconds after the first one and is answered with a reload again.
  vi.advanceTimersByTime(11_000);
  crash();
  expect(window.page.reloads).toBe(4);
});

test.each([
  { url: "https://app.korvan.invalid/#korvan-tab=x", stays: true },
  { url: "https://app.korvan.invalid/other.html", opened: true },
  { url: "HTTPS://example.org/page", opened: true },
  { url: "https://korvan.example/g/alpha/conferences/guest/a1b2c3d4", invites: true },
  { url: "https://korvan.example/guest/a1b2", opened: true },
  { url: "https://korvan.example/Guest/a1b2c3d4", opened: true },
  { url: "file:///etc/passwd" },
  { url: "http://localhost:5173/page", opened: true },
])("a page that goes to $url", ({ url, stays = false, opened = false, invites = false }) => {
  const window = open();
  expect(window.page.navigate(url)).toBe(stays);
  // Tries the same address a second time as a request for a new window. Both ways must end alike,
  // which is why the expected lists hold each entry twice; the file address appears in neither.
  if (!stays) window.page.emit("window-requested", { url });
  expect(shell.openedUrls).toEqual(opened ? [url, url] : []);
  const invitation = { channel: "open-conference-link", payload: url };
  expect(window.page.sent).toEqual(invites ? [invitation, invitation] : []);
});

test.each([
  { isInstalled: false, url: "http://localhost:5173/page", isAllowed: true },
  { isInstalled: false, url: "http://localhost:5173.example.org/", isAllowed: false },
  { isInstalled: true, url: "http://localhost:5173/page", isAllowed: false },
])(
  "development server, installed $isInstalled: $url allowed $isAllowed",
  ({ isInstalled, url, isAllowed }) => {
    // The second row's address begins with this very text but names another host, so comparing
    // prefixes would not be enough.
    vi.stubEnv("KORVAN_DEV_SERVER", "http://localhost:5173");
    // Whether the application is installed is fixed when the shell is constructed, so the one from
    // beforeEach cannot be reused.
    shell = new FakeShell({ folder: shell.folder("temp"), isInstalled });
    const window = open();
    expect(window.page.navigate(url)).toBe(isAllowed);
    // An installed application ignores the variable, even though it is set.
    expect(window.page.loads[0]?.developmentAddress).toBe(isInstalled ? undefined : "http://localhost:5173");
  },
);
