import { join } from "node:path";
import { readStateFile } from "../startup/stateFile.ts";

// By these files the starts of the application tell each other of an update.

/** What a start tells its user while the files are being changed. */
export const INSTALLING_BOX = {
  title: "Устанавливается обновление",
  message: "Обновление Korvan сейчас устанавливается.",
  detail: "Обычно это занимает одну–две минуты — приложение откроется само. Ничего нажимать не нужно.",
};

/** An older mark was left behind. */
export const INSTALLING_MS = 120_000;

export const installingFile = (userDataFolder: string) => join(userDataFolder, "update-installing");

/** Names the patch that could not be applied. */
export const failedPatchFile = (userDataFolder: string) => join(userDataFolder, "delta-failed");

/** The installation that may be running now; with `forceRun` the user waits for the new build. */
export function findInstallation(userDataFolder: string) {
  const mark = readStateFile(installingFile(userDataFolder));
  return mark && Date.now() - Number(mark.at) < INSTALLING_MS ? { forceRun: mark.forceRun === true } : null;
}
