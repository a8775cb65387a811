/*
 * Adds two tables of encrypted texts: one row for each short_name, and a single row of
 * preferences, as the check admits no id but 1.
 */
import type { Migration } from "../MigrationService.ts";

export const phaseCredsPrefsMirror: Migration = {
  version: 13,
  sql: `
    CREATE TABLE IF NOT EXISTS group_credentials_mirror (
      short_name TEXT PRIMARY KEY,
      encrypted_blob TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );

    CREATE TABLE IF NOT EXISTS preferences_mirror (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      encrypted_blob TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );
  `,
};
