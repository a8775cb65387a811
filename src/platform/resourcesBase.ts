import { fileURLToPath } from "node:url";

/** The folder of what ships with the application: models, fonts, sounds. */
export function resourcesBase() {
  return fileURLToPath(new URL("../../resources", import.meta.url));
}
