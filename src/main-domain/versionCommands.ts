/*
 * Carries out commands on a document's versions and on the processing of its file. The handlers
 * here exchange the local id for the server's before they call the client, while the download
 * command is borrowed from its own module. When a command has changed the file or the tags, the
 * local copy is refreshed after the server has answered. Restoring and deleting also leave a trace
 * in the diagnostic log.
 */
import type { CancelReport } from "../domain/services/client/documents.ts";
import type { UndoEditRef } from "../domain/services/client/versions.ts";
import { diagFileLog } from "../domain/services/diagFileLog.ts";
import { decodeText } from "../domain/utils/decodeText.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { throwHumanized } from "../domain/utils/humanizeDownloadError.ts";
import { messageWithStatus } from "../domain/utils/serviceErrors.ts";
import { docsDownloadFile } from "./downloadCommands.ts";
import { downloadLog, stopwatch } from "./downloadLog.ts";
import { orEmpty } from "./orEmpty.ts";
import {
  refreshChangedDocument,
  refreshDocumentTags,
  requireServerDocument,
  serverIdsOf,
} from "./serverDocuments.ts";
import { savrionClient } from "./services.ts";

/** The history of a document, and what the server makes of its file. */
export const VERSION_COMMANDS = {
  "docs.versions": onServer(savrionClient.getDocumentVersions),
  "docs.versionDiff": docsVersionDiff,
  "docs.versionDownload": orEmpty(docsDownloadFile),
  "docs.versionText": docsVersionText,
  "docs.versionRestore": docsVersionRestore,
  "docs.versionDelete": docsVersionDelete,
  "docs.undoEdits": docsUndoEdits,
  "docs.reprocess": onServer(savrionClient.reprocessDocument),
  "docs.fastReprocess": onServer(savrionClient.fastReprocessDocument),
  "docs.autoTag": docsAutoTag,
  "docs.cancelProcessing": onServer(savrionClient.cancelDocumentsProcessing),
  "docs.cancelProcessingMany": orEmpty(docsCancelProcessingMany),
};

/** Local ids. */
type DocumentOf = { id: number };
/**
 * Versions are numbered from 1, so 0 can stand for a missing one.
 */
type VersionOf = DocumentOf & { version: number };

/**
 * Makes a command of a client method that needs nothing but the server id. The method is taken off
 * the client when the table is built, so it must work without `this`, and replacing it on the
 * client later has no effect here. `cancelDocumentsProcessing` gets a single id this way, but a
 * list from `docsCancelProcessingMany`.
 */
function onServer<Answer>(call: (serverId: number) => Promise<Answer>) {
  return async ({ id }: DocumentOf) => {
    const { server_id } = await requireServerDocument(id);
    return call(server_id);
  };
}

export async function docsVersionDiff({ id, from, to }: DocumentOf & { from: number; to: number }) {
  const { server_id } = await requireServerDocument(id);
  return savrionClient.getDocumentVersionDiff(server_id, from, to);
}

export async function docsVersionText({ id, version }: VersionOf) {
  // Both checks refuse 0 as well as a missing value, before anything is looked up.
  if (!id) throw new Error("id required");
  if (!version) throw new Error("version required");
  const { server_id } = await requireServerDocument(id);
  const elapsed = stopwatch();
  const file = savrionClient.downloadDocumentVersionBuffer(server_id, version);
  // Just a failed download is reworded; the complaint about an empty text further down goes out as
  // it is.
  const { buffer, filename } = await file.catch(throwHumanized);
  downloadLog(`versionText v${version} ${buffer.length}B in ${elapsed()}`);
  const text = decodeText(buffer);
  if (!text.trim()) throw new Error("Файл версии не содержит текста");
  return { text, filename };
}

export async function docsVersionRestore({ id, version }: VersionOf) {
  const { server_id } = await requireServerDocument(id);
  const answer = await logged("restore", server_id, version, () =>
    savrionClient.restoreDocumentVersion(server_id, version),
  );
  // Stands outside `logged`, so that the log tells of the restoring alone. By now the server has
  // the file back: when reading the document's row fails with status 500, the command still has to
  // succeed and announce the change.
  await refreshChangedDocument("docs.versionRestore", server_id);
  return answer;
}

export async function docsVersionDelete({ id, version }: VersionOf) {
  const { server_id } = await requireServerDocument(id);
  // Unlike a restore, this refreshes nothing here and announces no change.
  return logged("delete", server_id, version, () => savrionClient.deleteDocumentVersion(server_id, version));
}

/** Takes single edits of the assistant back, in one new version. */
export async function docsUndoEdits({ id, refs }: DocumentOf & { refs: UndoEditRef[] }) {
  const { server_id } = await requireServerDocument(id);
  const report = await savrionClient.undoDocumentEdits(server_id, refs);
  // Runs whatever the report says, even when each of the edits was skipped.
  await refreshChangedDocument("docs.undoEdits", server_id);
  return report;
}

export async function docsAutoTag({ id }: DocumentOf) {
  const { server_id } = await requireServerDocument(id);
  const answer = await savrionClient.autoTagDocument(server_id);
  // The server has set its tags by now, so a failure to copy them here is merely a warning and the
  // answer still goes out.
  try {
    await refreshDocumentTags(id, server_id);
  } catch (error) {
    console.warn("[main-domain] docs.autoTag local refresh failed:", errorMessage(error));
  }
  return answer;
}

/** Leaves out documents that never reached the server; `noServerDocs` says that this was all of them. */
export async function docsCancelProcessingMany({
  ids,
}: {
  ids?: number[];
}): Promise<CancelReport & { noServerDocs?: true }> {
  // Anything that is no list counts as an empty one, and an empty list also ends in the "noop"
  // answer below, without a request.
  const serverIds = await serverIdsOf(Array.isArray(ids) ? ids : []);
  if (serverIds.length) return savrionClient.cancelDocumentsProcessing(serverIds);
  return { status: "noop", documents: 0, jobs_cancelled: 0, queue_items_cancelled: 0, noServerDocs: true };
}

/** What was done to a history cannot be seen in it afterwards, so the log keeps both ends. */
async function logged<Answer>(
  action: "restore" | "delete",
  serverId: number,
  version: number,
  run: () => Promise<Answer>,
) {
  // Gives entries such as "restore start doc=7 v=2", then "restore ok doc=7 v=2" or "restore
  // FAILED doc=7 v=2: …". A start with no second entry means that the outcome never became known.
  const log = (state: string, end = "") =>
    diagFileLog("docver", `${action} ${state} doc=${serverId} v=${version}${end}`);
  log("start");
  try {
    const answer = await run();
    log("ok");
    return answer;
  } catch (error) {
    log("FAILED", `: ${messageWithStatus(error)}`);
    // The log merely listens: the caller gets the same error object.
    throw error;
  }
}
