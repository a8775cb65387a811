import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

const LOCK_FILES = ["SingletonLock", "SingletonSocket", "SingletonCookie"];
const PREFERENCES_FILE = "Default/Preferences";
const OLD_BROWSER_LIMIT_MS = 3000;

/** What the browser would offer to its own users has no place in the windows of an application. */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  // Pages lead to no other program: the browser's question would take the keyboard from the window that has it, and for
  // mail it asks none. The last entry is a part of its print preview; what else it shows of its own is never refused.
  policy: {
    url_blocklist: ["*"],
    url_allowlist: ["http:*", "https:*", "data:*", "blob:*", "about:*", "chrome-untrusted:*"],
  },
};

/** Makes the browser's own folder; answers another one, for this run only, when that cannot be. */
export function makeProfileFolder(folder: string) {
  try {
    mkdirSync(join(folder, "Default"), { recursive: true, mode: 0o700 });
    writeFileSync(join(folder, "writable"), "");
    const preferences = join(folder, PREFERENCES_FILE);
    if (!existsSync(preferences)) replacePreferences(preferences, PREFERENCES);
    return folder;
  } catch (error) {
    const substitute = mkdtempSync(join(tmpdir(), "korvan-browser-"));
    process.once("exit", () => rmSync(substitute, { recursive: true, force: true }));
    const reason = (error as Error).message;
    console.error(`[desktop] pages store nothing beyond this run, ${folder} cannot be written: ${reason}`);
    return substitute;
  }
}

/**
 * Frees the folder of what an earlier run left behind: only the one running application uses it. Null when nothing
 * is left to wait for, so that the usual start loses no turn of the event loop.
 */
export function freeProfileFolder(folder: string) {
  if (holder(folder)) return waitForOldBrowser(folder);
  for (const name of LOCK_FILES) rmSync(join(folder, name), { force: true });
  forgetScale(join(folder, PREFERENCES_FILE));
  return null;
}

/** A scale that the browser gave our pages by itself would come on top of the one that people can choose. */
function forgetScale(file: string) {
  try {
    const text = readFileSync(file, "utf8");
    // Few profiles have one, and the others should cost the start nothing.
    if (!text.includes('"per_host_zoom_levels"')) return;
    const { partition, ...preferences } = JSON.parse(text);
    replacePreferences(file, {
      ...preferences,
      partition: { ...partition, per_host_zoom_levels: undefined },
    });
  } catch {
    // Preferences that can't be read are the browser's to mend.
  }
}

/** As a whole: of a half the browser would make a profile that knows nothing of ours. */
function replacePreferences(file: string, preferences: object) {
  writeFileSync(`${file}.new`, JSON.stringify(preferences), { flush: true, mode: 0o600 });
  renameSync(`${file}.new`, file);
}

async function waitForOldBrowser(folder: string) {
  const startedAt = Date.now();
  for (let pid = holder(folder); pid; pid = holder(folder)) {
    const waitedMs = Date.now() - startedAt;
    if (waitedMs > 2 * OLD_BROWSER_LIMIT_MS) throw new Error("The browser of an earlier run does not end");
    if (waitedMs > OLD_BROWSER_LIMIT_MS) process.kill(pid, "SIGKILL");
    await sleep(50);
  }
  freeProfileFolder(folder);
}

/** The process that has the folder open; null also for a lock that a crash left behind. */
function holder(folder: string) {
  try {
    const pid = Number(readlinkSync(join(folder, "SingletonLock")).split("-").at(-1));
    // The number may belong to another program by now.
    const isBrowser = readFileSync(`/proc/${pid}/cmdline`, "utf8").includes(`--user-data-dir=${folder}\0`);
    return isBrowser ? pid : null;
  } catch {
    return null;
  }
}
