import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import { errorMessage } from "../../src/domain/utils/errorMessage.ts";
import { CHANNELS } from "../bridge/channels.ts";
import type { AppWindow, DesktopShell } from "../desktop/DesktopShell.ts";

/** Makes the system start the application for a click on one of its links. */
export function registerDeepLinks(shell: DesktopShell) {
  const { isInstalled, executable, applicationFolder } = shell.process;
  try {
    // From the source tree the executable is the bare runtime, which must be told what to run.
    shell.registerUrlScheme("korvan", { executable, args: isInstalled ? [] : [applicationFolder] });
  } catch (error) {
    // A full disk or a locked folder must not keep the application from opening.
    diagFileLog("lifecycle", `links are not registered: ${errorMessage(error)}`);
  }
}

/**
 * Gives a new window the link that it was opened for; a reloaded page has forgotten it and gets it again, until the
 * function is called that this answers.
 */
export function openLinkWhenLoaded(window: AppWindow, link: string) {
  return window.page.on("loaded", () => window.page.send(CHANNELS.deepLink, link));
}
