/*
 * Drives the tab channels through a fake shell: the tests place windows, send reports and requests
 * in the name of a page, then read the answers, the messages that pages got and the registry. Each
 * test starts with a fresh shell and registry and a main window in group alpha. That window stands
 * at 5000, 5000, while pop-outs stand at 0, 0 unless told otherwise, so small coordinates hit
 * pop-outs only. Requests are signed with a page id, but answers name windows by window id.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/temporaryFolder.ts";
import type { Bounds } from "../desktop/DesktopShell.ts";
import { FakeShell, type FakeWindow } from "../desktop/FakeShell.ts";
import { createWindow } from "./createWindow.ts";
import { installTabChannels } from "./tabChannels.ts";
import { WindowRegistry } from "./WindowRegistry.ts";

let shell: FakeShell;
let windows: WindowRegistry;
let main: FakeWindow;
const view = { name: "dialogs", dialogId: 5 } as const;

function openPopout(group: string | null, frame: Partial<Bounds> = {}) {
  const window = createWindow(shell, windows, { view, title: "", group }) as FakeWindow;
  window.frame = { x: 0, y: 0, width: 100, height: 100, ...frame };
  return window;
}

beforeEach(() => {
  // The search for a target reads this variable, so the desktop on which the tests run must not
  // decide their outcome.
  vi.stubEnv("WAYLAND_DISPLAY", undefined);
  vi.spyOn(console, "log").mockImplementation(() => {});
  shell = new FakeShell({ folder: temporaryFolder() });
  windows = new WindowRegistry();
  installTabChannels(shell, windows);
  main = createWindow(shell, windows) as FakeWindow;
  main.frame = { x: 5000, y: 5000, width: 100, height: 100 };
  // The handler trims the blanks, so this matches pop-outs pinned to "alpha".
  shell.report("window:report-active-group", { group: " alpha " }, main.page.id);
});

/**
 * The group is only what the page claims; the registry already knows alpha for the main page.
 */
const dropAt = (x: number, y: number, group: string | null = null) =>
  shell.invoke("tabs:pop-out-at", { view, title: "Отпуск", group, at: { x, y } }, main.page.id);

test("a dropped tab goes to the first window of its group under the pointer, edges included", async () => {
  openPopout("beta");
  const hidden = openPopout("alpha");
  hidden.isShown = false;
  const target = openPopout("alpha");
  openPopout("alpha");

  // 100, 100 is the far corner of every pop-out here and still counts as inside. The first is
  // passed over for its group and the second because it is hidden, so the third wins over the
  // fourth, which would fit as well.
  expect(await dropAt(100, 100)).toEqual({ ok: true, adopted: true });
  expect(target.page.sent).toEqual([{ channel: "tabs:adopt", payload: { view, title: "Отпуск" } }]);
  expect(target.hasFocus).toBe(true);
});

test.each([
  { what: "another group's window", group: "beta", x: 50, y: 50 },
  { what: "nothing", group: "alpha", x: 300, y: 50 },
  { what: "its own window", group: "alpha", x: 5050, y: 5050 },
])("a tab dropped over $what gets a window there, pinned to its group", async ({ group, x, y }) => {
  openPopout(group);
  // The page's own word counts less than what the main process knows.
  expect(await dropAt(x, y, "gamma")).toEqual({ ok: true, adopted: false });
  const opened = shell.windows().at(-1) as FakeWindow;
  // A drop at 300, 50 puts the new window at -212, 34.
  expect(opened.options).toMatchObject({ x: x - 512, y: y - 16 });
  expect(windows.groupOf(opened.page.id)).toBe("alpha");
});

test("a tab from a window that can't know where it is gets a window of its own", async () => {
  vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
  openPopout("alpha");
  // The main window still reports 5000, 5000, so the variable alone does not stop the adoption. At
  // 0, 0 the search gives up, although the pop-out lies under the point.
  expect(await dropAt(50, 50)).toEqual({ ok: true, adopted: true });
  main.frame = { ...main.frame, x: 0, y: 0 };
  expect(await dropAt(50, 50)).toEqual({ ok: true, adopted: false });
});

