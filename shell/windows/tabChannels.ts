/*
 * Stores what pages report about their group, tabs and open dialog, and uses it to find windows,
 * bring them to the front and move tabs between them. The registry is keyed by page id, while
 * answers carry window ids, so lookups walk the shell's windows and fetch the entry of each one's
 * page. A dropped tab ends in the window that findAdoptTarget picks, or else in a new one. Links
 * instead reuse one window per group, remembered in a map that lives as long as the handlers. The
 * small functions at the end turn untyped values from pages into text, groups, ids and points.
 */
import type { TabRef, TabView } from "../../src/domain/utils/tabView.ts";
import { CHANNELS } from "../bridge/channels.ts";
import type { AppWindow, DesktopShell, Point } from "../desktop/DesktopShell.ts";
import { openLinkWhenLoaded } from "../startup/deepLinks.ts";
import { createWindow, type Popout } from "./createWindow.ts";
import { findAdoptTarget } from "./findAdoptTarget.ts";
import { raise, type WindowRegistry } from "./WindowRegistry.ts";

/** Lets windows say what they show, find each other, and hand tabs over. */
export function installTabChannels(shell: DesktopShell, windows: WindowRegistry) {
  /** By group: the window that was opened for a link into it, and the end of the link's repetition. */
  const linkWindows = new Map<string | null, { window: AppWindow; forgetLink: () => void }>();

  // Another group's dialogs and documents can have the same numbers.
  const otherWindowsOfGroup = (pageId: number) =>
    shell
      .windows()
      .filter((window) => window.page.id !== pageId)
      .filter((window) => windows.groupOf(window.page.id) === windows.groupOf(pageId));

  shell.handle(CHANNELS.setWindowGroup, (wanted, pageId) => {
    const group = toGroup(wanted.group);
    // A blank group is null here and deletes the pin, so the map never holds a null.
    setOrDelete(windows.windowGroups, pageId, group);
    return { ok: true, group };
  });

  shell.onReport(CHANNELS.reportActiveGroup, ({ group }, pageId) => {
    setOrDelete(windows.windowActiveGroups, pageId, toGroup(group));
  });

  shell.onReport(CHANNELS.reportTabsState, ({ items }, pageId) => {
    // Each report replaces the whole list. One bad item is dropped without losing the others, and
    // anything but an array empties the list.
    windows.popoutLiveTabs.set(pageId, Array.isArray(items) ? items.filter(isTabRef) : []);
  });

  shell.onReport(CHANNELS.reportOpenEntity, ({ kind, id, title }, pageId) => {
    const entityId = toId(id);
    const isDialog = kind === "dialog" && entityId !== null;
    // A page has at most one entry. Another kind, or a dialog without an id, clears it, so a
    // window that moved on is no longer found.
    setOrDelete(windows.openEntities, pageId, isDialog ? { kind, id: entityId, title: toText(title) } : null);
  });

  shell.handle(CHANNELS.findOpenEntity, ({ kind, id }, pageId) => {
    const items = otherWindowsOfGroup(pageId).flatMap((window) => {
      const entity = windows.openEntities.get(window.page.id);
      // toId makes 12 and "12" equal. A missing id gives null and matches nothing, because entries
      // are stored only with an id.
      const isSame = entity && entity.kind === kind && entity.id === toId(id);
      return isSame ? [{ windowId: window.id, title: entity.title }] : [];
    });
    return { ok: true, items };
  });

  shell.handle(CHANNELS.livePopouts, (_request, pageId) => {
    const items = otherWindowsOfGroup(pageId).flatMap((window) => {
      const tabs = windows.popoutLiveTabs.get(window.page.id) ?? [];
      return tabs.map(({ view, title }) => ({ windowId: window.id, title: toText(title), view }));
    });
    return { ok: true, items };
  });

  shell.handle(CHANNELS.focusWindow, ({ windowId }) => {
    // Nothing is converted: "1" is refused here instead of being looked up.
    if (!Number.isInteger(windowId)) return { ok: false, error: "bad-id" };
    const window = shell.windows().find(({ id }) => id === windowId);
    if (!window) return { ok: false, error: "no-window" };
    raise(window);
    return { ok: true };
  });

  shell.handle(CHANNELS.popOutTab, ({ view, title, group, link }) => {
    if (!isTabView(view)) return { ok: false, error: "bad view" };
    const popout = { view, title: toText(title), group: toGroup(group) };
    if (link) openLink(popout, toText(link));
    else createWindow(shell, windows, popout);
    return { ok: true };
  });

  /** The next links into the group go to the same window, as long as it is open. */
  function openLink(popout: Popout, link: string) {
    const opened = linkWindows.get(popout.group);
    // The old repetition has to end before the new one begins, or a later reload would deliver the
    // older link as well.
    opened?.forgetLink();
    // Without an entry for the group this compares undefined with false, so a first link and a
    // destroyed window both lead to a new window.
    const isOpen = opened?.window.isDestroyed() === false;
    const window = isOpen ? opened.window : createWindow(shell, windows, popout);
    linkWindows.set(popout.group, { window, forgetLink: openLinkWhenLoaded(window, link) });
    // A new window gets the link when its page loads. An open one may not load again soon, so it
    // also gets the link directly.
    if (!isOpen) return;
    window.page.send(CHANNELS.deepLink, link);
    raise(window);
  }

  shell.handle(CHANNELS.popOutTabAt, (dropped, pageId) => {
    const { view } = dropped;
    if (!isTabView(view)) return { ok: false, error: "bad view" };
    const title = toText(dropped.title);
    // The registry's group wins over the one in the request, which counts only when the registry
    // has none for this page.
    const group = windows.groupOf(pageId) ?? toGroup(dropped.group);
    // Under Wayland the desktop's own cursor position is stale, so the point of the drop goes first.
    const cursor = toPoint(dropped.at) ?? shell.cursorPosition();
    const target = findAdoptTarget({
      windows: shell.windows(),
      cursor,
      sender: shell.windows().find((window) => window.page.id === pageId) ?? null,
      groupOf: (window) => windows.groupOf(window.page.id),
    });
    // Logged before anything changes, so the list shows the windows among which the search chose.
    logDrop({ cursor, sourceGroup: group, target: target?.id ?? null });

    if (!target) {
      createWindow(shell, windows, { view, title, group, at: cursor });
      return { ok: true, adopted: false };
    }
    target.page.send(CHANNELS.tabsAdopt, { view, title });
    raise(target);
    return { ok: true, adopted: true };
  });

  function logDrop(drop: { cursor: Point; sourceGroup: string | null; target: number | null }) {
    const places = shell.windows().map((window) => ({
      id: window.id,
      group: windows.groupOf(window.page.id),
      visible: window.isVisible(),
      bounds: window.bounds(),
    }));
    console.log("[tabs] pop-out-at:", JSON.stringify({ ...drop, windows: places }));
  }
}

