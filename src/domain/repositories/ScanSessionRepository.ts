/*
 * Records from which page images a document was put together, and finds them again by its upload
 * or by its id on the server. Sessions and pages lie in two tables; the way to the server leads
 * through document_uploads, so a session without an upload is not found by a server id. Lookups
 * that bring pages along share newestWhere, and deletions of sessions share deleteWhere, each
 * taking an SQL condition with one placeholder. Nothing is cached between calls: each one that
 * needs the database asks openDb for it.
 */
import type { SQLiteValue } from "../../platform/SQLite.ts";
import { insertRow } from "../db/insertRow.ts";
import type { OpenDb } from "../db/OpenDb.ts";
import { updateRow } from "../db/updateRow.ts";
import type { OcrLine } from "../utils/ocrLine.ts";
import type { UploadRow } from "./DocumentUploadRepository.ts";

export type ScanSession = {
  id: number;
  uuid: string;
  title: string;
  /**
   * Null for a session that was recorded without an upload.
   */
  document_upload_id: number | null;
  pdf_uri: string | null;
  created_at: string;
};

export type ScanPage = {
  id: number;
  session_id: number;
  /** From 1; nothing keeps two pages of a session from having one number. */
  page_no: number;
  /** The photo of the page, or the PDF that it came from. */
  image_uri: string;
  ocr_text: string | null;
  /**
   * The table holds these as JSON text. Null also stands for stored text that cannot be read as a
   * list.
   */
  ocr_lines: OcrLine[] | null;
  width: number | null;
  height: number | null;
  added_at: string;
};

/** A session with the upload that its document was sent by. */
export type ScanSessionInfo = {
  /**
   * The joined fields are null when the session has no upload row.
   */
  session: ScanSession & {
    server_document_id: number | null;
    upload_state: UploadRow["state"] | null;
    pdf_cache_uri: string | null;
    /** The length of the document's file when the session was recorded. */
    filesize: number | null;
  };
  pages: ScanPage[];
};

export type NewScanPage = {
  imageUri: string;
  ocrText?: string | null;
  ocrLines?: OcrLine[] | null;
  width?: number | null;
  height?: number | null;
};

type NewSession = { uuid: string; title: string; documentUploadId?: number | null; pdfUri?: string | null };

/**
 * Follows from the object that the function returns, so a method added there is part of the type
 * at once.
 */
export type ScanSessionRepository = ReturnType<typeof createScanSessionRepository>;

