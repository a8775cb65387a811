/*
 * Looks for a browser, tries to install one as root, and looks again; without one the process ends
 * with code 1, so callers go on only where a browser was found.
 */
import { spawnSync } from "node:child_process";
import { findBrowser, missingBrowserMessage } from "../shell/desktop/findBrowser.ts";

/** Debian and Ubuntu can install a missing browser themselves; elsewhere one sentence says how. */
export function installBrowser() {
  const hasBrowser = () => findBrowser(process.env, process.platform) !== null;
  if (hasBrowser()) return;
  const isRoot = process.getuid?.() === 0;
  if (isRoot && spawnSync("apt-get", ["--version"]).status === 0) {
    console.log("Installing Chromium, which draws the windows (once) …");
    const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
    for (const args of [
      ["update", "-qq"],
      ["install", "-qq", "-y", "--no-install-recommends", "chromium"],
    ]) {
      // The exit codes are not read, because the search that follows decides whether it worked.
      spawnSync("apt-get", args, { stdio: ["ignore", "ignore", "inherit"], env });
    }
  }
  if (hasBrowser()) return;
  console.error(missingBrowserMessage(process.platform));
  process.exit(1);
}
