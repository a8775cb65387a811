/*
 * Adds a table of uploads with their state, retries and last error, and the time of the last
 * opening to documents.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * A column can't be added with IF NOT EXISTS, so a second run would fail at documents. The uuid of
 * an upload is not unique here, unlike that of a document.
 */
export const documentScans: Migration = {
  version: 14,
  sql: `
    CREATE TABLE IF NOT EXISTS document_uploads (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT NOT NULL,
      title TEXT NOT NULL,
      description TEXT,
      pdf_filename TEXT NOT NULL,
      pdf_cache_uri TEXT NOT NULL,
      saf_uri TEXT,
      ocr_text TEXT,
      pages INTEGER NOT NULL DEFAULT 0,
      filesize INTEGER,
      state TEXT NOT NULL DEFAULT 'pending'
        CHECK (state IN ('pending', 'uploading', 'uploaded', 'failed')),
      file_deleted INTEGER NOT NULL DEFAULT 0 CHECK (file_deleted IN (0, 1)),
      last_opened_at TEXT,
      server_document_id INTEGER,
      retry_count INTEGER NOT NULL DEFAULT 0,
      error TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_document_uploads_state ON document_uploads (state);

    ALTER TABLE documents ADD COLUMN last_opened_at TEXT;
  `,
};
