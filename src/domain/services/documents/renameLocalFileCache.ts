/*
 * Looks up the document's row, renames its file within the same folder and stores the new path. It
 * ends without a change when the row, its path, its title or the file is missing.
 */
import { readdir, rename } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { toPath } from "../../../platform/FileSystem.ts";
import type { DocumentRepository } from "../../repositories/DocumentRepository.ts";
import { ensureUniqueFilename, sanitizeDocumentFilename } from "../../utils/documentFilename.ts";
import { documentFormatOf } from "../../utils/documentFormat.ts";

/** After a new title: the copy of the document on this computer, if there is one, is named after it. */
export async function renameLocalFileCache(documents: DocumentRepository, localId: number) {
  const row = await documents.getById(localId);
  if (!row?.local_file_uri || !row.title) return;
  const path = toPath(row.local_file_uri);
  const folder = dirname(path);
  // A folder that cannot be read counts as empty, which ends the work at the next check.
  const names = new Set(await readdir(folder).catch(() => []));
  if (!names.has(basename(path))) return;

  const name = sanitizeDocumentFilename(row.title, documentFormatOf(row) ?? "pdf");
  const newPath = join(folder, ensureUniqueFilename(name, names));
  // The disk comes first: if renaming fails, the error goes to the caller and the stored path
  // still names the old file.
  await rename(path, newPath);
  await documents.setLocalFileUri(localId, newPath);
}
