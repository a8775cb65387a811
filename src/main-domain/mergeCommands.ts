/*
 * Answers the merge commands of a window and itself carries out the main one, which makes a single
 * PDF of the wanted pages. There the pages are prepared, built into a PDF and sent, or put into
 * the upload queue when the network fails. Only then does the matching draft go, and a document
 * that was sent is also watched and recorded on this computer. Failures up to the sending become
 * an answer with ok false, while a failed record is just logged.
 */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { docsUploadLog } from "../domain/services/documents/docsUploadLog.ts";
import { newMergedPdfName } from "../domain/services/documents/documentFolders.ts";
import type { PreparedPage, WantedPage } from "../domain/services/documents/MergePages.ts";
import { pdfNameOf, withDateSuffix } from "../domain/services/documents/mergedNames.ts";
import type { MergePageItem } from "../domain/services/documents/PagePreviews.ts";
import type { PickedFile } from "../domain/services/documents/pickedFile.ts";
import { joinLines } from "../domain/services/documents/ScanRecords.ts";
import { writeOwnFile } from "../domain/services/documents/writeOwnFile.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { messageWithStatus, NetworkError } from "../domain/utils/serviceErrors.ts";
import {
  docsClearMergeDraft,
  docsLoadMergeDraft,
  docsSaveMergeDraft,
  removeSentDraft,
} from "./mergeDraftCommands.ts";
import { orEmpty } from "./orEmpty.ts";
import { docsOcrPdfPage, docsReadFileBase64, docsRotatePageOcr } from "./pageReadingCommands.ts";
import { refreshNewestDocuments } from "./serverDocuments.ts";
import {
  documentFolders,
  mergePages,
  pagePreviews,
  pdfWriter,
  push,
  savrionClient,
  scanRecords,
  uploads,
  uploadsQueue,
} from "./services.ts";

/** Making one document of several photos, scans and PDF pages. */
export const MERGE_COMMANDS = {
  "docs.previewMerge": orEmpty(docsPreviewMerge),
  "docs.ocrPdfPage": orEmpty(docsOcrPdfPage),
  "docs.rotatePageOcr": orEmpty(docsRotatePageOcr),
  "docs.readFileBase64": orEmpty(docsReadFileBase64),
  "docs.uploadMerged": orEmpty(docsUploadMerged),
  "docs.saveMergeDraft": orEmpty(docsSaveMergeDraft),
  "docs.loadMergeDraft": orEmpty(docsLoadMergeDraft),
  "docs.clearMergeDraft": orEmpty(docsClearMergeDraft),
};

/** Answers the pages of the files one after another; a file without any is an item that says why. */
export async function docsPreviewMerge({ files }: { files?: PickedFile[] }): Promise<MergePageItem[]> {
  // Nothing chosen is no error: the answer is an empty list.
  return Array.isArray(files) && files.length > 0 ? pagePreviews.previewFiles(files) : [];
}

/**
 * A queued document counts as ok but has no server id yet. For a sent one, serverId is null if the
 * service named none.
 */
export type MergedUpload =
  | { ok: true; serverId: number | null; title: string }
  | { ok: true; queued: true; title: string }
  | { ok: false; error: string };

/**
 * An empty content means that no page had text.
 */
type MergedDocument = { pdf: Uint8Array; name: string; title: string; content: string };

/**
 * Counted in UTF-16 units, with the date suffix included.
 */
const MAX_TITLE = 200;

/** Without a connection, the document is sent later. */
export async function docsUploadMerged(request: {
  items?: WantedPage[];
  title?: string;
}): Promise<MergedUpload> {
  const { items } = request;
  if (!Array.isArray(items) || items.length === 0) return { ok: false, error: "нет страниц для объединения" };
  const title = request.title?.trim();
  if (!title) return { ok: false, error: "Введите название документа" };
  docsUploadLog(`merge start «${title}» (${items.length} стр.)`);
  try {
    const pages = await mergePages.prepare(items);
    // The second trim removes a space that the cut may leave at the end.
    const finalTitle = withDateSuffix(title).slice(0, MAX_TITLE).trim();
    const document = {
      pdf: await pdfWriter.buildMergedPdf({ pages: pages.map(({ spec }) => spec) }),
      name: pdfNameOf(finalTitle),
      title: finalTitle,
      content: joinLines(pages.find(({ textHead }) => textHead)?.textHead ?? null),
    };
    const sent = await sendOrQueue(document);
    // Reached only once the document is sent or safely queued; an error before this keeps the
    // draft for another try.
    await removeSentDraft(items);
    if ("queued" in sent) return { ok: true, queued: true, title: finalTitle };

    // Not awaited, so the answer doesn't wait for the watching to be set up.
    void push.watchDocument(sent.serverId, finalTitle);
    // Catches its own errors. Otherwise a document that has already arrived would be reported as
    // failed, and the user might send it again.
    await recordUpload(document, sent.serverId, pages);
    await refreshNewestDocuments("docs.uploadMerged");
    docsUploadLog(`merge ok «${finalTitle}» → serverId=${sent.serverId}`);
    return { ok: true, serverId: sent.serverId, title: finalTitle };
  } catch (error) {
    docsUploadLog(`merge FAILED «${title}» ${messageWithStatus(error)}`);
    return { ok: false, error: errorMessage(error) };
  }
}

async function sendOrQueue(document: MergedDocument) {
  const { pdf, name, title, content } = document;
  const file = { buffer: pdf, name, mimeType: "application/pdf" };
  try {
    // Spreading an empty string adds no keys, so without text the request has no content field at
    // all.
    const created = await savrionClient.createDocument({ file, title, ...(content && { content }) });
    return { serverId: created?.id ?? null };
  } catch (error) {
    // Only a network error leads to the queue; a refusal by the service, such as status 400, is
    // thrown on. If queueing fails too, the caller gets the original network error.
    if (!(error instanceof NetworkError) || !(await queue(document))) throw error;
    return { queued: true };
  }
}

async function queue({ pdf, name, title, content }: MergedDocument) {
  const path = join(documentFolders.ownUploadsDir, newMergedPdfName());
  try {
    // The file is written before the entry is added, so the queue never points to a PDF that isn't
    // there.
    await writeOwnFile(path, pdf);
    await uploadsQueue.enqueue({
      uuid: randomUUID(),
      title,
      pdfFilename: name,
      pdfCacheUri: path,
      ocrText: content || null,
      filesize: pdf.length,
    });
    docsUploadLog(`merge queued «${title}» (нет сети — из фоновой очереди)`);
    return true;
  } catch (error) {
    // Answers false instead of throwing, which lets sendOrQueue report the lost connection rather
    // than this error.
    console.warn("[main-domain] docs.uploadMerged offline enqueue failed:", errorMessage(error));
    return false;
  }
}

async function recordUpload(
  { pdf, name, title }: MergedDocument,
  serverDocumentId: number | null,
  pages: PreparedPage[],
) {
  try {
    const upload = { uuid: randomUUID(), title, pdfFilename: name, serverDocumentId, filesize: pdf.length };
    // The upload is recorded first, because the scan session is attached to what that call
    // returns.
    await scanRecords.recordScanSession(await uploads.recordUploaded(upload), title, pages);
  } catch (error) {
    console.warn("[main-domain] docs.uploadMerged recordUploaded failed:", errorMessage(error));
  }
}
