/*
 * Adds a table of received notifications, in which dedup_key refuses a second row for the same
 * key.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * The index on read_at holds unread rows only, so a query has to ask for read_at IS NULL to profit
 * from it.
 */
export const pushNotifications: Migration = {
  version: 18,
  sql: `
    CREATE TABLE IF NOT EXISTS push_notifications (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      dedup_key TEXT NOT NULL UNIQUE,
      push_id TEXT,
      group_name TEXT,
      category TEXT,
      title TEXT,
      message TEXT NOT NULL,
      dialog_id TEXT,
      document_id TEXT,
      conference_id TEXT,
      deeplink TEXT,
      created_at TEXT NOT NULL,
      read_at TEXT
    );
    CREATE INDEX IF NOT EXISTS idx_push_notifications_created ON push_notifications (created_at DESC);
    CREATE INDEX IF NOT EXISTS idx_push_notifications_unread ON push_notifications (read_at)
      WHERE read_at IS NULL;
  `,
};
