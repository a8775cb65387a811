import { rm } from "node:fs/promises";
import { join } from "node:path";
import { isOwnTempFile } from "../domain/services/documents/documentFolders.ts";
import { requireWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { sanitizeBaseWithExt } from "../domain/utils/documentFilename.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { mergeDraftFile } from "./mergeDraftCommands.ts";
import { documentFolders, scanSessions, uploads } from "./services.ts";

/** Where pages of the calling group's documents are changed. In different groups the ids are the same small numbers. */
export function workingCopiesFolder() {
  return join(documentFolders.ownUploadsDir, sanitizeBaseWithExt(requireWindowGroup()));
}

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
  return [mergeDraftFile(requireWindowGroup()), workingCopiesFolder(), ...ownFiles];
}

async function readKnownFiles() {
  const unsent = await uploads.forDisplay();
  return [...unsent.map(({ pdf_cache_uri: path }) => path), ...(await scanSessions.pictures())];
}

export async function removeFiles(paths: string[]) {
  // What cannot be removed must not keep the others.
  for (const path of paths) await rm(path, { recursive: true, force: true }).catch(() => {});
}
