/*
 * Creates the contact book and the call history: organizations, contacts, phones and calls, the
 * links among the first three, and call recordings. Rows are tied together by integer ids with
 * foreign keys, while each row also has a required, unique uuid. The three link tables are alike:
 * each allows a pair of ids once and has an index for either direction. The statements have no IF
 * NOT EXISTS, so they count on schema_version to keep them from running twice.
 * JsonToSqliteMigrator fills most of these tables and depends on their column names.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * An id left null is assigned by SQLite. The references have no ON DELETE action, so with foreign
 * keys on, a phone cannot be deleted while a link points to it; links must go first. Setting
 * deleted_at leaves the row in place, and its uuid remains taken. The sync_state here knows
 * 'synced', 'pending' and 'dirty', a different set from the tables of later versions, and a row
 * inserted without one counts as 'synced'. A recording may lack a call, as call_log_id accepts
 * null. Databases that have seen version 1 do not run this text again, so a change of the schema
 * needs a new version.
 */
export const initial: Migration = {
  version: 1,
  sql: `
    CREATE TABLE organizations (
      id INTEGER PRIMARY KEY,
      uuid TEXT NOT NULL UNIQUE,
      name TEXT NOT NULL,
      inn TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced' CHECK (sync_state IN ('synced', 'pending', 'dirty')),
      owner_user_id INTEGER
    );
    CREATE INDEX idx_organizations_uuid ON organizations (uuid);
    CREATE INDEX idx_organizations_sync_state ON organizations (sync_state);
    CREATE INDEX idx_organizations_deleted_at ON organizations (deleted_at);

    CREATE TABLE contacts (
      id INTEGER PRIMARY KEY,
      uuid TEXT NOT NULL UNIQUE,
      name TEXT NOT NULL,
      position TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced' CHECK (sync_state IN ('synced', 'pending', 'dirty')),
      owner_user_id INTEGER
    );
    CREATE INDEX idx_contacts_uuid ON contacts (uuid);
    CREATE INDEX idx_contacts_sync_state ON contacts (sync_state);

    CREATE TABLE phones (
      id INTEGER PRIMARY KEY,
      uuid TEXT NOT NULL UNIQUE,
      phone_number TEXT NOT NULL,
      normalized_number TEXT NOT NULL,
      is_active INTEGER NOT NULL DEFAULT 1,
      metadata TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced' CHECK (sync_state IN ('synced', 'pending', 'dirty')),
      owner_user_id INTEGER
    );
    CREATE INDEX idx_phones_uuid ON phones (uuid);
    CREATE INDEX idx_phones_normalized ON phones (normalized_number);

    CREATE TABLE call_logs (
      id INTEGER PRIMARY KEY,
      uuid TEXT NOT NULL UNIQUE,
      phoneNumber TEXT,
      date TEXT,
      startTime TEXT,
      endTime TEXT,
      duration TEXT,
      type TEXT,
      initiator TEXT,
      status TEXT,
      rawTimestamp INTEGER,
      rawDuration INTEGER,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced' CHECK (sync_state IN ('synced', 'pending', 'dirty')),
      owner_user_id INTEGER,
      device_id TEXT
    );
    CREATE INDEX idx_call_logs_uuid ON call_logs (uuid);
    CREATE INDEX idx_call_logs_rawTimestamp ON call_logs (rawTimestamp);
    CREATE INDEX idx_call_logs_phoneNumber ON call_logs (phoneNumber);

    CREATE TABLE organization_phones (
      id INTEGER PRIMARY KEY,
      uuid TEXT NOT NULL UNIQUE,
      organization_id INTEGER NOT NULL REFERENCES organizations(id),
      phone_id INTEGER NOT NULL REFERENCES phones(id),
      created_at TEXT NOT NULL,
      sync_state TEXT NOT NULL DEFAULT 'synced' CHECK (sync_state IN ('synced', 'pending', 'dirty'))
    );
    CREATE INDEX idx_org_phones_org ON organization_phones (organization_id);
    CREATE INDEX idx_org_phones_phone ON organization_phones (phone_id);
    CREATE UNIQUE INDEX idx_org_phones_pair ON organization_phones (organization_id, phone_id);

    CREATE TABLE contact_phones (
      id INTEGER PRIMARY KEY,
      uuid TEXT NOT NULL UNIQUE,
      contact_id INTEGER NOT NULL REFERENCES contacts(id),
      phone_id INTEGER NOT NULL REFERENCES phones(id),
      created_at TEXT NOT NULL,
      sync_state TEXT NOT NULL DEFAULT 'synced' CHECK (sync_state IN ('synced', 'pending', 'dirty'))
    );
    CREATE INDEX idx_contact_phones_contact ON contact_phones (contact_id);
    CREATE INDEX idx_contact_phones_phone ON contact_phones (phone_id);
    CREATE UNIQUE INDEX idx_contact_phones_pair ON contact_phones (contact_id, phone_id);

    CREATE TABLE contact_organizations (
      id INTEGER PRIMARY KEY,
      uuid TEXT NOT NULL UNIQUE,
      contact_id INTEGER NOT NULL REFERENCES contacts(id),
      organization_id INTEGER NOT NULL REFERENCES organizations(id),
      created_at TEXT NOT NULL,
      sync_state TEXT NOT NULL DEFAULT 'synced' CHECK (sync_state IN ('synced', 'pending', 'dirty'))
    );
    CREATE INDEX idx_contact_org_contact ON contact_organizations (contact_id);
    CREATE INDEX idx_contact_org_org ON contact_organizations (organization_id);
    CREATE UNIQUE INDEX idx_contact_org_pair ON contact_organizations (contact_id, organization_id);

    CREATE TABLE call_recordings (
      id INTEGER PRIMARY KEY,
      uuid TEXT NOT NULL UNIQUE,
      call_log_id INTEGER REFERENCES call_logs(id),
      file_path TEXT,
      remote_url TEXT,
      duration_seconds INTEGER,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );
  `,
};