function setOrDelete<Value>(map: Map<number, Value>, pageId: number, value: Value | null) {
  // Only null deletes; an empty list or empty text would be stored.
  if (value === null) map.delete(pageId);
  else map.set(pageId, value);
}

// What a page says is checked here, before it reaches the registry and other windows.

const toRecord = (value: unknown): Record<string, unknown> =>
  typeof value === "object" && value !== null ? { ...value } : {};

const toText = (value: unknown) => (typeof value === "string" ? value : "");

/**
 * "  " becomes null, " alpha " becomes "alpha", and a value that is no text counts as blank.
 */
const toGroup = (value: unknown) => toText(value).trim() || null;

/** Ids are numbers in one window and text in another. */
const toId = (value: unknown) => String(value ?? "") || null;

function toPoint(value: unknown): Point | null {
  const { x, y } = toRecord(value);
  // Number.isFinite rejects text, NaN and missing coordinates, so { x: 10.6, y: 4 } gives 11, 4,
  // but { x: "10", y: 4 } gives null and the caller falls back on the cursor position.
  return Number.isFinite(x) && Number.isFinite(y)
    ? { x: Math.round(Number(x)), y: Math.round(Number(y)) }
    : null;
}

/**
 * toRecord gives an empty record for null, so reading the name can't throw.
 */
const isTabView = (view: unknown): view is TabView => toText(toRecord(view).name) !== "";

const isTabRef = (item: unknown): item is TabRef => isTabView(toRecord(item).view);
