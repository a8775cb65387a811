/*
 * Checks how a room chooses what to show: first the pure functions that name the cards and add
 * their pictures, then the whole dialogue on a fake shell. In the dialogue a window loads pages as
 * encoded addresses, and the choice comes back as a navigation to a `share-` address. These tests
 * use real timers, so they wait for each step with `vi.waitFor`.
 */
import { expect, test, vi } from "vitest";
import { FakeShell } from "../desktop/FakeShell.ts";
import { createScreenShare, isWaylandCapture } from "./createScreenShare.ts";
import { addThumbnails, buildShareItems } from "./sharePages.ts";

const source = (id: string, name = "", thumbnailUrl = "") => ({ id, name, thumbnailUrl });
/**
 * The window stands first on purpose, so that a missing sort would show, and the screens have no
 * names.
 */
const SOURCES = [source("window:1", "План — Таблицы"), source("screen:2"), source("screen:3")];

/** A room's window that wants to share, and the newest window that opened for it. */
function setUp(captureSources: FakeShell["captureSources"]) {
  const shell = new FakeShell({ folder: "/tmp" });
  shell.captureSources = captureSources;
  const room = shell.createWindow({ width: 800, height: 600, title: "" });
  const runShare = createScreenShare(shell);
  // The spy stands for the reply to the page that wants to share: a source, or null for a refusal.
  const ask = () => {
    const answer = vi.fn();
    runShare(room, answer);
    return answer;
  };
  const shown = () => {
    // Looked up anew on each call, because one choice can open several windows in turn.
    const window = shell.siteWindows.at(-1);
    if (!window) throw new Error("No window has opened");
    return { window, page: window.page, text: decodeURIComponent(window.page.loads.at(-1) ?? "") };
  };
  return { shell, room, ask, shown };
}

test("screens come first, and every card has a name of its own", () => {
  // One character over the limit of 60, so 59 are kept and the ellipsis makes the sixtieth.
  const long = "а".repeat(61);
  const items = buildShareItems([...SOURCES, source("window:4", long), source("window:5", "2024-2025")]);
  expect(items.map(({ kind, label }) => [kind, label])).toEqual([
    ["screen", "Экран"],
    ["screen", "Экран (2)"],
    ["window", "Таблицы"],
    ["window", `${"а".repeat(59)}…`],
    ["window", "2024-2025"],
  ]);
  expect(items[2]?.full).toBe("План — Таблицы");
  expect(items[3]?.full).toBe(long);
});

test("pictures that the address cannot hold are left out", () => {
  // Two such pictures fit into 2,097,152 characters together with the page, but three would need
  // 2,700,000.
  const big = `data:image/png;base64,${"A".repeat(900_000)}`;
  const sources = [1, 2, 3].map((number) => source(`screen:${number}`, "", big));
  const items = addThumbnails(buildShareItems(sources), sources);
  expect(items.map(({ thumb }) => Boolean(thumb))).toEqual([true, true, false]);
});

test("a page sees what the user has picked, and one choice is made at a time", async () => {
  const { ask, shown } = setUp(async () => SOURCES);
  const answer = ask();
  await vi.waitFor(() => expect(shown().text).toContain("Таблицы"));
  // The first choice is still open, so a second request is refused at once.
  expect(ask()).toHaveBeenCalledWith(null);
  shown().page.navigate("https://elsewhere.example/");
  shown().page.navigate("share-pick:window%3A1");
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith({ video: SOURCES[0] }));
  expect(shown().window.isDestroyed()).toBe(true);

  const next = ask();
  shown().window.close();
  // The whole list of calls is compared, so a second reply would fail the test too.
  await vi.waitFor(() => expect(next.mock.calls).toEqual([[null]]));
});

test("who cannot share reads why before the page is refused", async () => {
  const { room, ask, shown } = setUp(() => Promise.reject(new Error("нет <прав>")));
  const answer = ask();
  await vi.waitFor(() => expect(shown().text).toContain("нет &lt;прав&gt;"));
  // The reply waits while the user reads; it comes when the room itself goes.
  expect(answer).not.toHaveBeenCalled();
  room.destroy();
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith(null));
});

test("what the system's own chooser gave is shown once more, and can be chosen anew", async () => {
  vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
  const list = vi.fn(async () => SOURCES.slice(0, 1));
  const { ask, shown } = setUp(list);
  const answer = ask();
  await vi.waitFor(() => expect(shown().text).toContain("План — Таблицы"));
  shown().page.navigate("share-retry:1");
  // Choosing anew asks the system for its list a second time.
  await vi.waitFor(() => expect(list).toHaveBeenCalledTimes(2));
  await vi.waitFor(() => expect(shown().window.isDestroyed()).toBe(false));
  shown().page.navigate("share-ok:1");
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith({ video: SOURCES[0] }));
  // The switch for x11 outweighs WAYLAND_DISPLAY, which is still set at this point.
  expect(isWaylandCapture(process.env, ["--ozone-platform=x11"])).toBe(false);
  vi.unstubAllEnvs();
});
