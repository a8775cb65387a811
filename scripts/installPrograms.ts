import { spawnSync } from "node:child_process";
import { findBrowser, missingBrowserMessage } from "../shell/desktop/findBrowser.ts";
import { installDebianPackages } from "./installPackages.mjs";

/** Installs the browser that draws the windows where it is missing. */
export function installBrowser() {
  const hasBrowser = () => findBrowser(process.env, process.platform) !== null;
  if (hasBrowser()) return;
  // The second package brings the Russian texts of date fields and file dialogs.
  installDebianPackages(["chromium", "chromium-l10n"]);
  if (hasBrowser()) return;
  console.error(missingBrowserMessage(process.platform));
  process.exit(1);
}

/** Installs what tells the voices how Russian sounds; without it they read worse, as the log of speech then says. */
export function installSpeechLibrary() {
  if (!hasSpeechLibrary()) installDebianPackages([SPEECH_LIBRARY]);
}

const SPEECH_LIBRARY = "libespeak-ng1";

function hasSpeechLibrary() {
  // Not every account finds this program by its name.
  const { stdout } = spawnSync("/sbin/ldconfig", ["-p"], { encoding: "utf8" });
  return stdout?.includes("libespeak-ng.so.1") ?? false;
}

/** The tests need a screen, a window manager, a hand on keyboard and mouse, a desktop's bus, and all that the voices need. */
export function installTestPrograms() {
  installBrowser();
  const packageByProgram = {
    Xvfb: "xvfb",
    openbox: "openbox",
    xdotool: "xdotool",
    "dbus-daemon": "dbus-daemon",
  };
  const missing = () => [
    ...Object.entries(packageByProgram).flatMap(([program, name]) =>
      spawnSync("which", [program]).status === 0 ? [] : [name],
    ),
    ...(hasSpeechLibrary() ? [] : [SPEECH_LIBRARY]),
  ];
  if (missing().length > 0) installDebianPackages(missing());
  if (missing().length === 0) return;
  console.error(
    `The tests need more programs. Install them with: sudo apt-get install ${missing().join(" ")}`,
  );
  process.exit(1);
}
