import type { SQLiteValue } from "../../platform/SQLite.ts";
import { insertRow } from "../db/insertRow.ts";
import type { OpenDb } from "../db/OpenDb.ts";
import { updateRow } from "../db/updateRow.ts";

export type UploadRow = {
  id: number;
  uuid: string;
  /** The title to send; once the server has the document, the one that it gave. */
  title: string;
  description: string | null;
  /** The name to send, whatever the format. */
  pdf_filename: string;
  /** Where the file to send lies; empty once it was sent. */
  pdf_cache_uri: string;
  /** Where a copy is kept for the user; only old databases have one. */
  saf_uri: string | null;
  /** Sent as the text of the document. */
  ocr_text: string | null;
  pages: number;
  filesize: number | null;
  state: "pending" | "uploading" | "uploaded" | "failed";
  file_deleted: 0 | 1;
  last_opened_at: string | null;
  /** Null until it was sent, and when the server gave none. */
  server_document_id: number | null;
  retry_count: number;
  error: string | null;
  created_at: string;
  updated_at: string;
};

type FileToSend = {
  title: string;
  pdfFilename: string;
  pdfCacheUri: string;
  ocrText?: string | null;
  pages?: number;
  filesize?: number | null;
};

export type NewUpload = FileToSend & { uuid: string; description?: string | null; safUri?: string | null };

/** `isBeingSent` for a file that its caller sends at once, or refuses with this reason when its turn comes. */
type Sending = { isBeingSent?: boolean; refusal?: string | null };

type SentFile = Pick<NewUpload, "uuid" | "title" | "pdfFilename" | "filesize"> & {
  serverDocumentId: number | null;
};

const MAX_TITLE = 255;
const MAX_ERROR = 500;

export type DocumentUploadRepository = ReturnType<typeof createDocumentUploadRepository>;

