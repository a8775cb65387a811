import { basename } from "node:path";
import { saveUnderFreeName } from "../domain/services/documents/saveUnderFreeName.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { throwHumanized } from "../domain/utils/humanizeDownloadError.ts";
import { host } from "./services.ts";

/** Saves a file under a free name among the user's downloads, and shows it there. */
export async function saveToDownloads(name: string, bytes: Uint8Array) {
  const savedTo = await saveUnderFreeName(host().downloadsFolder, name, bytes).catch(throwHumanized);
  showInFolder(savedTo);
  return { savedTo, revealed: true as const, filename: basename(savedTo) };
}

/** Without a file manager the file is still where it was saved, so nobody waits for this. */
export function showInFolder(path: string) {
  host()
    .showItemInFolder(path)
    .catch((error) => console.warn("[docs] The folder can't be shown:", errorMessage(error)));
}
