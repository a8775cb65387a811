import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import { CHANNELS } from "../bridge/channels.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import { findInstallation, INSTALLING_BOX } from "../updates/updateMarks.ts";
import { createWindow } from "../windows/createWindow.ts";
import { raise, type WindowRegistry } from "../windows/WindowRegistry.ts";
import { extractDeeplink } from "./commandLine.ts";
import { openLinkWhenLoaded } from "./deepLinks.ts";

/**
 * Whether this process is the running application. When it is not, the user learns why nothing opens: an update is being
 * installed, or the window is in another session, where he doesn't see it.
 */
export function takeSingleInstanceLock(shell: DesktopShell) {
  // The running application may have been ending when it was asked, so the lock can be free a moment later.
  if (shell.requestSingleInstanceLock() || shell.requestSingleInstanceLock()) {
    shell.on("quit-ended", () => shell.releaseSingleInstanceLock());
    return true;
  }
  const computer = shell.openInOtherSession();
  if (findInstallation(shell.folder("userData"))) {
    shell.showBlockingMessageBox(INSTALLING_BOX);
  } else if (computer) {
    shell.showBlockingMessageBox({
      title: "Korvan уже открыт",
      message: `Korvan открыт в другом сеансе этого же пользователя на компьютере «${computer}».`,
      detail: "Закройте его там, а затем запустите здесь.",
    });
  } else {
    console.log("Korvan is running already: its window comes to the front");
  }
  return false;
}

/** Answers a later start of the application with its main window, once this start has opened it. */
export function welcomeSecondStarts(shell: DesktopShell, windows: WindowRegistry, started: Promise<unknown>) {
  shell.on("second-start", async (commandLine) => {
    await started;
    const link = extractDeeplink(commandLine);
    const shown = windows.mainWindow ? "main window shown" : "new main window";
    diagFileLog("lifecycle", `second start: ${shown}`);
    showMainWindow(shell, windows, link);
  });
}

/** Brings the main window to the user, and in it what the link leads to. */
export function showMainWindow(shell: DesktopShell, windows: WindowRegistry, link: string | null) {
  const { mainWindow } = windows;
  if (mainWindow) {
    if (link) mainWindow.page.send(CHANNELS.deepLink, link);
    raise(mainWindow);
  } else {
    const window = createWindow(shell, windows);
    if (link) openLinkWhenLoaded(window, link);
  }
}
