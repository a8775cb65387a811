/*
 * Joins three lists into one through a map of rows, whose key is the server's id, or the upload's
 * own while it has none. Uploads fill the map first; downloads then either move the time of a row
 * that is there or add one of their own. The group's list adds no rows, only titles and local ids.
 * Sorting by time comes last.
 */
import type { DocumentDownloadRow } from "../../repositories/DocumentDownloadRepository.ts";
import type { ListedDocument } from "../../repositories/DocumentRepository.ts";
import type { UploadRow } from "../../repositories/DocumentUploadRepository.ts";

type Upload = Pick<UploadRow, "id" | "title" | "state" | "pages" | "server_document_id" | "created_at"> & {
  has_session: 0 | 1;
};

type Row = {
  key: string;
  title: string;
  /** Null while the group's list here has no such document. */
  localId: number | null;
  /** In milliseconds; 0 when nobody knows. */
  ts: number;
};

export type MyDocumentsRow = Row &
  (
    | {
        kind: "scan" | "uploaded";
        uploadId: number;
        serverId: number | null;
        state: Upload["state"];
        pages: number;
      }
    | { kind: "opened"; serverId: number; filesize: number }
  );

type Sources = { uploads: Upload[]; downloads: DocumentDownloadRow[]; documents: ListedDocument[] };

/** What was sent or opened on this computer, the newest first; one row for each document of the server. */
export function mergeMyDocuments({ uploads, downloads, documents }: Sources) {
  const known = new Map(documents.map((document) => [document.server_id, document]));
  const rows = new Map<string, MyDocumentsRow>();

  for (const upload of uploads) {
    const serverId = upload.server_document_id;
    const document = serverId === null ? undefined : known.get(serverId);
    // The prefixes keep upload 7 and document 7 apart.
    const key = serverId === null ? `up-${upload.id}` : `srv-${serverId}`;
    // A later upload of the same document replaces the whole row, its time included, so the order
    // of `uploads` decides which one is shown.
    rows.set(key, {
      key,
      kind: upload.has_session ? "scan" : "uploaded",
      uploadId: upload.id,
      serverId,
      title: document?.title || upload.title || "Документ",
      localId: document?.id ?? null,
      state: upload.state,
      pages: upload.pages,
      ts: timeOf(upload.created_at),
    });
  }

  for (const download of downloads) {
    const serverId = download.server_document_id;
    const key = `srv-${serverId}`;
    const ts = timeOf(download.opened_at || download.downloaded_at);
    const upload = rows.get(key);
    // This can also be the row of an earlier download of the same document; then too only the time
    // moves, and never backwards.
    if (upload) {
      upload.ts = Math.max(upload.ts, ts);
      continue;
    }
    const document = known.get(serverId);
    rows.set(key, {
      key,
      kind: "opened",
      serverId,
      title: document?.title || download.title || download.filename || "Документ",
      localId: document?.id ?? null,
      filesize: download.filesize ?? 0,
      ts,
    });
  }

  // The sort is stable: rows of equal time, such as those with 0, stay in the order in which their
  // keys were first set.
  return [...rows.values()].sort((a, b) => b.ts - a.ts);
}

/** The database writes its own times in UTC without saying so. */
function timeOf(text: string) {
  // "2026-03-05 10:00:00" becomes "2026-03-05T10:00:00Z"; without the Z it would be read as local
  // time. Other forms go to the parser unchanged, and NaN from an unreadable one becomes 0, which
  // keeps the sort sound.
  return Date.parse(text.replace(/^(\d{4}-\d{2}-\d{2}) (\d{2}:\d{2}:\d{2})$/, "$1T$2Z")) || 0;
}
