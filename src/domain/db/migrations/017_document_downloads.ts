/*
 * Adds a table of downloaded documents, one row at most for each server_document_id.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * The default of downloaded_at is UTC written as "2026-03-01 09:00:00", without "T" or "Z".
 */
export const documentDownloads: Migration = {
  version: 17,
  sql: `
    CREATE TABLE IF NOT EXISTS document_downloads (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      server_document_id INTEGER NOT NULL UNIQUE,
      local_uri TEXT NOT NULL,
      filename TEXT NOT NULL,
      title TEXT,
      filesize INTEGER,
      downloaded_at TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP,
      opened_at TEXT
    );
    CREATE INDEX IF NOT EXISTS idx_document_downloads_opened ON document_downloads (opened_at DESC);
  `,
};
