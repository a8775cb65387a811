/*
 * Adds further fields to conferences, all null in the rows that exist. Version 22 copies them by
 * name into a new table, so they have to be there before it.
 */
import type { Migration } from "../MigrationService.ts";

export const conferenceExtendedFields: Migration = {
  version: 21,
  sql: `
    ALTER TABLE conferences ADD COLUMN recurrence_rule TEXT;
    ALTER TABLE conferences ADD COLUMN max_participants INTEGER;
    ALTER TABLE conferences ADD COLUMN welcome_message TEXT;
    ALTER TABLE conferences ADD COLUMN guest_password TEXT;
    ALTER TABLE conferences ADD COLUMN watcher_ids TEXT;
    ALTER TABLE conferences ADD COLUMN moderators_info TEXT;
    ALTER TABLE conferences ADD COLUMN watchers_info TEXT;
  `,
};
