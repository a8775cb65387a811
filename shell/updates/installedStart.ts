import { spawn } from "node:child_process";
import { statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { findFolder } from "../desktop/folders.ts";
import { createSingleInstanceLock } from "../desktop/singleInstance.ts";
import { openSystemBox, showSystemBox } from "../desktop/systemBox.ts";
import { hasSwitch } from "../startup/commandLine.ts";
import { installedProgram } from "../startup/installedProgram.ts";
import { logUpdate, runApplyMode } from "./applyMode.ts";
import { isHalfChanged, undoChanges } from "./changeFiles.ts";
import { INSTALLING_BOX } from "./updateMarks.ts";

// What an installed application runs first. The package puts it, with all that it imports, into one file outside
// `resources`: patches change everything in there, and this must work when one of them broke off.

// Every account of the computer can list the processes, and a link may invite whoever knows it.
process.title = "korvan";

const APPLY_SWITCH = "--apply-update";
/** Far longer than an update takes to change the files. */
const UPDATE_LIMIT_MS = 60_000;
const PAUSE_MS = 500;
const BROWSER_START_MS = 3000;

const installationFolder = import.meta.dirname;
const resourcesPath = join(installationFolder, "resources");
const executable = installedProgram(installationFolder);
const userDataFolder = findFolder("userData", "Korvan");
const lock = createSingleInstanceLock(userDataFolder);

if (hasSwitch(process.argv, APPLY_SWITCH)) {
  const patchPath = process.argv[process.argv.indexOf(APPLY_SWITCH) + 1];
  process.exitCode = runApplyMode({ patchPath, resourcesPath, userDataFolder, executable, lock });
} else if (isHalfChanged(resourcesPath) && !(await finishUpdate())) {
  showSystemBox({
    title: "Korvan",
    message: "Обновление Korvan ещё не закончено, поэтому приложение пока не открывается.",
    detail:
      "Подождите минуту и запустите Korvan снова. Если не поможет, освободите место на диске " +
      "или установите Korvan заново: ваши данные сохранятся.",
  });
  process.exitCode = 1;
} else {
  await startApplication();
}

/** Waits for an update that is still running, and undoes one that broke off. */
async function finishUpdate() {
  if (!lock.request()) await waitForUpdate();
  try {
    if (!isHalfChanged(resourcesPath)) return true;
    if (!lock.request()) return false;
    const notRestored = undoChanges(resourcesPath);
    logUpdate(userDataFolder, JSON.stringify({ undone: notRestored.length === 0, notRestored }));
    return notRestored.length === 0;
  } catch (error) {
    logUpdate(userDataFolder, `undo failed: ${(error as Error).message}`);
    return false;
  } finally {
    lock.release();
  }
}

/** Meanwhile the user learns why nothing opens. */
async function waitForUpdate() {
  const ended = new AbortController();
  void openSystemBox(INSTALLING_BOX, ended.signal);
  const deadline = Date.now() + UPDATE_LIMIT_MS;
  // The new build, started by the update, can have the lock before this start gets it.
  while (isHalfChanged(resourcesPath) && !lock.request() && Date.now() < deadline) await sleep(PAUSE_MS);
  ended.abort();
}

async function startApplication() {
  const file = join(resourcesPath, "app/shell/start.mjs");
  // Our updates change the first, the system's installer the second.
  const readState = () => `${statSync(resourcesPath).mtimeMs} ${statSync(file).ino}`;
  const before = readState();
  try {
    await import(pathToFileURL(file).href);
  } catch (error) {
    if (readState() === before) throw error;
    // What was still to be loaded is gone. The next start waits for the end of the browser that is perhaps starting
    // already, but only once that has taken its folder.
    await sleep(BROWSER_START_MS);
    startAgain();
  }
  // The files that were loaded may belong to two builds. No database is open yet.
  if (readState() !== before) startAgain();
}

function startAgain() {
  spawn(executable, process.argv.slice(2), { detached: true, stdio: "inherit" }).unref();
  process.exit(0);
}
