/*
 * Adds edited to messages; without a default, earlier rows have null.
 */
import type { Migration } from "../MigrationService.ts";

export const messagesEdited: Migration = {
  version: 20,
  sql: `
    ALTER TABLE messages ADD COLUMN edited INTEGER;
  `,
};
