import { appendFileSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { applyUpdate, type PatchApplyResult } from "./applyUpdate.ts";
import { sleepSync } from "./changeFiles.ts";
import { startDetached } from "./startDetached.ts";
import { failedPatchFile, findInstallation, installingFile } from "./updateMarks.ts";

type Options = {
  /** What follows `--apply-update` on the command line. */
  patchPath: string | undefined;
  resourcesPath: string;
  userDataFolder: string;
  /** The application's own program, to start it again. */
  executable: string;
  lock: { request(): boolean; release(): void };
  lockLimitMs?: number;
};

const LOCK_PAUSE_MS = 500;

/**
 * The whole run of a process that applies a patch while the application is closed; answers its exit code. It leaves
 * `delta-failed` behind for a patch that is not to be offered again.
 */
export function runApplyMode(options: Options) {
  const { patchPath, resourcesPath, userDataFolder, executable, lock, lockLimitMs = 15_000 } = options;
  const installing = installingFile(userDataFolder);
  const failed = failedPatchFile(userDataFolder);
  const log = (text: string) => logUpdate(userDataFolder, text);

  const forceRun = findInstallation(userDataFolder)?.forceRun ?? false;
  quietly(() => writeFileSync(installing, JSON.stringify({ at: Date.now(), forceRun })));

  let result: PatchApplyResult | { ok: false; error: string };
  if (!patchPath) {
    result = { ok: false, error: "нет пути патча" };
  } else if (waitForLock(lock, lockLimitMs)) {
    result = applySafely({ patchPath, resourcesPath, backupRoot: join(userDataFolder, "update-backup") });
  } else {
    // The patch is not to blame, so it stays on offer.
    log(JSON.stringify({ ok: false, error: "single-instance lock занят — пропуск применения" }));
    quietly(() => rmSync(installing, { force: true }));
    return 1;
  }

  log(JSON.stringify(result));
  quietly(() => rmSync(installing, { force: true }));
  if (!result.ok) {
    quietly(() => writeFileSync(failed, JSON.stringify(result)));
    return 1;
  }
  quietly(() => rmSync(failed, { force: true }));
  lock.release();
  // Without the restart the user starts the application himself.
  if (forceRun) startDetached("restart", [executable], log);
  return 0;
}

/** The application that has started this process may still be ending. */
function waitForLock(lock: Options["lock"], limitMs: number) {
  const startedAt = Date.now();
  while (!lock.request()) {
    if (Date.now() - startedAt >= limitMs) return false;
    sleepSync(LOCK_PAUSE_MS);
  }
  return true;
}

function applySafely(options: Parameters<typeof applyUpdate>[0]) {
  try {
    return applyUpdate(options);
  } catch (error) {
    return { ok: false as const, error: (error as Error).message };
  }
}

export function logUpdate(userDataFolder: string, text: string) {
  quietly(() => {
    const folder = join(userDataFolder, "logs");
    mkdirSync(folder, { recursive: true });
    appendFileSync(join(folder, "apply-update.log"), `${new Date().toISOString()} ${text}\n`);
  });
}

/** For marks and lines without which the update goes on all the same. */
function quietly(action: () => void) {
  try {
    action();
  } catch {}
}
