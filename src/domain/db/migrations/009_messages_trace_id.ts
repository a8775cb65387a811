/*
 * Adds an indexed trace_id to messages; those stored before have null there.
 */
import type { Migration } from "../MigrationService.ts";

export const messagesTraceId: Migration = {
  version: 9,
  sql: `
    ALTER TABLE messages ADD COLUMN trace_id TEXT;
    CREATE INDEX IF NOT EXISTS idx_messages_trace_id ON messages (trace_id);
  `,
};
