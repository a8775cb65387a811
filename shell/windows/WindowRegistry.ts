import type { TabRef } from "../../src/domain/utils/tabView.ts";
import type { AppWindow, DesktopWindow } from "../desktop/DesktopShell.ts";

/** The dialog that a window shows. */
export type WindowOpenEntity = { kind: "dialog"; id: string; title: string };

/** What the main process knows of its windows, by the id of their page. */
export class WindowRegistry {
  /** Groups that pop-out windows are pinned to; their calls belong to these. */
  readonly windowGroups = new Map<number, string>();
  /** Groups that windows report as the ones they show. */
  readonly windowActiveGroups = new Map<number, string>();
  readonly popoutLiveTabs = new Map<number, TabRef[]>();
  readonly openEntities = new Map<number, WindowOpenEntity>();
  /** How often pages were loaded. Nobody waits any more for what was asked before the last time. */
  readonly pageLoads = new Map<number, number>();
  #mainWindow: AppWindow | null = null;

  /** The main window while it is open; pop-out windows can outlive it. */
  get mainWindow() {
    return this.#mainWindow?.isDestroyed() === false ? this.#mainWindow : null;
  }

  setMainWindow(window: AppWindow) {
    this.#mainWindow = window;
  }

  /** The group that a window shows; null as long as it has none or has not said. */
  groupOf(pageId: number) {
    return this.windowGroups.get(pageId) ?? this.windowActiveGroups.get(pageId) ?? null;
  }

  /** Every group that some window works with. */
  liveGroupsNow() {
    return [...new Set([...this.windowGroups.values(), ...this.windowActiveGroups.values()])];
  }

  forget(pageId: number) {
    this.windowGroups.delete(pageId);
    this.windowActiveGroups.delete(pageId);
    this.popoutLiveTabs.delete(pageId);
    this.openEntities.delete(pageId);
    this.pageLoads.delete(pageId);
  }
}

export function raise(window: DesktopWindow) {
  // Some desktops do not bring up a window that is only focused, so it is shown first.
  window.show();
  if (window.isMinimized()) window.restore();
  window.focus();
  window.raise();
}
