/*
 * Adds link hashes and moderator_ids to conferences; the ids are a JSON list in text.
 */
import type { Migration } from "../MigrationService.ts";

export const conferenceGuestLinks: Migration = {
  version: 19,
  sql: `
    ALTER TABLE conferences ADD COLUMN guest_link_hash TEXT;
    ALTER TABLE conferences ADD COLUMN moderator_link_hash TEXT;
    ALTER TABLE conferences ADD COLUMN moderator_ids TEXT;
  `,
};
