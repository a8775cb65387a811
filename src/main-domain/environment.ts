import { toBuildNumber } from "../domain/utils/appVersions.ts";

// Read anew at every use: the main process sets these values while it starts.

export const updateAppVersion = () => process.env.KORVAN_APP_VERSION || "0.0.0";
export const updatePlatform = () => process.env.KORVAN_PLATFORM || process.platform || "linux";

/** The number of the package's build; null in a run from the source tree. */
export const updateBuildNumber = () => toBuildNumber(process.env.KORVAN_APP_BUILD);
