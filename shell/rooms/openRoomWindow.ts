import type { DesktopShell, WindowOptions } from "../desktop/DesktopShell.ts";
import { type Notice, unopenedNotice } from "./roomPages.ts";
import { isRoomPermissionAllowed } from "./roomRules.ts";

type Options = WindowOptions & {
  url: string;
  keepsTitle: boolean;
  /** The page could not be reached, which the notice tells the user. */
  onFailure: (notice: Notice) => void;
};

/** Opens somebody else's page with what a meeting needs: camera and microphone, and a whole screen. */
export function openRoomWindow(shell: DesktopShell, { url, onFailure, ...options }: Options) {
  const { protocol, origin } = new URL(url);
  const window = shell.createSiteWindow({
    ...options,
    ...(protocol === "https:" && { permissions: { origin, isAllowed: isRoomPermissionAllowed } }),
  });
  window.maximize();
  window.page.load(url).catch((error: Error) => {
    console.error("[conf-room] loadURL:", error.message);
    onFailure(unopenedNotice(error));
  });
  return window;
}
