import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import { errorMessage } from "../../src/domain/utils/errorMessage.ts";
import { CHANNELS } from "../bridge/channels.ts";
import type { AppWindow, DesktopShell } from "../desktop/DesktopShell.ts";

const isDeepLink = (argument: string) => /^korvan:\/\//i.test(argument);

/** The first link of the application's scheme on a command line. */
export const extractDeeplink = (commandLine: readonly string[]) => commandLine.find(isDeepLink) ?? null;

/** Whoever made a link may have put words behind it, so a switch counts only before the first link. */
export function hasSwitch(commandLine: readonly string[], name: string) {
  const linkAt = commandLine.findIndex(isDeepLink);
  return commandLine.slice(0, linkAt < 0 ? undefined : linkAt).includes(name);
}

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

/** Gives a new window the link that it was opened for; a reloaded page has forgotten it and gets it again. */
export function openLinkWhenLoaded(window: AppWindow, link: string) {
  window.page.on("loaded", () => window.page.send(CHANNELS.deepLink, link));
}
