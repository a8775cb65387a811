import { join } from "node:path";
import { host } from "./services.ts";

// Read anew at every use: the main process sets these values while it starts.

export const runtimeDataDir = () => process.env.KORVAN_DATA_DIR || host().userDataFolder;
export const ownUploadsDir = () => join(runtimeDataDir(), "uploads");
export const scanPagesDir = () => join(runtimeDataDir(), "scans", "pages");

export const updateAppVersion = () => process.env.KORVAN_APP_VERSION || "0.0.0";
export const updatePlatform = () => process.env.KORVAN_PLATFORM || process.platform || "linux";

/** The number of the package's build; null in a run from the source tree. */
export function updateBuildNumber() {
  const build = Number(process.env.KORVAN_APP_BUILD);
  return Number.isFinite(build) && build > 0 ? build : null;
}
