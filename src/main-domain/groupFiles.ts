import { rm } from "node:fs/promises";
import { isOwnTempFile } from "../domain/services/documents/documentFolders.ts";
import { requireWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { mergeDraftFile } from "./mergeDraftCommands.ts";
import { documentFolders, scanSessions, uploads, workingCopies } from "./services.ts";

/** What the application has written on the disk for the calling group's documents; the user's own files stay out. */
export async function findGroupFiles() {
  const { ownUploadsDir, scanPagesDir } = documentFolders;
  const known = await readKnownFiles().catch((error) => {
    console.warn("[main-domain] files of the group stay on the disk:", errorMessage(error));
    return [];
  });
  const ownFiles = known.filter(
    (path) => isOwnTempFile(path, ownUploadsDir) || isOwnTempFile(path, scanPagesDir),
  );
  return [mergeDraftFile(requireWindowGroup()), workingCopies.getFolder(), ...ownFiles];
}

async function readKnownFiles() {
  const unsent = await uploads.forDisplay();
  return [...unsent.map(({ pdf_cache_uri: path }) => path), ...(await scanSessions.pictures())];
}

export async function removeFiles(paths: string[]) {
  // What cannot be removed must not keep the others.
  for (const path of paths) await rm(path, { recursive: true, force: true }).catch(() => {});
}
