import { existsSync } from "node:fs";
import { extname } from "node:path";
import type { ScanPage } from "../domain/repositories/ScanSessionRepository.ts";
import { isOwnTempFile } from "../domain/services/documents/documentFolders.ts";
import type { WantedPage } from "../domain/services/documents/MergePages.ts";
import { pdfNameOf } from "../domain/services/documents/mergedNames.ts";
import type { ImagePageItem, PdfPageItem } from "../domain/services/documents/PagePreviews.ts";
import { type PickedFile, pickedExtension } from "../domain/services/documents/pickedFile.ts";
import { textHead } from "../domain/services/documents/textHead.ts";
import { requireWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { createQueues } from "../domain/utils/createQueue.ts";
import { errorMessage } from "../domain/utils/errorMessage.ts";
import { docsPreviewMerge } from "./mergeCommands.ts";
import { refreshChangedDocument, requireServerDocument } from "./serverDocuments.ts";
import {
  documentFolders,
  documents,
  mergePages,
  pagePreviews,
  pdfWriter,
  push,
  savrionClient,
  scanRecords,
  scanSessions,
  workingCopies,
} from "./services.ts";

/** Changing the pages of a document that is on the server. */
export const PAGE_COMMANDS = {
  "docs.scanSource": docsScanSource,
  "docs.replacePreview": docsReplacePreview,
  "docs.replaceFile": oneAfterAnother(docsReplaceFile),
  "docs.editPagesPreview": docsEditPagesPreview,
  "docs.replaceFilePages": oneAfterAnother(docsReplaceFilePages),
};

type ServerDocument = Awaited<ReturnType<typeof requireServerDocument>>;

type PageRequest = {
  id: number;
  items?: WantedPage[];
  /** How many pages the user knows the document to have. */
  existingCount?: number;
};

export type PageChange =
  | { ok: true; pages: number; serverId: number }
  /** With the number of pages when the document has others than the user knows. */
  | { ok: false; error: string; existingCount?: number };

/** By group and document. */
const inTurn = createQueues();

/** What a change reads of a document, its file and the record of its pages, must not be replaced before it ends. */
function oneAfterAnother(change: (request: PageRequest) => Promise<PageChange>) {
  return (request: PageRequest) => inTurn(`${requireWindowGroup()}|${request.id}`, () => change(request));
}

/** The photos and texts that the document was put together from, if that was done on this computer. */
export async function docsScanSource({ id }: { id: number }) {
  const document = await documents.getById(id);
  const found = await withoutFailing("docs.scanSource", () =>
    scanSessions.forServerDocument(document?.server_id ?? null),
  );
  if (!found) return { pages: [] };
  const pages = [];
  for (const { page_no, image_uri, ocr_text, width, height } of found.pages) {
    const thumb = await pagePreviews.mergeThumbOrNull(image_uri);
    pages.push({ pageNo: page_no, imageUri: image_uri, ocrText: ocr_text, width, height, thumb });
  }
  return { pages, title: found.session.title };
}

/** The pages of chosen files, which are to follow those of the document. */
export async function docsReplacePreview({ id, files }: { id: number; files?: PickedFile[] }) {
  const document = await requireServerDocument(id);
  const { pageCount } = await downloadPdf(document);
  return { existingCount: pageCount, pages: await docsPreviewMerge({ files }), docTitle: titleOf(document) };
}

/** Puts pages behind those that the document has. */
export async function docsReplaceFile({ id, items, existingCount }: PageRequest): Promise<PageChange> {
  const document = await requireServerDocument(id);
  if (!Array.isArray(items) || items.length === 0) return { ok: false, error: "нет новых страниц" };
  const { bytes, pageCount, session } = await downloadWithSession("docs.replaceFile", document);
  if (existingCount !== undefined && existingCount !== pageCount) {
    // The same pages may have arrived already, and only the answer was lost.
    const advice = "Возможно, эти уже добавлены — проверьте документ, прежде чем добавлять их ещё раз.";
    return refuseOutdated(document, { existingCount, pageCount, advice });
  }

  const added = await mergePages.prepare(items);
  const existing = Array.from({ length: pageCount }, (_, index) => ({
    kind: "pdf" as const,
    bytes,
    pageNumber: index + 1,
    rotation: 0,
  }));
  const pdf = await pdfWriter.buildMergedPdf({ pages: [...existing, ...added.map(({ spec }) => spec)] });
  await sendNewFile("docs.replaceFile", document, pdf);
  if (session) {
    await withoutFailing("docs.replaceFile session append", () =>
      scanRecords.appendPages(session, added, pageCount, pdf.length),
    );
  }
  return { ok: true, pages: pageCount + items.length, serverId: document.server_id };
}

/** Every page that the document has now: its photo where that is kept here, else a page of the server's file. */
export async function docsEditPagesPreview({ id }: { id: number }) {
  const document = await requireServerDocument(id);
  const { bytes, pageCount, session } = await downloadWithSession("docs.editPagesPreview", document);

  const pages: (ImagePageItem | PdfPageItem)[] = [];
  let workingCopy: string | undefined;
  for (let number = 1; number <= pageCount; number++) {
    const photo = session?.pages.find(({ page_no, image_uri }) => page_no === number && isPhoto(image_uri));
    const item = photo && (await photoItem(photo, number));
    if (item) {
      pages.push(item);
      continue;
    }
    workingCopy ??= await workingCopies.write(document.server_id, bytes);
    pages.push({
      fileId: number,
      path: workingCopy,
      kind: "pdf",
      name: document.filename || `Страница ${number}`,
      pageNumber: number,
      totalPages: pageCount,
      thumb: null,
    });
  }
  return { existingCount: pageCount, pages, docTitle: titleOf(document) };
}

/** Builds the document anew from the pages that the user has left, added and put in order. */
export async function docsReplaceFilePages({ id, items, existingCount }: PageRequest): Promise<PageChange> {
  const document = await requireServerDocument(id);
  const { server_id: serverId } = document;
  const wanted = Array.isArray(items) ? items : [];
  // The photos of a document go when its pages are replaced.
  if (wanted.some(isFormerPhoto)) {
    throw new Error("Страницы документа уже изменены в другом окне — откройте их заново");
  }
  const pages = await mergePages.prepare(wanted, { readsPhotos: true });
  if (pages.length === 0) return { ok: false, error: "нет страниц" };
  const { pageCount } = await downloadPdf(document);
  if (existingCount !== undefined && existingCount !== pageCount) {
    const advice = "«Собрать заново» ещё раз заменит их все, «Отмена» оставит их.";
    return refuseOutdated(document, { existingCount, pageCount, advice });
  }
  const pdf = await pdfWriter.buildMergedPdf({ pages: pages.map(({ spec }) => spec) });
  await sendNewFile("docs.replaceFilePages", document, pdf);
  await withoutFailing("docs.replaceFilePages session rebuild", () =>
    scanRecords.replacePages(serverId, document.title, pages, pdf.length),
  );
  return { ok: true, pages: pages.length, serverId };
}

/** For a document that has got other pages since the user saw it. The next attempt knows of them. */
async function refuseOutdated(
  { server_id }: ServerDocument,
  { existingCount, pageCount, advice }: { existingCount: number; pageCount: number; advice: string },
): Promise<PageChange> {
  await refreshChangedDocument("outdated pages", server_id);
  const error = `Страниц в документе теперь ${pageCount}, а было ${existingCount}. ${advice}`;
  return { ok: false, error, existingCount: pageCount };
}

/** For steps without which the document still has the pages of its file. */
async function withoutFailing<Result>(step: string, run: () => Promise<Result>) {
  try {
    return await run();
  } catch (error) {
    console.warn(`[main-domain] ${step} failed:`, errorMessage(error));
    return null;
  }
}

async function downloadPdf({ server_id, filename }: ServerDocument) {
  const { buffer: bytes } = await savrionClient.downloadDocumentBuffer(server_id);
  // The name need not tell the truth.
  if (bytes.toString("latin1", 0, 5) !== "%PDF-") {
    const extension = pickedExtension(filename ?? "");
    const kind = extension ? `.${extension}` : "без расширения";
    throw new Error(`Страницы можно добавлять и менять только у PDF-документов — этот файл ${kind}`);
  }
  const pageCount = await pdfWriter.countPages(bytes).catch((cause) => {
    throw new Error(`Не удалось открыть PDF: ${errorMessage(cause)}`, { cause });
  });
  return { bytes, pageCount };
}

/** The session is null when it describes another file than the document has now. */
async function downloadWithSession(command: string, document: ServerDocument) {
  const { bytes, pageCount } = await downloadPdf(document);
  const file = { filesize: bytes.length, pageCount };
  const session = await withoutFailing(`${command} session`, () =>
    scanRecords.findCurrentSession(document.server_id, file),
  );
  return { bytes, pageCount, session };
}

async function sendNewFile(command: string, { server_id, filename, title }: ServerDocument, pdf: Uint8Array) {
  const name = /\.pdf$/i.test(filename ?? "") && filename ? filename : pdfNameOf(title || "Документ");
  const file = { buffer: pdf, name, mimeType: "application/pdf" };
  await savrionClient.uploadDocumentFile(server_id, { file });
  void push.watchDocument(server_id, title || filename);
  await refreshChangedDocument(command, server_id);
}

/** Null when the photo can't be shown: damaged as it may be, the document has this page. */
async function photoItem(
  { image_uri: path, ocr_text, ocr_lines }: ScanPage,
  number: number,
): Promise<ImagePageItem | null> {
  const thumb = await pagePreviews.mergeThumbOrNull(path);
  if (!thumb) return null;
  const head = textHead((ocr_text ?? "").split("\n"));
  return {
    fileId: number,
    path,
    kind: "image",
    name: `Страница ${number} · фото`,
    ext: extname(path).slice(1).toLowerCase(),
    pageNumber: 1,
    totalPages: 1,
    thumb,
    ...(head.length > 0 && { textHead: head }),
    ...(ocr_lines?.length && { ocrLines: ocr_lines }),
  };
}

function isFormerPhoto(page: WantedPage | null) {
  const path = page?.path ?? "";
  return isOwnTempFile(path, documentFolders.scanPagesDir) && !existsSync(path);
}

/** A page that came from a PDF is recorded with that file. */
function isPhoto(path: string) {
  return /\.(png|jpe?g)$/i.test(path) && existsSync(path);
}

function titleOf({ title, filename }: ServerDocument) {
  return title || filename || "";
}
