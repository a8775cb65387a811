import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { findBrowser, missingBrowserMessage } from "../shell/desktop/findBrowser.ts";
import { hasLibrary, installDebianPackages } from "./installPackages.mjs";

/** Of each Debian package, whether what it brings is here. */
type Packages = Record<string, () => boolean>;

const hasProgram = (name: string) => spawnSync("which", [name]).status === 0;

const BROWSER: Packages = {
  chromium: () => findBrowser(process.env, process.platform) !== null,
  "chromium-l10n": hasRussianTexts,
};

const SPEECH: Packages = {
  "libespeak-ng1": () => process.platform !== "linux" || hasLibrary("libespeak-ng.so.1"),
};

/** The browser's own file dialog takes a double click for a cancellation. */
const FILE_DIALOG: Packages = {
  zenity: () => process.platform !== "linux" || hasProgram("zenity") || hasProgram("kdialog"),
};

/** A screen, a window manager, a hand on keyboard and mouse, a desktop's bus, and all that the voices need. */
const TESTS: Packages = {
  xvfb: () => hasProgram("Xvfb"),
  openbox: () => hasProgram("openbox"),
  xdotool: () => hasProgram("xdotool"),
  "dbus-daemon": () => hasProgram("dbus-daemon"),
  ...SPEECH,
};

/** Installs the browser that draws the windows where it or its Russian is missing. */
export function installBrowser() {
  const missing = install(BROWSER);
  if (missing.includes("chromium")) {
    console.error(missingBrowserMessage(process.platform));
    process.exit(1);
  }
  advise("The browser puts the month before the day.", missing);
}

/** Installs what tells the voices how Russian sounds. */
export function installSpeechLibrary() {
  advise("The voices read worse than they could.", install(SPEECH));
}

/** Installs what shows the desktop's own file dialog. */
export function installFileDialog() {
  advise("A double click on a file uploads nothing.", install(FILE_DIALOG));
}

export function installTestPrograms() {
  installBrowser();
  const missing = install(TESTS);
  advise("The tests need more programs.", missing);
  if (missing.length > 0) process.exit(1);
}

/** Answers what is still missing. */
function install(packages: Packages) {
  const missing = () => Object.keys(packages).filter((name) => !packages[name]?.());
  if (missing().length > 0) installDebianPackages(missing());
  return missing();
}

function advise(reason: string, missing: string[]) {
  if (missing.length === 0) return;
  console.error(`${reason} Install what is missing with: sudo apt-get install ${missing.join(" ")}`);
}

/** Debian has them, with the order of day and month, in a package of their own. */
function hasRussianTexts() {
  const program = findBrowser(process.env, process.platform);
  if (!program) return false;
  const texts = join(dirname(program), "locales");
  return !existsSync(texts) || existsSync(join(texts, "ru.pak"));
}
