import type { Bounds, Point } from "../desktop/DesktopShell.ts";

export const ROOM_MIN_W = 640;
export const ROOM_MIN_H = 400;
export const ROOM_LINE_COLOR = "#d8dbe2";
export const ROOM_MAT_COLOR = "#0a1122";
export const ROOM_FRAME_LINE = 2;
export const ROOM_FRAME_GAP = 10;

const ROOM_MAX_W = 1500;
const ROOM_MAX_H = 940;
/** Smaller than this, the client of a conference shows next to nothing. */
const ROOM_LAYOUT_MIN_W = 1024;
const ROOM_LAYOUT_MIN_H = 640;
const SHARE_OF_SCREEN = 0.9;
const MARGIN_PX = 16;

/** The size of a new room, which it also returns to when it is no longer maximised. */
export function computeRoomBounds(workArea: Bounds | null | undefined, scaleFactor = 1) {
  const area = normalizeWorkArea(workArea, scaleFactor);
  if (!area) return { width: 1280, height: 800, minWidth: ROOM_MIN_W, minHeight: ROOM_MIN_H };
  const sizeIn = (available: number, min: number, max: number) =>
    Math.min(available, max, Math.max(min, Math.round(available * SHARE_OF_SCREEN)));
  return {
    width: sizeIn(area.width, ROOM_MIN_W, ROOM_MAX_W),
    height: sizeIn(area.height, ROOM_MIN_H, ROOM_MAX_H),
    minWidth: Math.min(ROOM_MIN_W, area.width),
    minHeight: Math.min(ROOM_MIN_H, area.height),
  };
}

/** Where a new room stands. */
export function computeRoomFullBounds(workArea: Bounds | null | undefined, scaleFactor = 1): Point {
  const area = normalizeWorkArea(workArea, scaleFactor);
  if (!area) return { x: 0, y: 0 };
  const { width, height } = computeRoomBounds(workArea, scaleFactor);
  return {
    x: area.x + Math.min(MARGIN_PX, area.width - width),
    y: area.y + Math.min(MARGIN_PX, area.height - height),
  };
}

/** A room within its frame, for a desktop whose windows hold several pages. */
export function computeRoomViewRects(
  width: number,
  height: number,
  line = ROOM_FRAME_LINE,
  gap = ROOM_FRAME_GAP,
) {
  const inset = line + gap;
  const inside = (size: number) => Math.max(0, size - 2 * inset);
  return {
    mat: { x: 0, y: 0, width: Math.max(0, width), height: Math.max(0, height) },
    room: { x: inset, y: inset, width: inside(width), height: inside(height) },
  };
}

/** Some desktops give the size in the pixels of the screen; what would become too small was logical already. */
function normalizeWorkArea(workArea: Bounds | null | undefined, scaleFactor: number): Bounds | null {
  if (!workArea || workArea.width <= 0 || workArea.height <= 0) return null;
  if (scaleFactor <= 1) return workArea;
  const width = Math.floor(workArea.width / scaleFactor);
  const height = Math.floor(workArea.height / scaleFactor);
  const isMeaningful = width >= ROOM_LAYOUT_MIN_W && height >= ROOM_LAYOUT_MIN_H;
  return isMeaningful ? { ...workArea, width, height } : workArea;
}
