/*
 * Adds stats to messages as text, null in earlier rows.
 */
import type { Migration } from "../MigrationService.ts";

export const messagesStats: Migration = {
  version: 16,
  sql: `
    ALTER TABLE messages ADD COLUMN stats TEXT;
  `,
};
