import { launch } from "./desktop/launch.ts";
import { hasSwitch } from "./startup/commandLine.ts";

export const APP_NAME = "Korvan";
export const isUpdating = hasSwitch(process.argv, "--apply-update");

// Loaded before everything else, so that the browser starts at once.
export const launched = launch(APP_NAME, { opensWindows: !isUpdating });
