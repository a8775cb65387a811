/*
 * Hands a downloaded update to whatever installs it. On Windows `installNow` only notes the wish
 * and quits; the work is done in `installOnQuit`, which gives the file and its digest to a
 * detached process. Elsewhere the user opens the package, or takes a command for the terminal. The
 * quit handlers and the methods share `stored.downloadedFile`, the flag `isAskedFor` and the
 * `installing` file, and a refusal comes back as `ok: false` with a text for the user.
 */
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { diagFileLog } from "../../src/domain/services/diagFileLog.ts";
import type { DownloadedUpdate, UpdateTransport } from "../../src/domain/services/updates/UpdateTransport.ts";
import { errorMessage } from "../../src/domain/utils/errorMessage.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import { writeStateFile } from "../startup/stateFile.ts";
import { removeIfPossible } from "./applyUpdate.ts";
import { fileSize, type StoredUpdate } from "./StoredUpdate.ts";
import { startDetached } from "./startDetached.ts";
import type { VerifiedStart } from "./startVerified.ts";
import { installingFile } from "./updateMarks.ts";

type Options = {
  shell: DesktopShell;
  stored: StoredUpdate;
  /** Whether a meeting would end with the application. */
  isInConference: () => boolean;
};

const START_VERIFIED = fileURLToPath(new URL("startVerified.ts", import.meta.url));

const NOT_DOWNLOADED = "Установщик ещё не скачан";
const NOT_FOUND = "Файл обновления не найден в папке загрузок";
const refuse = (error: string) => ({ ok: false as const, error });
const log = (text: string) => diagFileLog("updater", text);

/** On Windows an update is installed when the application quits, elsewhere by the user with what the system has. */
export function createInstaller({ shell, stored, isInConference }: Options) {
  const isWindows = shell.process.platform === "win32";
  const userDataFolder = shell.folder("userData");
  // Tells a start during the installation why nothing opens, and the patch mode to start the application again.
  const installing = installingFile(userDataFolder);
  /** The user waits for the new build. */
  let isAskedFor = false;

  // Clears the mark of an earlier run, so whoever needs that mark has to read it before this
  // function is called.
  removeIfPossible(installing);
  if (isWindows) {
    shell.on("quit-ended", installOnQuit);
    // Without the reset a later ordinary quit would pass --force-run, though nobody is waiting for
    // the new build any more.
    shell.on("quit-called-off", () => {
      isAskedFor = false;
      removeIfPossible(installing);
    });
  }

  function installOnQuit() {
    const update = stored.downloadedFile;
    // What nobody can verify starts only at the user's word.
    if (!update || (update.sha256 === null && !isAskedFor)) return;
    const { path, size, isPatch, sha256 } = update;
    // Only the size is looked at here, and the digest goes along in `start`. Zero stands for a
    // missing or an empty file. A patch merely has to be there, while an installer of another size
    // is forgotten: 4800 bytes found where 5000 were expected are logged as `4800b`.
    const found = fileSize(path);
    if (isPatch && found === 0) {
      log(`patch applier SKIPPED: file missing/empty (${path})`);
      return;
    }
    if (!isPatch && found !== size) {
      const stat = found === 0 ? "missing" : `${found}b`;
      log(`installer SKIPPED: file bad (stat=${stat}, expected=${size}b) — marker cleared: ${path}`);
      stored.forget();
      return;
    }
    stored.noteInstallation();
    const name = isPatch ? "patch applier" : "installer";
    const installerSwitches = isAskedFor ? ["/S", "--force-run"] : ["/S"];
    const start: VerifiedStart = {
      name,
      file: path,
      sha256,
      command: isPatch ? [shell.process.executable, "--apply-update", path] : [path, ...installerSwitches],
      logFolder: join(userDataFolder, "logs"),
    };
    // process.execPath runs the script, while `shell.process.executable` in the command above is
    // the application. The other process shares no memory with this one, so it gets the start as
    // one JSON argument.
    startDetached(name, [process.execPath, START_VERIFIED, JSON.stringify(start)], log, {
      windowsHide: true,
    });
    log(`${name} spawned on quit: ${[path, ...(isPatch ? [] : installerSwitches)].join(" ")}`);
  }

  /** Null for a file that is still what was downloaded; any other is given up, so that it can be fetched again. */
  async function findFault(update: DownloadedUpdate) {
    if (await stored.isIntact(update)) return null;
    const isGone = fileSize(update.path) === 0;
    log(`${update.path}: ${isGone ? "файл исчез" : "файл изменился"} — состояние сброшено, нужен перекач`);
    // The check is awaited, and another download may have taken this one's place meanwhile; that
    // one must not be forgotten.
    if (stored.downloadedFile === update) stored.forget();
    const error = isGone
      ? "Файл обновления удалён из папки загрузок"
      : "Файл обновления изменился после скачивания — скачайте его ещё раз";
    return { ...refuse(error), needRedownload: true as const };
  }

  return {
    async installNow() {
      if (!isWindows) return refuse("Недоступно на этой платформе");
      const update = stored.downloadedFile;
      if (!update) return refuse(NOT_DOWNLOADED);
      const fault = await findFault(update);
      if (fault) return fault;
      // Asked after the file check, so that no waiting lies between the answer and the quit.
      if (isInConference()) {
        return refuse("Идёт видеоконференция — выйдите из неё, и обновление можно будет установить");
      }
      // The flag and the mark must stand before the quit: installOnQuit reads the flag to choose
      // its switches, and a quit that is called off clears both again.
      isAskedFor = true;
      writeStateFile(installing, { at: Date.now(), forceRun: true });
      shell.quit();
      return { ok: true };
    },

    async openInstaller() {
      const update = stored.downloadedFile;
      if (!update) return refuse(NOT_DOWNLOADED);
      const fault = await findFault(update);
      if (fault) return fault;
      const { path } = update;
      try {
        // A false answer means that the opener was silent, not that it failed, so the result is
        // still ok and carries the path along.
        if (await shell.openPath(path)) return { ok: true };
        log(`openInstaller: openPath не ответил за 4с (xdg-open завис?); файл: ${path}`);
        return { ok: true, opened: "timeout", path };
      } catch (error) {
        return refuse(errorMessage(error));
      }
    },

    async showInFolder() {
      const path = stored.downloadedFile?.path;
      // Nothing is run here, so the digest isn't compared; the file only has to exist and have
      // some content.
      if (!path || fileSize(path) === 0) return refuse(NOT_FOUND);
      try {
        await shell.showItemInFolder(path);
        return { ok: true };
      } catch (error) {
        return refuse(errorMessage(error) || "Не удалось открыть папку");
      }
    },

    async installCommand() {
      const update = stored.downloadedFile;
      // A changed file is refused but stays stored, so openInstaller can still find the fault and
      // ask for a new download.
      if (!update || !(await stored.isIntact(update))) return refuse(NOT_FOUND);
      // These four a shell would read even between quotation marks.
      const path = update.path.replace(/["$`\\]/g, "\\$&");
      // A folder named `a "$b` becomes `a \"\$b`; its space needs no backslash between the
      // quotation marks.
      return { ok: true, command: `sudo apt install -y "${path}"` };
    },
  } satisfies Partial<UpdateTransport>;
}
