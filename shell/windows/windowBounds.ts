/*
 * Reads and writes the size, place and maximized state of the main window in one file under the
 * user data folder. Reading checks each value, and writing waits until changes pause.
 */
import { join } from "node:path";
import type { Bounds, DesktopShell, DesktopWindow } from "../desktop/DesktopShell.ts";
import { readStateFile, writeStateFile } from "../startup/stateFile.ts";

const SAVE_DELAY_MS = 800;

export type SavedBounds = Partial<Bounds> & { width: number; height: number; maximized: boolean };

const boundsFile = (shell: DesktopShell) => join(shell.folder("userData"), "window-bounds.json");

/** Where the main window was last; null when that is not known. */
export function readWindowBounds(shell: DesktopShell): SavedBounds | null {
  const saved = readStateFile(boundsFile(shell));
  if (!saved) return null;
  const { x, y, width, height, maximized } = saved;
  if (!isNumber(width) || !isNumber(height)) return null;
  // The place counts only as a pair: with x but no y both are left out, and the size is still
  // used.
  const place = isNumber(x) && isNumber(y) ? { x, y } : {};
  return { ...place, width, height, maximized: maximized === true };
}

/** Keeps size and place of the main window for the next start. */
export function persistWindowBounds(shell: DesktopShell, window: DesktopWindow) {
  let timer: NodeJS.Timeout | undefined;

  const save = () => {
    // The window may be destroyed during the delay.
    if (window.isDestroyed()) return;
    const maximized = window.isMaximized();
    // Bounds of a maximized window would overwrite the size to which it returns.
    const { x, y, width, height } = maximized ? window.normalBounds() : window.bounds();
    writeStateFile(boundsFile(shell), { x, y, width, height, maximized });
  };
  const saveSoon = () => {
    clearTimeout(timer);
    // Each change restarts the wait, and unref keeps the timer from holding the process open.
    timer = setTimeout(save, SAVE_DELAY_MS).unref();
  };
  for (const change of ["resized", "moved", "maximized", "unmaximized"] as const) window.on(change, saveSoon);
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);
