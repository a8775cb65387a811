import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import type { AppWindow } from "../desktop/DesktopShell.ts";

const MAX_RELOADS = 3;
const WITHIN_MS = 60_000;

/** Has the menus and keys of every page, with which the user can reload or close the window. */
const STAND_IN = "stopped.html";

/** Brings a page back whose process has ended, unless it keeps ending: then the user decides. */
export function reloadAfterCrash(window: AppWindow) {
  let reloadTimes: number[] = [];
  let hasStandIn = false;
  window.page.on("loaded", () => {
    hasStandIn = false;
  });

  window.page.on("gone", ({ reason, exitCode }) => {
    const now = Date.now();
    reloadTimes = reloadTimes.filter((time) => now - time <= WITHIN_MS);
    const crashes = reloadTimes.length + 1;
    const story = `render-process-gone: reason=${reason} exitCode=${exitCode}; crashes/60s=${crashes}`;
    console.warn(`[main] ${story}`);

    const willReload = reloadTimes.length < MAX_RELOADS && !window.isDestroyed();
    diagFileLog("lifecycle", `window ${window.id}: ${story}${willReload ? " → reload" : ""}`);
    if (willReload) {
      reloadTimes.push(now);
      window.page.reload();
    } else if (!hasStandIn) {
      // Where even that ends, no page can live, and the browser says so itself.
      hasStandIn = true;
      window.page.reload({ standIn: STAND_IN });
    }
  });
}
