/*
 * Adds notify_on_start after version 22, whose copy doesn't name it.
 */
import type { Migration } from "../MigrationService.ts";

export const conferenceNotifyOnStart: Migration = {
  version: 23,
  sql: `
    ALTER TABLE conferences ADD COLUMN notify_on_start INTEGER;
  `,
};
