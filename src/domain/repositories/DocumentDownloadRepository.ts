import type { OpenDb } from "../db/OpenDb.ts";

export type DocumentDownloadRow = {
  server_document_id: number;
  local_uri: string;
  filename: string;
  title: string | null;
  filesize: number | null;
  downloaded_at: string;
  opened_at: string | null;
};

/** The documents that an earlier version of the application has opened on this computer; nothing adds to them. */
export class DocumentDownloadRepository {
  readonly #openDb: OpenDb;

  constructor(openDb: OpenDb) {
    this.#openDb = openDb;
  }

  /** The one that was opened last comes first. */
  async allForDisplay() {
    const db = await this.#openDb();
    return db.getAllAsync<DocumentDownloadRow>(
      `SELECT server_document_id, local_uri, filename, title, filesize, downloaded_at, opened_at
       FROM document_downloads ORDER BY COALESCE(opened_at, downloaded_at) DESC`,
    );
  }
}