/** From which photos and pages the documents of the group were put together here. */
export function createScanSessionRepository(openDb: OpenDb) {
  const now = () => new Date().toISOString();

  async function createSession({ uuid, title, documentUploadId = null, pdfUri = null }: NewSession) {
    const { lastInsertRowId } = await insertRow(await openDb(), "scan_sessions", {
      uuid,
      title,
      document_upload_id: documentUploadId,
      pdf_uri: pdfUri,
      created_at: now(),
    });
    return lastInsertRowId;
  }

  // Empty text and a width or height of 0 are stored as null. An empty list of lines is kept as
  // "[]", and so stays distinct from no list. The page number is taken as given, without a look at
  // the numbers already in use.
  async function addPage(sessionId: number, pageNo: number, page: NewScanPage) {
    const { lastInsertRowId } = await insertRow(await openDb(), "scan_pages", {
      session_id: sessionId,
      page_no: pageNo,
      image_uri: page.imageUri,
      ocr_text: page.ocrText || null,
      ocr_lines: page.ocrLines ? JSON.stringify(page.ocrLines) : null,
      width: page.width || null,
      height: page.height || null,
      added_at: now(),
    });
    return lastInsertRowId;
  }

  // The condition goes into the SQL as it stands, so it must be a fixed text with one placeholder,
  // never user input. It is read against both joined tables, where a bare "id" would be ambiguous.
  // The LEFT JOIN keeps a session whose upload row is missing. Of several matches the highest
  // session id wins.
  async function newestWhere(condition: string, id: number): Promise<ScanSessionInfo | null> {
    const db = await openDb();
    const session = await db.getFirstAsync<ScanSessionInfo["session"]>(
      `SELECT scan_sessions.*, server_document_id, state AS upload_state, pdf_cache_uri, filesize
       FROM scan_sessions LEFT JOIN document_uploads ON document_uploads.id = document_upload_id
       WHERE ${condition} ORDER BY scan_sessions.id DESC LIMIT 1`,
      [id],
    );
    if (!session) return null;
    // Page numbers may repeat, so the id settles the order of equal ones.
    const pages = await db.getAllAsync<Omit<ScanPage, "ocr_lines"> & { ocr_lines: string | null }>(
      "SELECT * FROM scan_pages WHERE session_id = ? ORDER BY page_no, id",
      [session.id],
    );
    return { session, pages: pages.map((page) => ({ ...page, ocr_lines: parseLines(page.ocr_lines) })) };
  }

  // Here the condition is read against scan_sessions alone, so columns of other tables need a
  // subquery. It occurs once in each statement, and so the one parameter is bound anew for both.
  async function deleteWhere(condition: string, parameter: SQLiteValue) {
    const db = await openDb();
    await db.withTransactionAsync(async () => {
      const sessions = `SELECT id FROM scan_sessions WHERE ${condition}`;
      // Pages go first, because they are found through their sessions; after the second statement
      // nothing would tell which ones to remove. The transaction keeps a failure from leaving
      // sessions without their pages.
      await db.runAsync(`DELETE FROM scan_pages WHERE session_id IN (${sessions})`, [parameter]);
      await db.runAsync(`DELETE FROM scan_sessions WHERE ${condition}`, [parameter]);
    });
  }

  return {
    createSession,
    addPage,

    async create({ pages, ...session }: NewSession & { pages: NewScanPage[] }) {
      const id = await createSession(session);
      // Numbers follow the place in the list, so three pages become 1, 2 and 3. Waiting for each
      // insert lets the rows be written in that same order.
      for (const [index, page] of pages.entries()) await addPage(id, index + 1, page);
      return id;
    },

    /** The newest session of an upload. */
    getForUpload: (uploadId: number) => newestWhere("document_upload_id = ?", uploadId),

    async forServerDocument(serverDocumentId: number | null) {
      // Null and 0 answer null without opening the database.
      return serverDocumentId ? newestWhere("server_document_id = ?", serverDocumentId) : null;
    },

    // Gives the bare session row, without pages or upload fields; getForUpload picks the same
    // session with both.
    async getSessionByUpload(uploadId: number | null) {
      if (!uploadId) return null;
      const db = await openDb();
      return db.getFirstAsync<ScanSession>(
        "SELECT * FROM scan_sessions WHERE document_upload_id = ? ORDER BY id DESC LIMIT 1",
        [uploadId],
      );
    },

    /** Numbers the pages anew, in the order of their ids. */
    async reorderPages(sessionId: number, orderedIds: number[]) {
      // The key that json_each gives is the place in the array from 0, so [7, 3] makes page 7
      // number 1 and page 3 number 2. Values that are not integers are filtered out before
      // counting and leave no gap. Pages missing from the list keep their old number, which may
      // then equal a new one. The check of session_id leaves pages of other sessions alone even
      // when their ids are passed.
      const db = await openDb();
      await db.runAsync(
        `UPDATE scan_pages SET page_no = wanted.key + 1 FROM json_each(?) AS wanted
         WHERE scan_pages.id = wanted.value AND session_id = ?`,
        [JSON.stringify(orderedIds.filter(Number.isInteger)), sessionId],
      );
    },

    /** The other pages keep their numbers. Answers how many were removed. */
    async deletePage(pageId: number) {
      const db = await openDb();
      // Removing page 2 of 3 leaves 1 and 3, which still sort correctly. An unknown id answers 0.
      const { changes } = await db.runAsync("DELETE FROM scan_pages WHERE id = ?", [pageId]);
      return changes;
    },

    // Takes all sessions of the upload, older ones included, though getForUpload shows just the
    // newest.
    deleteForUpload: (uploadId: number) => deleteWhere("document_upload_id = ?", uploadId),

    /** Those whose document the server lists no longer, unless it was sent since then. */
    deleteOfGoneDocuments: ({ sentBefore }: { sentBefore: string }) =>
      deleteWhere(
        `document_upload_id IN (
           SELECT id FROM document_uploads WHERE state = 'uploaded' AND updated_at < ?
             AND server_document_id NOT IN (SELECT server_id FROM documents WHERE server_id IS NOT NULL)
         )`,
        sentBefore,
      ),

    // Moves all sessions of the old upload at once. Sessions that the new upload already has stay,
    // and lookups go on choosing the highest session id among them all.
    async relinkUpload(oldUploadId: number, newUploadId: number) {
      const db = await openDb();
      await db.runAsync("UPDATE scan_sessions SET document_upload_id = ? WHERE document_upload_id = ?", [
        newUploadId,
        oldUploadId,
      ]);
    },

    async updatePdfUri(sessionId: number, pdf_uri: string | null) {
      await updateRow(await openDb(), "scan_sessions", sessionId, { pdf_uri });
    },

    /** The files behind the pages of all sessions; some are the user's own. */
    async pictures() {
      const db = await openDb();
      // A file appears once for each page that names it, so the list may hold duplicates.
      const rows = await db.getAllAsync<{ image_uri: string }>("SELECT image_uri FROM scan_pages");
      return rows.map(({ image_uri }) => image_uri);
    },

    /** How many pages each session has whose document is on the server. */
    async uploadedForDisplay() {
      const db = await openDb();
      // The inner join leaves out sessions without an upload. An upload with two sessions gives
      // two rows, in the order of the session ids, and a session without pages counts 0.
      return db.getAllAsync<{ serverId: number; uploadId: number; pages: number }>(
        `SELECT server_document_id AS serverId, document_uploads.id AS uploadId,
           (SELECT COUNT(*) FROM scan_pages WHERE session_id = scan_sessions.id) AS pages
         FROM scan_sessions JOIN document_uploads ON document_uploads.id = document_upload_id
         WHERE server_document_id IS NOT NULL ORDER BY scan_sessions.id`,
      );
    },
  };
}

/**
 * A missing value is parsed as the JSON null and, not being a list, comes back as null. Broken
 * JSON gives null too, so one bad page does not stop its session from loading. The elements of a
 * list are not checked.
 */
function parseLines(json: string | null): OcrLine[] | null {
  try {
    const lines: unknown = JSON.parse(json ?? "null");
    return Array.isArray(lines) ? lines : null;
  } catch {
    return null;
  }
}
