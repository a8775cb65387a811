import type { Migration } from "../MigrationService.ts";

// Of equal messages the one that the server knows stays, else the oldest.
export const messagesDedupCleanup: Migration = {
  version: 10,
  sql: `
    DELETE FROM messages WHERE id IN (
      SELECT id FROM (
        SELECT id, ROW_NUMBER() OVER (
          PARTITION BY dialog_id, role, content ORDER BY uuid IS NULL, id
        ) AS place
        FROM messages
      )
      WHERE place > 1
    );
  `,
};
