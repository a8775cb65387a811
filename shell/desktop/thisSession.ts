import { hostname } from "node:os";
import { callWindows } from "./callWindows.ts";

/** Where an application runs. Somebody can be signed in several times, also on several computers with one home folder. */
export type Session = {
  computer: string;
  /** What its windows are shown on. One desktop has two names where programs reach it in two ways. */
  displays: string[];
};

export function thisSession(): Session {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  // The number behind the dot is that of a screen.
  const names =
    process.platform === "win32" ? [windowsSession()] : [DISPLAY?.replace(/\.\d+$/, ""), WAYLAND_DISPLAY];
  return { computer: hostname(), displays: names.filter((name) => !!name).map(String) };
}

/** A session whose displays are not known counts as this one, if it is on this computer. */
export function isThisSession({ computer, displays }: Session) {
  const here = thisSession();
  const isKnown = displays.length > 0 && here.displays.length > 0;
  return computer === here.computer && (!isKnown || displays.some((name) => here.displays.includes(name)));
}

/** By remote desktop one can come back to the same session, which then has another name but the same number. */
function windowsSession() {
  const number = Buffer.alloc(4);
  try {
    callWindows("kernel32.dll", "ProcessIdToSessionId", process.pid, number);
    return `session ${number.readUInt32LE()}`;
  } catch {
    return undefined;
  }
}
