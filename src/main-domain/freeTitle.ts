import { titleFromFileName } from "../domain/utils/docTitleHeuristic.ts";
import { documents, uploads } from "./services.ts";

/**
 * The server takes each title once, and the tables of all weeks have the same columns. So where the group has a proposed title
 * already, the file is called by its own name, if that says anything.
 */
export async function freeTitle(title: string, fileName: string) {
  // Without the group's documents the server still has the last word.
  const isTaken = title !== "" && (await isInGroup(title).catch(() => false));
  return (isTaken && titleFromFileName(fileName)) || title;
}

/** Or on its way there. */
async function isInGroup(title: string) {
  if (await documents.hasTitle(title)) return true;
  const waiting = await uploads.forDisplay();
  return waiting.some((upload) => upload.title === title);
}
