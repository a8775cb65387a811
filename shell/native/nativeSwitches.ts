import { fork } from "node:child_process";
import { isAscii } from "./asciiShadow.ts";

/** Copying a hundred megabytes takes its time on an old disk. */
const LIMIT_MS = 60_000;

/**
 * Finds the switches with which processes that may write nothing load native modules. Under a path with letters outside
 * ASCII Windows needs copies of these, which are made with the first call.
 */
export function createNativeSwitches() {
  let switches: Promise<string[]> | null = null;
  return async () => {
    if (process.platform !== "win32" || isAscii(import.meta.dirname)) return [];
    switches ??= findCopies().then(switchesFor);
    return switches;
  };
}

export function switchesFor(copies: Record<string, string>) {
  const address = new URL("loadNativeCopies.ts", import.meta.url);
  address.search = String(new URLSearchParams(copies));
  return [`--import=${address}`];
}

/** Answers none when that fails: the modules are then tried where they are. */
function findCopies() {
  return new Promise<Record<string, string>>((resolve) => {
    const program = fork(new URL("findNativeCopies.ts", import.meta.url), {
      timeout: LIMIT_MS,
      windowsHide: true,
    });
    program.once("message", (copies) => resolve(copies as Record<string, string>));
    program.once("error", () => resolve({}));
    program.once("exit", () => resolve({}));
  });
}
