/*
 * Adds the tables of dialogs and of their messages. A message points to its dialog twice, by the
 * local id, which is a foreign key, and by the uuid, which is plain text that nothing compares
 * with the dialog.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * A dialog may lack a uuid, but a message can't be stored without dialog_uuid. SQLite follows ON
 * DELETE CASCADE only while foreign keys are switched on for the connection. The check on mode
 * holds until version 8, which builds the table anew without it.
 */
export const phase2DialogsMessages: Migration = {
  version: 7,
  sql: `
    CREATE TABLE dialogs (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT UNIQUE,
      server_id INTEGER,
      user_id INTEGER,
      title TEXT,
      mode TEXT NOT NULL DEFAULT 'graph_rag' CHECK (mode IN ('rag', 'graph_rag', 'direct')),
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
    CREATE INDEX idx_dialogs_sync_state ON dialogs (sync_state);
    CREATE INDEX idx_dialogs_server_id ON dialogs (server_id);
    CREATE INDEX idx_dialogs_uuid ON dialogs (uuid);
    CREATE INDEX idx_dialogs_deleted_at ON dialogs (deleted_at);

    CREATE TABLE messages (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT UNIQUE,
      server_id INTEGER,
      dialog_id INTEGER NOT NULL REFERENCES dialogs(id) ON DELETE CASCADE,
      dialog_uuid TEXT NOT NULL,
      role TEXT NOT NULL CHECK (role IN ('user', 'assistant', 'system')),
      content TEXT NOT NULL,
      created_at TEXT NOT NULL,
      sync_state TEXT NOT NULL DEFAULT 'synced'
    );
    CREATE INDEX idx_messages_dialog ON messages (dialog_id);
    CREATE INDEX idx_messages_dialog_uuid ON messages (dialog_uuid);
    CREATE INDEX idx_messages_created_at ON messages (created_at);
    CREATE INDEX idx_messages_server_id ON messages (server_id);
    CREATE INDEX idx_messages_uuid ON messages (uuid);
  `,
};
