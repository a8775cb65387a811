/*
 * Adds sources to messages as text, null in earlier rows.
 */
import type { Migration } from "../MigrationService.ts";

export const messagesSources: Migration = {
  version: 12,
  sql: `
    ALTER TABLE messages ADD COLUMN sources TEXT;
  `,
};