/** The files that this computer sends to the group's server, or has sent. */
export function createDocumentUploadRepository(openDb: OpenDb) {
  const now = () => new Date().toISOString();

  async function insert(row: Record<string, SQLiteValue>) {
    const times = { created_at: now(), updated_at: now() };
    const { lastInsertRowId } = await insertRow(await openDb(), "document_uploads", { ...row, ...times });
    return lastInsertRowId;
  }

  async function change(id: number, row: Record<string, SQLiteValue>) {
    await updateRow(await openDb(), "document_uploads", id, { ...row, updated_at: now() });
  }

  async function select(rest: string, parameters: SQLiteValue[] = []) {
    const db = await openDb();
    return db.getAllAsync<UploadRow>(`SELECT * FROM document_uploads ${rest}`, parameters);
  }

  /** Gives a row another file while it is in one of the states. Answers how many rows that were. */
  async function replaceFile(id: number, file: FileToSend, states: string, reset: string) {
    const db = await openDb();
    const { title, pdfFilename, pdfCacheUri, ocrText = null, pages = 0, filesize = null } = file;
    const { changes } = await db.runAsync(
      `UPDATE document_uploads SET title = ?, pdf_filename = ?, pdf_cache_uri = ?, ocr_text = ?, pages = ?,
         filesize = ?, updated_at = ?, state = 'pending', error = NULL ${reset}
       WHERE id = ? AND state IN (${states})`,
      [cutTitle(title), pdfFilename, pdfCacheUri, ocrText, pages, filesize, now(), id],
    );
    return changes;
  }

  return {
    enqueue: (upload: NewUpload, { isBeingSent = false, refusal = null }: Sending = {}) =>
      insert({
        uuid: upload.uuid,
        title: upload.title,
        description: upload.description ?? null,
        pdf_filename: upload.pdfFilename,
        pdf_cache_uri: upload.pdfCacheUri,
        saf_uri: upload.safUri ?? null,
        ocr_text: upload.ocrText ?? null,
        pages: upload.pages ?? 0,
        filesize: upload.filesize ?? null,
        state: isBeingSent ? "uploading" : "pending",
        error: refusal,
      }),

    /** For a file that has reached the server without waiting here. */
    recordUploaded: ({ uuid, title, pdfFilename, serverDocumentId, filesize = null }: SentFile) =>
      insert({
        uuid,
        title: title.slice(0, MAX_TITLE),
        pdf_filename: pdfFilename,
        pdf_cache_uri: "",
        filesize,
        state: "uploaded",
        server_document_id: serverDocumentId,
        last_opened_at: now(),
      }),

    /** The oldest first. */
    pending: () => select("WHERE state = 'pending' ORDER BY created_at, id"),

    async byId(id: number) {
      const [row = null] = await select("WHERE id = ?", [id]);
      return row;
    },

    /**
     * For whoever has waited for the server: a backup restored meanwhile may have given the row's number to another one.
     * 0 when the row is gone.
     */
    async idOf(uuid: string) {
      const [row] = await select("WHERE uuid = ?", [uuid]);
      return row?.id ?? 0;
    },

    /** What has not reached the server yet, the newest first. */
    forDisplay: () =>
      select("WHERE state IN ('pending', 'uploading', 'failed') ORDER BY created_at DESC, id DESC"),

    uploadedWithFiles: () =>
      select("WHERE state = 'uploaded' AND file_deleted = 0 AND saf_uri IS NOT NULL ORDER BY id"),

    async existsWithServerDocumentId(serverDocumentId: number) {
      const rows = await select("WHERE state = 'uploaded' AND server_document_id = ? LIMIT 1", [
        serverDocumentId,
      ]);
      return rows.length > 0;
    },

    /** Every row, the newest first; one with several scan sessions comes once for each. */
    async allForMyDocuments() {
      const db = await openDb();
      return db.getAllAsync<UploadRow & { has_session: 0 | 1 }>(
        `SELECT document_uploads.*, scan_sessions.id IS NOT NULL AS has_session
         FROM document_uploads LEFT JOIN scan_sessions ON document_upload_id = document_uploads.id
         ORDER BY document_uploads.created_at DESC, document_uploads.id DESC`,
      );
    },

    async sumFilesize() {
      const db = await openDb();
      const row = await db.getFirstAsync<{ sum: number }>(
        "SELECT COALESCE(SUM(filesize), 0) AS sum FROM document_uploads WHERE file_deleted = 0",
      );
      return row?.sum ?? 0;
    },

    markUploading: (id: number) => change(id, { state: "uploading" }),

    /** With the title that the server gave the document, if that is another. */
    markUploaded: (id: number, serverDocumentId: number | null, title?: string) =>
      change(id, {
        ...(title && { title: title.slice(0, MAX_TITLE) }),
        state: "uploaded",
        server_document_id: serverDocumentId,
        pdf_cache_uri: "",
        error: null,
        last_opened_at: now(),
      }),

    async markFailed(id: number, error: string) {
      const db = await openDb();
      await db.runAsync(
        `UPDATE document_uploads SET state = 'failed', error = ?, retry_count = retry_count + 1, updated_at = ?
         WHERE id = ?`,
        [error.slice(0, MAX_ERROR), now(), id],
      );
    },

    backToPending: (id: number) => change(id, { state: "pending", error: null }),

    async retryFailed() {
      const db = await openDb();
      await db.runAsync("UPDATE document_uploads SET state = 'pending', error = NULL WHERE state = 'failed'");
    },

    updateTitle: (id: number, title: string) => change(id, { title: cutTitle(title) }),

    /** Sends another file instead of one that has reached the server. Answers 0 when it has not. */
    requeueForReplace: (id: number, file: FileToSend) =>
      replaceFile(id, file, "'uploaded'", ", server_document_id = NULL, retry_count = 0"),

    /** Sends another file instead of one that waits. Answers 0 when it does not. */
    updatePayloadForUpload: (id: number, file: FileToSend) =>
      replaceFile(id, file, "'pending', 'failed'", ""),

    /**
     * For the rows that a killed process has left behind; those with the given uuids are really being sent. Answers the
     * rows: those with an error have failed.
     */
    async resetStaleUploading(uuidsBeingSent: string[] = []) {
      const db = await openDb();
      return db.getAllAsync<UploadRow>(
        `UPDATE document_uploads SET state = iif(error IS NULL, 'pending', 'failed'), updated_at = ?
         WHERE state = 'uploading' AND uuid NOT IN (SELECT value FROM json_each(?)) RETURNING *`,
        [now(), JSON.stringify(uuidsBeingSent)],
      );
    },

    /** After the document has got a new file. */
    updateFilesize: (id: number, filesize: number) => change(id, { filesize }),

    async touchLastOpened(id: number) {
      await updateRow(await openDb(), "document_uploads", id, { last_opened_at: now() });
    },

    markFileDeleted: (id: number) => change(id, { file_deleted: 1, saf_uri: null, filesize: 0 }),

    async deleteRow(id: number) {
      const db = await openDb();
      await db.runAsync("DELETE FROM document_uploads WHERE id = ?", [id]);
    },
  };
}

function cutTitle(title: string) {
  return title.trim().slice(0, MAX_TITLE);
}
