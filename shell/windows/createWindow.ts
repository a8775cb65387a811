import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import type { TabView } from "../../src/domain/utils/tabView.ts";
import { withoutMarksAndGaps } from "../../src/domain/utils/withoutMarksAndGaps.ts";
import { CHANNELS } from "../bridge/channels.ts";
import type { AppWindow, DesktopShell, Point, WindowOptions } from "../desktop/DesktopShell.ts";
import { buildContextMenuItems } from "./contextMenu.ts";
import { developmentAddress, isOwnPage } from "./pageAddress.ts";
import { guardPage } from "./pageGuard.ts";
import { reloadAfterCrash } from "./reloadAfterCrash.ts";
import type { WindowRegistry } from "./WindowRegistry.ts";
import { persistWindowBounds, readWindowBounds, type SavedBounds } from "./windowBounds.ts";

/** A tab that gets a window of its own. */
export type Popout = {
  view: TabView;
  title: string;
  /** The window's calls belong to this group, whichever one is active elsewhere. */
  group: string | null;
  /** Where the user dropped the tab. */
  at?: Point | null;
};

type PopoutBounds = Pick<WindowOptions, "x" | "y" | "width" | "height">;

const MAIN_SIZE = { width: 1280, height: 800 };
const POPOUT_SIZE = { width: 1024, height: 720 };
/** Every screen still has room in it. */
const MIN_SIZE = { width: 680, height: 500 };
/** The drop point lies in the middle of the new window's top strip. */
const GRIP = { x: POPOUT_SIZE.width / 2, y: 16 };
const BESIDE_MAIN_PX = 40;
const BESIDE_POPOUT_PX = 30;

/** Opens the main window, or a window for one tab. */
export function createWindow(shell: DesktopShell, windows: WindowRegistry, popout?: Popout) {
  return popout ? createPopoutWindow(shell, windows, popout) : createMainWindow(shell, windows);
}

function createMainWindow(shell: DesktopShell, windows: WindowRegistry) {
  const saved = readWindowBounds(shell);
  const window = shell.createWindow({ ...placeAndSize(saved), minSize: MIN_SIZE, title: "Korvan" });
  windows.setMainWindow(window);
  if (saved?.maximized) window.maximize();
  persistWindowBounds(shell, window);

  window.on("closed", () => {
    windows.forget(window.page.id);
    const others = shell.windows().length;
    if (others > 0) diagFileLog("lifecycle", `main window closed, other windows open: ${others}`);
  });
  equip(shell, windows, window, "");
  return window;
}

function placeAndSize(saved: SavedBounds | null) {
  const place = saved?.x === undefined || saved.y === undefined ? {} : { x: saved.x, y: saved.y };
  return {
    ...place,
    width: saved?.width || MAIN_SIZE.width,
    height: saved?.height || MAIN_SIZE.height,
  };
}

function createPopoutWindow(shell: DesktopShell, windows: WindowRegistry, popout: Popout) {
  const { view, group } = popout;
  const title = withoutMarksAndGaps(popout.title) || (group ? `Korvan — ${group}` : "Korvan");
  const bounds = stepAside(shell, popoutPlace(windows, popout.at));
  const window = shell.createWindow({ ...bounds, minSize: MIN_SIZE, title });
  const pageId = window.page.id;
  // Before the page loads, so that already its first calls belong to the group.
  if (group) windows.windowGroups.set(pageId, group);

  window.on("closed", () => {
    const liveTabs = windows.popoutLiveTabs.get(pageId);
    windows.forget(pageId);
    const items = liveTabs?.length ? liveTabs : [{ view, title: popout.title }];
    windows.mainWindow?.page.send(CHANNELS.tabsReturn, { items, group });
  });
  equip(shell, windows, window, pageFragment(view, group));
  return window;
}

function popoutPlace(windows: WindowRegistry, at?: Point | null): Pick<WindowOptions, "x" | "y"> {
  if (at) return { x: Math.round(at.x - GRIP.x), y: Math.round(at.y - GRIP.y) };
  const main = windows.mainWindow?.bounds();
  return main ? { x: main.x + BESIDE_MAIN_PX, y: main.y + BESIDE_MAIN_PX } : {};
}

/** Moves a window until it no longer hides the upper left corner of another one. */
function stepAside(shell: DesktopShell, place: Pick<WindowOptions, "x" | "y">): PopoutBounds {
  const bounds = keepEndInSight(shell, place);
  const { x, y } = bounds;
  if (x === undefined || y === undefined) return bounds;
  const hidesCorner = shell.windows().some((window) => {
    const corner = window.bounds();
    return Math.abs(corner.x - x) < BESIDE_POPOUT_PX && Math.abs(corner.y - y) < BESIDE_POPOUT_PX;
  });
  return hidesCorner ? stepAside(shell, { x: x + BESIDE_POPOUT_PX, y: y + BESIDE_POPOUT_PX }) : bounds;
}

/** At its lower end people write their questions: it must not lie under the desktop's panel. */
function keepEndInSight(shell: DesktopShell, { x, y }: Pick<WindowOptions, "x" | "y">): PopoutBounds {
  if (x === undefined || y === undefined) return POPOUT_SIZE;
  const { workArea } = shell.primaryDisplay();
  const end = workArea.y + workArea.height;
  const grip = { x: x + GRIP.x, y: y + GRIP.y };
  const isOnPrimary =
    grip.x >= workArea.x && grip.x < workArea.x + workArea.width && grip.y >= workArea.y && grip.y < end;
  // How much room others have is not known.
  if (!isOnPrimary) return { x, y, ...POPOUT_SIZE };
  const top = Math.min(y, end - MIN_SIZE.height);
  return { x, y: top, width: POPOUT_SIZE.width, height: Math.min(POPOUT_SIZE.height, end - top) };
}

function pageFragment(view: TabView, group: string | null) {
  const tab = `korvan-tab=${encodeURIComponent(JSON.stringify(view))}`;
  return group ? `${tab}&korvan-group=${encodeURIComponent(group)}` : tab;
}

/** What every application window carries for its life. */
function equip(shell: DesktopShell, windows: WindowRegistry, window: AppWindow, fragment: string) {
  const { page } = window;
  const development = developmentAddress(shell.process);
  guardPage(shell, window, (url) => isOwnPage(url, development));
  reloadAfterCrash(window);

  window.on("full-screen-changed", ({ on }) => {
    page.send(CHANNELS.chatEvent, { kind: "fullscreen", payload: { on } });
  });
  page.on("loaded", () => {
    windows.pageLoads.set(page.id, (windows.pageLoads.get(page.id) ?? 0) + 1);
  });
  page.on("context-menu", (target) => {
    const items = buildContextMenuItems(target);
    if (items.length > 0) page.popUpMenu(items);
  });

  // A zoom remembered from an earlier run would multiply the chosen text size.
  const stopWaiting = page.on("loaded", () => {
    stopWaiting();
    page.setZoom(1);
  });
  page.load({ fragment, developmentAddress: development }).catch((error: Error) => {
    diagFileLog("lifecycle", `window ${window.id}: page not loaded: ${error.message}`);
  });
}
