/*
 * Turns the loosely typed badge of a page into a count, an overlay and a description for the
 * shell. The page is answered before the badge is set, so a refusal or failure shows up only in
 * the log.
 */
import { errorMessage } from "../../src/domain/utils/errorMessage.ts";
import { CHANNELS } from "../bridge/channels.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";

/** Lets pages show the number of unread notifications on the application's icon, where the desktop can. */
export function installBadgeChannel(shell: DesktopShell) {
  shell.handle(CHANNELS.setAppBadge, (badge) => {
    void applyAppBadge(shell, badge);
    return { ok: true };
  });
}

async function applyAppBadge(shell: DesktopShell, badge: { count?: unknown; overlayDataUrl?: unknown }) {
  // Anything that is no number counts as 0: "7.9" gives 7, while "x" and -3 give 0.
  const count = Math.max(0, Math.trunc(Number(badge.count)) || 0);
  const overlayDataUrl = typeof badge.overlayDataUrl === "string" ? badge.overlayDataUrl : null;
  const description = count > 0 ? `${badgeText(count)} — новых уведомлений` : "";
  try {
    const isShown = await shell.setBadge({ count, overlayDataUrl, description });
    if (!isShown) console.log("[badge] setBadgeCount отклонён (DE без Unity LauncherEntry)");
  } catch (error) {
    console.log("[badge] applyAppBadge failed:", errorMessage(error));
  }
}

const badgeText = (count: number) => (count > 99 ? "99+" : String(count));
