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

/** The tests of the desktop need a screen, a window manager, and a hand on keyboard and mouse. */
export function installTestPrograms() {
  installBrowser();
  const packageByProgram = { Xvfb: "xvfb", openbox: "openbox", xdotool: "xdotool" };
  const missing = () =>
    Object.entries(packageByProgram).flatMap(([program, name]) =>
      spawnSync("which", [program]).status === 0 ? [] : [name],
    );
  if (missing().length > 0) installDebianPackages(missing());
  if (missing().length === 0) return;
  console.error(
    `The tests need more programs. Install them with: sudo apt-get install ${missing().join(" ")}`,
  );
  process.exit(1);
}
