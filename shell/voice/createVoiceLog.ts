import { appendFileSync, mkdirSync, statSync, truncateSync } from "node:fs";
import { join } from "node:path";

const WORKER_LOG_CAP = 256 * 1024;

/** Adds lines to the log of the voice process and begins anew when it has grown long. Never fails. */
export function createVoiceLog(folder: string) {
  const file = join(folder, "voice-worker.log");
  return (line: string) => {
    try {
      mkdirSync(folder, { recursive: true });
      const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
      if (size > WORKER_LOG_CAP) truncateSync(file);
      appendFileSync(file, `${new Date().toISOString()} ${line}\n`);
    } catch {
      // A full disk must not stop what the line only tells about.
    }
  };
}
