import { CHANNELS } from "../bridge/channels.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";

/** For invitations that somebody wants to follow in his browser: as ordinary links they lead back into the page. */
export function installBrowserChannel(shell: DesktopShell) {
  shell.handle(CHANNELS.openInBrowser, async (url) => {
    await shell.openExternal(String(url));
    return { ok: true };
  });
}
