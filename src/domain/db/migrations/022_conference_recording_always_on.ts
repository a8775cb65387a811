import type { Migration } from "../MigrationService.ts";

// The engine cannot widen the check of a column, so the table is built anew.
export const conferenceRecordingAlwaysOn: Migration = {
  version: 22,
  sql: `
    CREATE TABLE conferences_new (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT UNIQUE,
      server_id INTEGER,
      title TEXT NOT NULL,
      description TEXT,
      conference_type TEXT NOT NULL DEFAULT 'persistent'
        CHECK (conference_type IN ('persistent', 'scheduled')),
      bbb_server_id INTEGER,
      recording_mode TEXT NOT NULL DEFAULT 'possible' CHECK (recording_mode IN ('possible', 'always_on', 'off')),
      status TEXT NOT NULL DEFAULT 'upcoming',
      access_level TEXT NOT NULL DEFAULT 'link'
        CHECK (access_level IN ('link', 'public', 'group_members', 'invitation_only')),
      scheduled_at TEXT,
      duration_minutes INTEGER,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete', 'conflict')),
      guest_link_hash TEXT,
      moderator_link_hash TEXT,
      moderator_ids TEXT,
      recurrence_rule TEXT,
      max_participants INTEGER,
      welcome_message TEXT,
      guest_password TEXT,
      watcher_ids TEXT,
      moderators_info TEXT,
      watchers_info TEXT
    );

    INSERT INTO conferences_new (
      id, uuid, server_id, title, description, conference_type, bbb_server_id, recording_mode, status,
      access_level, scheduled_at, duration_minutes, created_at, updated_at, deleted_at, sync_state,
      guest_link_hash, moderator_link_hash, moderator_ids, recurrence_rule, max_participants,
      welcome_message, guest_password, watcher_ids, moderators_info, watchers_info
    )
    SELECT
      id, uuid, server_id, title, description, conference_type, bbb_server_id, recording_mode, status,
      access_level, scheduled_at, duration_minutes, created_at, updated_at, deleted_at, sync_state,
      guest_link_hash, moderator_link_hash, moderator_ids, recurrence_rule, max_participants,
      welcome_message, guest_password, watcher_ids, moderators_info, watchers_info
    FROM conferences;

    DROP TABLE conferences;
    ALTER TABLE conferences_new RENAME TO conferences;
    CREATE INDEX IF NOT EXISTS idx_conferences_sync_state ON conferences (sync_state);
    CREATE INDEX IF NOT EXISTS idx_conferences_server_id ON conferences (server_id);
    CREATE INDEX IF NOT EXISTS idx_conferences_uuid ON conferences (uuid);
    CREATE INDEX IF NOT EXISTS idx_conferences_status ON conferences (status);
    CREATE INDEX IF NOT EXISTS idx_conferences_deleted_at ON conferences (deleted_at);
  `,
};
