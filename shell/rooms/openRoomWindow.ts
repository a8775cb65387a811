import type { DesktopShell, WindowOptions } from "../desktop/DesktopShell.ts";
import { isRoomPermissionAllowed } from "./roomRules.ts";

type Options = WindowOptions & { url: string; keepsTitle: boolean };

/** Opens somebody else's page with what a meeting needs: camera and microphone, and a whole screen. */
export function openRoomWindow(shell: DesktopShell, { url, ...options }: Options) {
  const { protocol, origin } = new URL(url);
  const window = shell.createSiteWindow({
    ...options,
    ...(protocol === "https:" && { permissions: { origin, isAllowed: isRoomPermissionAllowed } }),
  });
  window.maximize();
  window.page.load(url).catch((error: Error) => {
    console.error("[conf-room] loadURL:", error.message);
    window.destroy();
  });
  return window;
}
