import { accessSync, constants, statSync } from "node:fs";
import { delimiter, join } from "node:path";

/** By browser: the names that its program may have. */
const LINUX_PROGRAMS = [
  // The first is the program behind Debian's start script, which costs a tenth of a second at every window.
  ["/usr/lib/chromium/chromium", "chromium", "chromium-browser"],
  ["google-chrome-stable", "google-chrome"],
  ["microsoft-edge-stable", "microsoft-edge"],
];

const WINDOWS_PROGRAMS = [
  ["Google", "Chrome", "Application", "chrome.exe"],
  ["Chromium", "Application", "chrome.exe"],
  ["Microsoft", "Edge", "Application", "msedge.exe"],
];

/** The program that draws the windows; null when this computer has none. */
export function findBrowser(env: NodeJS.ProcessEnv, platform: NodeJS.Platform) {
  return findBrowsers(env, platform)[0] ?? null;
}

/** Every browser that could draw the windows, the best one first. `KORVAN_BROWSER` names others, like `PATH`. */
export function findBrowsers(env: NodeJS.ProcessEnv, platform: NodeJS.Platform) {
  const browsers = env.KORVAN_BROWSER
    ? env.KORVAN_BROWSER.split(delimiter).map((path) => [path])
    : installedPlaces(env, platform);
  return browsers.flatMap((places) => places.find(isProgram) ?? []);
}

export function missingBrowserMessage(platform: NodeJS.Platform) {
  const advice =
    platform === "linux"
      ? "В Ubuntu установите Google Chrome, в Debian выполните команду: sudo apt-get install chromium chromium-l10n"
      : "Установите его командой: winget install Google.Chrome";
  return `Для работы Korvan нужен браузер Chromium, Google Chrome или Microsoft Edge. ${advice}`;
}

/** Without a screen the browser still runs, but draws no windows. */
export function hasDisplay() {
  return process.platform !== "linux" || !!process.env.DISPLAY || !!process.env.WAYLAND_DISPLAY;
}

function installedPlaces(env: NodeJS.ProcessEnv, platform: NodeJS.Platform) {
  if (platform === "win32") {
    const roots = [env.LOCALAPPDATA, env.ProgramFiles, env["ProgramFiles(x86)"]].filter((root) => !!root);
    return WINDOWS_PROGRAMS.map((parts) => roots.map((root) => join(String(root), ...parts)));
  }
  const folders = (env.PATH ?? "").split(delimiter).filter(Boolean);
  return LINUX_PROGRAMS.map((names) =>
    names.flatMap((name) => (name.startsWith("/") ? name : folders.map((folder) => join(folder, name)))),
  );
}

function isProgram(path: string) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
