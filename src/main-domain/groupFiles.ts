import { rm } from "node:fs/promises";
import { join } from "node:path";
import { isOwnTempFile } from "../domain/services/documents/documentFolders.ts";
import { requireWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { sanitizeBaseWithExt } from "../domain/utils/documentFilename.ts";
import { documentFolders, scanSessions, uploads } from "./services.ts";

/** Where pages of the calling group's documents are changed. In different groups the ids are the same small numbers. */
export function workingCopiesFolder() {
  return join(documentFolders.ownUploadsDir, sanitizeBaseWithExt(requireWindowGroup()));
}

/** What the application has written on the disk for the calling group's documents; the user's own files stay out. */
export async function findGroupFiles() {
  const { ownUploadsDir, scanPagesDir } = documentFolders;
  const unsent = await uploads.forDisplay();
  const paths = [
    workingCopiesFolder(),
    ...unsent.map(({ pdf_cache_uri: path }) => path),
    ...(await scanSessions.pictures()),
  ];
  return paths.filter((path) => isOwnTempFile(path, ownUploadsDir) || isOwnTempFile(path, scanPagesDir));
}

export async function removeFiles(paths: string[]) {
  // What cannot be removed must not keep the others.
  for (const path of paths) await rm(path, { recursive: true, force: true }).catch(() => {});
}
