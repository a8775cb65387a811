import { launch } from "./desktop/launch.ts";

export const APP_NAME = "Korvan";

// Loaded before everything else, so that the browser starts at once.
export const launched = launch(APP_NAME);
