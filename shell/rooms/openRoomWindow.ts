import type { DesktopShell, WindowOptions } from "../desktop/DesktopShell.ts";
import { isRoomPermissionAllowed } from "./roomRules.ts";

type Options = WindowOptions & {
  url: string;
  keepsTitle: boolean;
  /** The page could not be reached. */
  onFailure: () => void;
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
    onFailure();
  });
  return window;
}