test("a window that was opened for a link follows the next ones into its group, and after a reload the newest", async () => {
  const open = async (group: string, id: number) => {
    const link = `korvan://chat?dialogId=${id}&group=${group}`;
    await shell.invoke("tabs:pop-out", { view, title: "", group, link }, main.page.id);
    return { channel: "deep-link", payload: link };
  };
  const first = await open("beta", 5);
  const window = shell.windows().at(-1) as FakeWindow;
  window.page.reload();
  const next = await open("beta", 6);
  window.page.reload();
  // The first link arrives with the first reload. The second is sent at once to the open window
  // and repeated by the second reload, which no longer brings the first.
  expect(window.page.sent).toEqual([first, next, next]);

  await open("gamma", 5);
  window.close();
  await open("beta", 7);
  // These are the main window, the one for gamma and a new one for beta, since the closed window
  // can't take another link.
  expect(shell.windows()).toHaveLength(3);
});

test("a dialog is found open only in other windows of the same group", async () => {
  const same = openPopout("alpha");
  const other = openPopout("beta");
  for (const { page } of [main, same, other]) {
    // The id is reported as text and asked for as a number; both become text before they are
    // compared.
    shell.report("window:report-open-entity", { kind: "dialog", id: "12", title: "Отпуск" }, page.id);
  }
  const find = (kind: string, id: unknown) =>
    shell.invoke("tabs:find-open-entity", { kind, id }, main.page.id);

  expect(await find("dialog", 12)).toEqual({ ok: true, items: [{ windowId: same.id, title: "Отпуск" }] });
  // An empty id turns into null, which no stored entity has.
  expect(await find("dialog", "")).toEqual({ ok: true, items: [] });
  expect(await find("document", 12)).toEqual({ ok: true, items: [] });

  // Any kind but a dialog removes what the page reported before.
  shell.report("window:report-open-entity", { kind: null }, same.page.id);
  expect(await find("dialog", 12)).toEqual({ ok: true, items: [] });
});

test("live tabs of the group's other pop-outs are listed, without what is no tab", async () => {
  const same = openPopout("alpha");
  const other = openPopout("beta");
  // The view with an empty name and the null are dropped when the report arrives, so they never
  // reach the registry.
  const items = [{ view, title: "Отпуск" }, { view: { name: "" } }, null];
  for (const { page } of [same, other]) shell.report("tabs:report-state", { items }, page.id);

  const ask = (pageId: number) => shell.invoke("tabs:live-popouts", undefined, pageId);
  expect(await ask(main.page.id)).toEqual({
    ok: true,
    items: [{ windowId: same.id, title: "Отпуск", view }],
  });
  expect(await ask(same.page.id)).toEqual({ ok: true, items: [] });
});

test("a window is brought to the front by its id, not by its page's", async () => {
  const window = openPopout("alpha");
  window.state = "minimized";
  const focus = (windowId: unknown) => shell.invoke("tabs:focus-window", { windowId }, main.page.id);
  expect(await focus("1")).toEqual({ ok: false, error: "bad-id" });
  // A page id is an integer too, so it passes the first check and fails only in the search among
  // window ids.
  expect(await focus(window.page.id)).toEqual({ ok: false, error: "no-window" });
  expect(await focus(window.id)).toEqual({ ok: true });
  expect(window).toMatchObject({ state: "normal", hasFocus: true });
});

test("a view without a name opens nothing", async () => {
  for (const channel of ["tabs:pop-out", "tabs:pop-out-at"]) {
    const answer = await shell.invoke(channel, { view: { dialogId: 5 }, title: "x" }, main.page.id);
    expect(answer).toEqual({ ok: false, error: "bad view" });
  }
  expect(shell.windows()).toEqual([main]);
});

test("blanks lift the pin of a window", async () => {
  const window = openPopout("beta");
  const answer = await shell.invoke("window:set-group", { group: "  " }, window.page.id);
  expect(answer).toEqual({ ok: true, group: null });
  // This page never reported an active group, so nothing takes the place of the lifted pin.
  expect(windows.groupOf(window.page.id)).toBeNull();
});
