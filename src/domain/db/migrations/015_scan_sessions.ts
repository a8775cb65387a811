/*
 * Adds scan sessions and their pages, where a page belongs to a session by session_id.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * No foreign key ties the tables, so deleting a session leaves its pages. Nor does anything keep
 * page_no unique within a session.
 */
export const scanSessions: Migration = {
  version: 15,
  sql: `
    CREATE TABLE IF NOT EXISTS scan_sessions (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT NOT NULL,
      title TEXT NOT NULL,
      document_upload_id INTEGER,
      pdf_uri TEXT,
      created_at TEXT NOT NULL
    );

    CREATE TABLE IF NOT EXISTS scan_pages (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      session_id INTEGER NOT NULL,
      page_no INTEGER NOT NULL,
      image_uri TEXT NOT NULL,
      ocr_text TEXT,
      ocr_lines TEXT,
      width INTEGER,
      height INTEGER,
      added_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_scan_pages_session ON scan_pages (session_id);
    CREATE INDEX IF NOT EXISTS idx_scan_sessions_upload ON scan_sessions (document_upload_id);
  `,
};
