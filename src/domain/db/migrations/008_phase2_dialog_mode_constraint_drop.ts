import type { Migration } from "../MigrationService.ts";

// The engine cannot take a check off a column, so the table is built anew.
export const phase2DialogModeConstraintDrop: Migration = {
  version: 8,
  sql: `
    CREATE TABLE dialogs_new (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT UNIQUE,
      server_id INTEGER,
      user_id INTEGER,
      title TEXT,
      mode TEXT NOT NULL DEFAULT 'agent_pattern',
      graph_mode TEXT,
      access_level TEXT NOT NULL DEFAULT 'group_members'
        CHECK (access_level IN ('link', 'public', 'group_members', 'invitation_only')),
      share_link_hash TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete', 'conflict'))
    );

    INSERT INTO dialogs_new (
      id, uuid, server_id, user_id, title, mode, graph_mode,
      access_level, share_link_hash, created_at, updated_at, deleted_at, sync_state
    )
    SELECT
      id, uuid, server_id, user_id, title,
      CASE mode WHEN 'graph_rag' THEN 'agent_pattern' WHEN 'rag' THEN 'agent_llm' ELSE mode END,
      graph_mode, access_level, share_link_hash, created_at, updated_at, deleted_at, sync_state
    FROM dialogs;

    DROP TABLE dialogs;
    ALTER TABLE dialogs_new RENAME TO dialogs;
    CREATE INDEX IF NOT EXISTS idx_dialogs_sync_state ON dialogs (sync_state);
    CREATE INDEX IF NOT EXISTS idx_dialogs_server_id ON dialogs (server_id);
    CREATE INDEX IF NOT EXISTS idx_dialogs_uuid ON dialogs (uuid);
    CREATE INDEX IF NOT EXISTS idx_dialogs_deleted_at ON dialogs (deleted_at);
  `,
};
