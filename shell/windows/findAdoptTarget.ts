import type { AppWindow, Bounds, Point } from "../desktop/DesktopShell.ts";

type Search = {
  windows: AppWindow[];
  cursor: Point | null;
  /** The window that the tab comes from. */
  sender: AppWindow | null;
  groupOf: (window: AppWindow) => string | null;
};

/** The window that takes a dropped tab: the first one of the tab's group under the drop point. */
export function findAdoptTarget({ windows, cursor, sender, groupOf }: Search) {
  if (!cursor || isPlaceless(sender)) return null;
  const group = sender && groupOf(sender);
  const takesTab = (window: AppWindow) =>
    window !== sender &&
    !window.isDestroyed() &&
    window.isVisible() &&
    groupOf(window) === group &&
    contains(window.bounds(), cursor);
  return windows.find(takesTab) ?? null;
}

/** Under Wayland no window knows where it is. Each says 0, 0, and a point beside one would lie in any other. */
function isPlaceless(window: AppWindow | null) {
  const { x, y } = window?.bounds() ?? {};
  return Boolean(process.env.WAYLAND_DISPLAY) && x === 0 && y === 0;
}

const contains = ({ x, y, width, height }: Bounds, point: Point) =>
  point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height;
