import { CHANNELS } from "../bridge/channels.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";

/** Lets pages show the number of unread notifications on the application's icon, where the desktop can. */
export function installBadgeChannel(shell: DesktopShell) {
  shell.handle(CHANNELS.setAppBadge, (badge) => {
    const count = Math.max(0, Math.trunc(Number(badge.count)) || 0);
    const overlayDataUrl = typeof badge.overlayDataUrl === "string" ? badge.overlayDataUrl : null;
    const description = `${count > 99 ? "99+" : count} — новых уведомлений`;
    try {
      const isShown = shell.setBadge({ count, overlayDataUrl, description });
      if (!isShown) console.log("[badge] setBadgeCount отклонён (DE без Unity LauncherEntry)");
    } catch (error) {
      console.log("[badge] applyAppBadge failed:", error instanceof Error ? error.message : error);
    }
    return { ok: true };
  });
}
