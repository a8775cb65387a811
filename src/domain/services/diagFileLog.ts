import { appendFileSync, mkdirSync } from "node:fs";
import { join } from "node:path";

let logFolder: string | null = null;

/** The main process names the folder before it does anything else; until then lines are dropped. */
export function setDiagLogFolder(folder: string) {
  logFolder = folder;
}

/**
 * Adds a line to the log that tells afterwards what the application did. The line is in the file when the call
 * returns, so it also survives a crash right behind it. Never fails.
 */
export function diagFileLog(tag: string, text: string) {
  if (!logFolder) return;
  try {
    mkdirSync(logFolder, { recursive: true });
    appendFileSync(join(logFolder, "korvan-main.log"), `${new Date().toISOString()} [${tag}] ${text}\n`);
  } catch {
    // A full disk must not stop what the line only tells about.
  }
}
