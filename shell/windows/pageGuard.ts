import { CHANNELS } from "../bridge/channels.ts";
import type { AppWindow, DesktopShell } from "../desktop/DesktopShell.ts";
import { isConferenceJoinLinkUrl } from "../rooms/isConferenceJoinLinkUrl.ts";

/**
 * Keeps a window on the application's own page. Invitations to conferences go to that page, web addresses to the
 * system's browser, and everything else nowhere.
 */
export function guardPage(shell: DesktopShell, { page }: AppWindow, isOwnPage: (url: string) => boolean) {
  const openElsewhere = async (url: string) => {
    if (isConferenceJoinLinkUrl(url)) page.send(CHANNELS.openConferenceLink, url);
    else if (/^https?:/i.test(url)) await shell.openExternal(url);
  };

  page.on("window-requested", ({ url }) => {
    openElsewhere(url).catch((error: Error) => console.error("[main] openExternal:", error.message));
  });

  page.on("navigation-started", ({ url, prevent }) => {
    if (isOwnPage(url)) return;
    prevent();
    // The user sees that nothing opened, and the page has not moved.
    openElsewhere(url).catch(() => {});
  });
}
