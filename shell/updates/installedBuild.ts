import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import { toBuildNumber } from "../../src/domain/utils/appVersions.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import { startDetached } from "./startDetached.ts";

/** By then the system's installer has replaced the other files as well. */
const LOOK_EVERY_MS = 5000;

/** What to tell the user when a higher build runs than at the start before; else null. */
export function detectInstalledUpdate(
  userDataFolder: string,
  { version, build }: { version: string; build: number | null },
) {
  if (build === null) return null;
  const file = join(userDataFolder, "last-run-build");
  const before = readBuild(file);
  try {
    writeFileSync(file, String(build));
  } catch {
    // Only the notice depends on it.
  }
  if (before === null || before >= build) return null;
  console.log(`[updater] update installed notice: build ${before} -> ${build}`);
  return { build, version };
}

function readBuild(file: string) {
  try {
    return toBuildNumber(readFileSync(file, "utf8"));
  } catch {
    return null;
  }
}

type Options = {
  shell: DesktopShell;
  isInConference: () => boolean;
  onReplaced: () => void;
};

/**
 * The system's installer replaces the files under a running application. It goes on with what it has loaded, and asks
 * for a restart, but not during a meeting. Whoever puts it off finds it in the hub.
 */
export function watchForReplacement({ shell, isInConference, onReplaced }: Options) {
  const { isInstalled, resourcesFolder, executable } = shell.process;
  let isReplaced = false;
  let isAsking = false;
  const startAgain = () => startDetached("restart", [executable], (text) => diagFileLog("updater", text));

  function restart() {
    if (isInConference()) {
      const error = "Идёт видеоконференция — выйдите из неё, и приложение можно будет перезапустить";
      return { ok: false as const, error };
    }
    // Not before: until then the browser holds the profile that the next start needs.
    process.off("exit", startAgain).once("exit", startAgain);
    shell.quit();
    return { ok: true as const };
  }

  async function askForRestart() {
    // A meeting may begin while the question stands there.
    do {
      while (isInConference()) await sleep(LOOK_EVERY_MS, undefined, { ref: false });
      const isWanted = await shell.showMessageBox({
        title: "Korvan",
        message: "Обновление установлено",
        detail: "Пока работает прежняя сборка Korvan. Перезапустите приложение, чтобы перейти на новую.",
        button: "Перезапустить",
        isUnasked: true,
      });
      if (!isWanted) return;
    } while (!restart().ok);
  }

  if (isInstalled) {
    const file = join(resourcesFolder, "build-info.json");
    let known = inodeOf(file);
    setInterval(() => {
      const inode = inodeOf(file);
      // It is missing for a moment while it is being replaced.
      if (inode === known || inode === undefined) return;
      known = inode;
      diagFileLog("updater", "another build was installed while this one runs");
      isReplaced = true;
      onReplaced();
      // However many builds are installed while it stands there, or waits for a meeting to end, one question is enough.
      if (isAsking) return;
      isAsking = true;
      void askForRestart().finally(() => {
        isAsking = false;
      });
    }, LOOK_EVERY_MS).unref();
  }
  shell.on("quit-called-off", () => process.off("exit", startAgain));

  return { isReplaced: () => isReplaced, restart };
}

const inodeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.ino;
