import { rmSync } from "node:fs";
import { diagFileLog, setDiagLogFolder } from "../../src/domain/services/diagFileLog.ts";
import { sha256File } from "../../src/domain/services/sha256File.ts";
import { startDetached } from "./startDetached.ts";

// A process of its own, because to read a large file takes longer than the end of the application may.

export type VerifiedStart = {
  name: string;
  /** Starts only when this file is still what was downloaded. */
  file: string;
  sha256: string | null;
  command: [program: string, ...args: string[]];
  logFolder: string;
};

const { name, file, sha256, command, logFolder }: VerifiedStart = JSON.parse(process.argv[2] ?? "");
setDiagLogFolder(logFolder);
const log = (text: string) => diagFileLog("updater", text);

if (sha256 === null || (await sha256File(file)) === sha256) {
  startDetached(name, command, log);
} else {
  log(`${name} SKIPPED: file has changed since its download: ${file}`);
  // The next start finds nothing to install, and offers the download again.
  rmSync(file, { force: true });
}
