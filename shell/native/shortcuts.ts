/*
 * Makes, removes and reports the application's shortcuts on the desktop and in the menu, its pin
 * in GNOME's dash and its start at login, on Windows and Linux. The paths are worked out once,
 * when the bridge is made; `status` then reads files, login item and dash anew. `set` sends the
 * dash to `gsettings` and the other places to a shortcut file, and `autostartSet` goes through the
 * login item on Windows or an autostart file. Errors from writing or removing files come back as a
 * refusal with a text for the user.
 */
import { existsSync } from "node:fs";
import { chmod, mkdir, rm, unlink, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { failureText } from "../../src/domain/utils/humanizeError.ts";
import type { ShortcutPlace, ShortcutsTransport } from "../../src/main-domain/sinks.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import { askTool } from "./askTool.ts";
import { linuxAutostartEntry, linuxDesktopEntry } from "./desktopEntry.ts";

const WIN_TASKBAR_HINT =
  "Windows не разрешает приложению закрепиться на панели задач самому: откройте Korvan, правой кнопкой по его значку на панели → «Закрепить на панели задач»";
const LINUX_TASKBAR_HINT =
  "Это окружение не позволяет закрепить из приложения — перетащите значок Korvan на панель задач";

/** The entry that the package installs for all users; the dash takes icon and window from it. */
const DASH_ID = "korvan.desktop";
/**
 * Schema and key for `gsettings`, shared by reading and writing so that both speak of the same
 * list.
 */
const GNOME_FAVORITES = ["org.gnome.shell", "favorite-apps"];
/** A desktop session that does not answer its own settings tool must not hold up the settings screen. */
const TOOL_MS = 5000;

type Place = "desktop" | "menu" | "taskbar";

const refusal = (error: string) => ({ ok: false, error });

/** Shortcuts, the pin in the dash and the start at login. Each call looks at the system afresh. */
export function createShortcutsBridge(shell: DesktopShell): ShortcutsTransport {
  const { platform, executable, isInstalled, applicationFolder } = shell.process;
  const isWindows = platform === "win32";
  // Run without being installed, the executable has to be told the application's folder. Both
  // Linux entries are built from this command.
  const command = isInstalled ? [executable] : [executable, applicationFolder];
  const home = shell.folder("home");
  // With `||` an empty variable falls back to the shell's folder just as an unset one does.
  const startMenu = join(
    process.env.APPDATA || shell.folder("appData"),
    "Microsoft/Windows/Start Menu/Programs",
  );
  // The Linux name differs from `DASH_ID` on purpose of the id: an entry of the same name in the
  // user's folder would take the place of the packaged one.
  const fileName = isWindows ? "Korvan.lnk" : "korvan-user.desktop";
  const files = {
    desktop: join(shell.folder("desktop"), fileName),
    menu: join(isWindows ? startMenu : join(home, ".local/share/applications"), fileName),
  };
  const autostartFile = join(home, ".config/autostart/korvan-autostart.desktop");

  async function status() {
    // `menu.exists` speaks only of the user's own file, `menu.isInstalled` only of the entry from
    // the package, so both can be true at once.
    return {
      platform,
      desktop: { exists: existsSync(files.desktop) },
      menu: { exists: existsSync(files.menu), isInstalled: platform === "linux" && hasInstalledEntry() },
      labels: { desktop: "На рабочем столе", menu: isWindows ? "В меню «Пуск»" : "В меню приложений" },
      taskbar: await taskbarStatus(),
      autostart: autostartStatus(),
    };
  }

  async function taskbarStatus() {
    const favorites = platform === "linux" ? await readFavorites() : null;
    // An empty dash is an empty array, which is still truthy: pinning is supported there and
    // `pinned` is false. Only null leads on to the hint.
    if (favorites) return { supported: true, pinned: favorites.includes(DASH_ID) };
    return { supported: false, pinned: null, hint: isWindows ? WIN_TASKBAR_HINT : LINUX_TASKBAR_HINT };
  }

  function autostartStatus() {
    if (platform === "linux") return { supported: true, enabled: existsSync(autostartFile) };
    try {
      // Without a login item the comparison gives false, not undefined.
      return { supported: isWindows, enabled: shell.loginItem?.get().openAtLogin === true };
    } catch {
      return { supported: isWindows, enabled: false };
    }
  }

  async function set({ place, action }: ShortcutPlace) {
    if (!isPlace(place)) return refusal("Неизвестное место ярлыка");
    if (action !== "create" && action !== "remove") return refusal("Неизвестное действие");
    const done = { ok: true, place, action };
    // The taskbar has no file, so it must leave before `files[place]` is used below. Null from
    // `pinToDash` means success and becomes `done`.
    if (place === "taskbar") return (await pinToDash(action === "create")) ?? done;
    try {
      // `unlink` fails when the file is not there, so removing a missing shortcut answers with a
      // refusal.
      if (action === "remove") await unlink(files[place]);
      else await createShortcut(place);
      return done;
    } catch (error) {
      return refusal(failureText(error));
    }
  }

  async function createShortcut(place: "desktop" | "menu") {
    const file = files[place];
    await mkdir(dirname(file), { recursive: true });
    if (isWindows) {
      shell.writeShortcutFile(file, { target: executable, description: "Настольное приложение Korvan" });
      return;
    }
    await writeExecutable(file, linuxDesktopEntry(command));
    // Without the mark the desktop does not start the file; other desktops than GNOME lack the tool and the need.
    if (place === "desktop") {
      // The answer is not looked at: the file is already written, and a missing tool does not undo
      // that.
      await askTool("gio", ["set", file, "metadata::trusted", "true"], { timeoutMs: TOOL_MS });
    }
  }

  /** Answers null when the dash is as wanted. */
  async function pinToDash(isWanted: boolean) {
    if (isWindows) return refusal(WIN_TASKBAR_HINT);
    const favorites = platform === "linux" ? await readFavorites() : null;
    if (!favorites) return refusal(LINUX_TASKBAR_HINT);
    // Nothing is written when the wish is already met: pinned and wanted, or absent and unwanted.
    if (favorites.includes(DASH_ID) === isWanted) return null;
    // The others keep their order, and a new pin goes to the end.
    const changed = isWanted ? [...favorites, DASH_ID] : favorites.filter((id) => id !== DASH_ID);
    // From `a.desktop` and the new pin comes `['a.desktop', 'korvan.desktop']`. The ids need no
    // escaping, since `readFavorites` takes only what stands between two quotes.
    const list = `[${changed.map((id) => `'${id}'`).join(", ")}]`;
    const { ok } = await askTool("gsettings", ["set", ...GNOME_FAVORITES, list], { timeoutMs: TOOL_MS });
    return ok ? null : refusal("Не получилось изменить панель задач");
  }

  async function autostartSet({ enabled }: { enabled: boolean }) {
    if (typeof enabled !== "boolean") return refusal("Неизвестное состояние автозапуска");
    try {
      if (isWindows) {
        if (!shell.loginItem) return refusal("Автозапуск недоступен в этой среде");
        shell.loginItem.set({ openAtLogin: enabled });
      } else if (enabled) {
        await mkdir(dirname(autostartFile), { recursive: true });
        await writeExecutable(autostartFile, linuxAutostartEntry(command));
      } else {
        // With `force` a missing file is no error, so switching off twice succeeds both times.
        await rm(autostartFile, { force: true });
      }
      return { ok: true, enabled };
    } catch (error) {
      return refusal(failureText(error));
    }
  }

  return { status, set, autostartSet };
}

const isPlace = (place: string): place is Place => ["desktop", "menu", "taskbar"].includes(place);

async function writeExecutable(file: string, text: string) {
  await writeFile(file, text);
  // Also for a file that was there before, which keeps its permissions.
  await chmod(file, 0o755);
}

/**
 * Looks in each system data folder, such as `/usr/share/applications/korvan.desktop`. An unset or
 * empty variable gives the two usual folders.
 */
function hasInstalledEntry() {
  const folders = process.env.XDG_DATA_DIRS || "/usr/local/share:/usr/share";
  return folders.split(":").some((folder) => existsSync(join(folder, "applications", DASH_ID)));
}

/** The ids in GNOME's dash, in their order; null where there is no such dash. */
async function readFavorites() {
  // Null keeps "no such dash" apart from an empty one; `pinToDash` must not write a list it could
  // not read.
  const { ok, out } = await askTool("gsettings", ["get", ...GNOME_FAVORITES], { timeoutMs: TOOL_MS });
  if (!ok) return null;
  // An empty list prints as "@as []".
  return [...out.matchAll(/'([^']*)'/g)].flatMap(([, id]) => id || []);
}
