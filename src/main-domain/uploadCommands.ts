import { rm } from "node:fs/promises";
import type { FileToUpload } from "../domain/services/documents/DirectUploads.ts";
import { isOwnTempFile } from "../domain/services/documents/documentFolders.ts";
import type { PickedFile } from "../domain/services/documents/pickedFile.ts";
import type { Caller } from "./dispatch.ts";
import { orEmpty } from "./orEmpty.ts";
import { refreshNewestDocuments } from "./serverDocuments.ts";
import { directUploads, documentFolders, fileTitles, uploads, uploadsQueue } from "./services.ts";
import { emitChatEvent } from "./sinks.ts";
import { titleInGroup } from "./titleInGroup.ts";

/** Files on their way to the group's server. */
export const UPLOAD_COMMANDS = {
  "docs.uploadFiles": orEmpty(docsUploadFiles),
  "docs.suggestNames": orEmpty(docsSuggestNames),
  "docs.uploadsState": docsUploadsState,
  "docs.retryFailedUploads": docsRetryFailedUploads,
  "docs.updateUploadTitle": orEmpty(docsUpdateUploadTitle),
  "docs.deleteUpload": orEmpty(docsDeleteUpload),
};

/** Answers one result for each file, in their order. What finds no connection is sent later. */
export async function docsUploadFiles(
  { files }: { files?: FileToUpload[] },
  { isGone = () => false }: Caller,
) {
  if (!Array.isArray(files) || files.length === 0) return [];
  const results = await directUploads.send(files, { isGone });
  // Whoever has read the queue meanwhile shows them as being sent, also those that were refused.
  emitChatEvent("docs-updated", {});
  if (results.some((result) => "queued" in result)) void uploadsQueue.processQuietly();
  if (results.some(({ ok }) => ok)) await refreshNewestDocuments("docs.uploadFiles");
  return results;
}

/** Answers a title for each file, in their order; an empty one where the user has to find it. */
export async function docsSuggestNames({ files }: { files?: PickedFile[] }) {
  if (!Array.isArray(files)) return [];
  return Promise.all(
    files.map(async (file) => {
      const suggested = await fileTitles.suggestOneFile(file ?? {});
      return { ...suggested, ...(await titleInGroup(suggested.title, suggested)) };
    }),
  );
}

/** What has not reached the server yet. */
export async function docsUploadsState() {
  return { rows: await uploads.forDisplay() };
}

/** Answers when all were tried once more, or at once while another pass runs. */
export async function docsRetryFailedUploads() {
  await uploadsQueue.retryFailed();
  return { ok: true };
}

/** A failed upload goes out under its new title with the next retry. */
export async function docsUpdateUploadTitle({
  uploadId,
  title = "",
}: {
  uploadId?: number | null;
  title?: string;
}) {
  if (uploadId == null) throw new Error("Не указана загрузка");
  await uploads.updateTitle(uploadId, title);
  return { ok: true };
}

export async function docsDeleteUpload({ uploadId }: { uploadId?: number | null }) {
  if (uploadId == null) return { ok: true };
  const path = (await uploads.byId(uploadId).catch(() => null))?.pdf_cache_uri ?? "";
  // A file that stays costs only its room on the disk.
  if (isOwnTempFile(path, documentFolders.ownUploadsDir)) await rm(path, { force: true }).catch(() => {});
  await uploads.deleteRow(uploadId);
  return { ok: true };
}
