/*
 * Adds the table of emails and the table that ties them to tags, with the same columns for syncing
 * in both: new rows count as synced unless the writer says otherwise. Only an email can be in
 * conflict; a link to a tag can't.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * A check passes on null, so unsubscribed has three states: 0, 1 and not known, while invalid and
 * test are 0 unless set. The index on title is not unique, so two emails may share one.
 */
export const phase2Emails: Migration = {
  version: 6,
  sql: `
    CREATE TABLE emails (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT UNIQUE,
      server_id INTEGER,
      title TEXT NOT NULL,
      invalid INTEGER NOT NULL DEFAULT 0 CHECK (invalid IN (0, 1)),
      unsubscribed INTEGER CHECK (unsubscribed IN (0, 1)),
      test INTEGER NOT NULL DEFAULT 0 CHECK (test IN (0, 1)),
      company_name TEXT,
      source TEXT,
      weight INTEGER NOT NULL DEFAULT 0,
      description TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete', 'conflict'))
    );
    CREATE INDEX idx_emails_sync_state ON emails (sync_state);
    CREATE INDEX idx_emails_server_id ON emails (server_id);
    CREATE INDEX idx_emails_uuid ON emails (uuid);
    CREATE INDEX idx_emails_deleted_at ON emails (deleted_at);
    CREATE INDEX idx_emails_title ON emails (title);

    CREATE TABLE email_tags (
      email_id INTEGER NOT NULL,
      tag_id INTEGER NOT NULL,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete')),
      PRIMARY KEY (email_id, tag_id)
    );
    CREATE INDEX idx_email_tags_email ON email_tags (email_id);
    CREATE INDEX idx_email_tags_tag ON email_tags (tag_id);
    CREATE INDEX idx_email_tags_sync_state ON email_tags (sync_state);
  `,
};
