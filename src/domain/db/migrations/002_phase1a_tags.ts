/*
 * Creates the tags with their hierarchy, a map from local ids to server ids, and a log of sync
 * runs that limits its own size. A tag may have several parents, since the key of tag_parents is
 * the pair.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * After each insert the trigger sorts the log by created_at, newest first, skips 500 rows and
 * deletes the rest; LIMIT -1 means no limit, which SQLite needs in order to accept OFFSET. The
 * dates must share one text format, because they are compared as text. The uuid of a tag may be
 * null, and UNIQUE lets many nulls stand side by side. Links carry no foreign keys, so deleting a
 * tag leaves its rows in tag_parents.
 */
export const phase1aTags: Migration = {
  version: 2,
  sql: `
    CREATE TABLE tags (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT UNIQUE,
      server_id INTEGER,
      name TEXT NOT NULL,
      description TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete', 'conflict'))
    );
    CREATE INDEX idx_tags_sync_state ON tags (sync_state);
    CREATE INDEX idx_tags_server_id ON tags (server_id);
    CREATE INDEX idx_tags_uuid ON tags (uuid);
    CREATE INDEX idx_tags_deleted_at ON tags (deleted_at);

    CREATE TABLE tag_parents (
      tag_id INTEGER NOT NULL,
      parent_tag_id INTEGER NOT NULL,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete')),
      PRIMARY KEY (tag_id, parent_tag_id)
    );
    CREATE INDEX idx_tag_parents_tag ON tag_parents (tag_id);
    CREATE INDEX idx_tag_parents_parent ON tag_parents (parent_tag_id);
    CREATE INDEX idx_tag_parents_sync_state ON tag_parents (sync_state);

    CREATE TABLE entity_sync_map (
      entity_type TEXT NOT NULL,
      local_id INTEGER NOT NULL,
      server_id INTEGER NOT NULL,
      uuid TEXT,
      last_synced_at TEXT NOT NULL,
      PRIMARY KEY (entity_type, local_id)
    );
    CREATE INDEX idx_entity_sync_map_server ON entity_sync_map (entity_type, server_id);
    CREATE UNIQUE INDEX idx_entity_sync_map_uuid ON entity_sync_map (entity_type, uuid);

    CREATE TABLE sync_log (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      entity TEXT NOT NULL,
      direction TEXT NOT NULL CHECK (direction IN ('pull', 'push')),
      count INTEGER,
      status TEXT NOT NULL CHECK (status IN ('ok', 'error', 'partial')),
      error TEXT,
      created_at TEXT NOT NULL
    );
    CREATE INDEX idx_sync_log_created ON sync_log (created_at);

    CREATE TRIGGER sync_log_cap_after_insert AFTER INSERT ON sync_log
    BEGIN
      DELETE FROM sync_log WHERE id IN (
        SELECT id FROM sync_log ORDER BY created_at DESC LIMIT -1 OFFSET 500
      );
    END;
  `,
};
