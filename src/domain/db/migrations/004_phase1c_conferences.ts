/*
 * Creates the conferences, their links to tags and their recordings. A recording must name a local
 * conference, while the id of the conference on the server may be absent.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * A conference given only a title and dates becomes 'persistent', 'possible', 'upcoming' and
 * 'link'. The status has no CHECK, so any text is stored, whereas another recording_mode is
 * refused until a later version widens the list; SQLite cannot alter a CHECK in place, so that
 * takes a rebuilt table. Conference ids use AUTOINCREMENT and are not given out again after a
 * deletion, which matters because recordings and tag links hold them without a foreign key.
 * Recordings have a plain primary key, and the caller may supply the id.
 */
export const phase1cConferences: Migration = {
  version: 4,
  sql: `
    CREATE TABLE conferences (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT UNIQUE,
      server_id INTEGER,
      title TEXT NOT NULL,
      description TEXT,
      conference_type TEXT NOT NULL DEFAULT 'persistent'
        CHECK (conference_type IN ('persistent', 'scheduled')),
      bbb_server_id INTEGER,
      recording_mode TEXT NOT NULL DEFAULT 'possible' CHECK (recording_mode IN ('possible', 'off')),
      status TEXT NOT NULL DEFAULT 'upcoming',
      access_level TEXT NOT NULL DEFAULT 'link'
        CHECK (access_level IN ('link', 'public', 'group_members', 'invitation_only')),
      scheduled_at TEXT,
      duration_minutes INTEGER,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete', 'conflict'))
    );
    CREATE INDEX idx_conferences_sync_state ON conferences (sync_state);
    CREATE INDEX idx_conferences_server_id ON conferences (server_id);
    CREATE INDEX idx_conferences_uuid ON conferences (uuid);
    CREATE INDEX idx_conferences_status ON conferences (status);
    CREATE INDEX idx_conferences_deleted_at ON conferences (deleted_at);

    CREATE TABLE conference_tags (
      conference_id INTEGER NOT NULL,
      tag_id INTEGER NOT NULL,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete')),
      PRIMARY KEY (conference_id, tag_id)
    );
    CREATE INDEX idx_conference_tags_conference ON conference_tags (conference_id);
    CREATE INDEX idx_conference_tags_tag ON conference_tags (tag_id);
    CREATE INDEX idx_conference_tags_sync_state ON conference_tags (sync_state);

    CREATE TABLE conference_recordings (
      id INTEGER PRIMARY KEY,
      server_conference_id INTEGER,
      local_conference_id INTEGER NOT NULL,
      bbb_record_id TEXT,
      state TEXT,
      started_at TEXT,
      ended_at TEXT,
      duration_seconds INTEGER,
      playback_url TEXT,
      participants_count INTEGER,
      updated_at TEXT
    );
    CREATE INDEX idx_recordings_local_conf ON conference_recordings (local_conference_id);
    CREATE INDEX idx_recordings_server_conf ON conference_recordings (server_conference_id);
    CREATE INDEX idx_recordings_bbb_id ON conference_recordings (bbb_record_id);
  `,
};
