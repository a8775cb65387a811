import { readFileSync } from "node:fs";
import { hostname } from "node:os";
import { callWindows } from "./callWindows.ts";

/** Where an application runs. Somebody can be signed in several times, also on several computers with one home folder. */
export type Session = {
  computer: string;
  /** Tells computers apart: some get another name with each network, and two may have the same. */
  system: string;
  /** What its windows are shown on. One desktop has two names where programs reach it in two ways. */
  displays: string[];
};

export function thisSession(): Session {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  // The number behind the dot is that of a screen.
  const names =
    process.platform === "win32" ? [windowsSession()] : [DISPLAY?.replace(/\.\d+$/, ""), WAYLAND_DISPLAY];
  return {
    computer: hostname(),
    system: runningSystem(),
    displays: names.filter((name) => !!name).map(String),
  };
}

/** A session whose displays are not known counts as this one, if it is on this computer. */
export function isThisSession({ system, displays }: Session) {
  const here = thisSession();
  const isKnown = displays.length > 0 && here.displays.length > 0;
  return system === here.system && (!isKnown || displays.some((name) => here.displays.includes(name)));
}

function runningSystem() {
  try {
    return readFileSync("/proc/sys/kernel/random/boot_id", "utf8");
  } catch {
    return hostname();
  }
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
