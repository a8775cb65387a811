import { chmodSync, mkdirSync, readFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import type { FolderName } from "./DesktopShell.ts";
import { findWindowsFolder, type UserFolder } from "./windowsSystem.ts";

/** The user's folders as the system names them. */
export function findFolder(name: FolderName, appName: string, env = process.env): string {
  const home = homedir();
  const isWindows = process.platform === "win32";
  switch (name) {
    case "home":
      return home;
    case "temp":
      return tmpdir();
    case "appData":
      return isWindows
        ? (env.APPDATA ?? join(home, "AppData", "Roaming"))
        : env.XDG_CONFIG_HOME || join(home, ".config");
    case "userData":
      return join(findFolder("appData", appName, env), isWindows ? appName : appName.toLowerCase());
    case "documents":
      return userFolder(name, "DOCUMENTS", "Documents");
    case "downloads":
      return userFolder(name, "DOWNLOAD", "Downloads");
    case "desktop":
      return userFolder(name, "DESKTOP", "Desktop");
  }

  /** Linux desktops name these folders in the user's language and list them in one file. */
  function userFolder(folder: UserFolder, key: string, usualName: string) {
    const usual = join(home, usualName);
    if (isWindows) return findWindowsFolder(folder) ?? usual;
    try {
      const list = readFileSync(join(findFolder("appData", appName, env), "user-dirs.dirs"), "utf8");
      const entry = new RegExp(`^XDG_${key}_DIR="(.+)"`, "m").exec(list)?.[1];
      return entry?.replace(/^\$HOME(?=\/|$)/, home) ?? usual;
    } catch {
      return usual;
    }
  }
}

/** Makes a folder that no other account of the computer can open, also when it was there before. */
export function makePrivateFolder(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  chmodSync(folder, 0o700);
}
