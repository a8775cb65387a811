import type { Migration } from "../MigrationService.ts";

// Since every group has a database of its own, what the shared one held of them before is out of date.
export const sharedStaleGroupCleanup: Migration = {
  version: 11,
  sql: `
    DELETE FROM document_tags;
    DELETE FROM documents;
    DELETE FROM article_tags;
    DELETE FROM articles;
    DELETE FROM conference_tags;
    DELETE FROM conference_recordings;
    DELETE FROM conferences;
    DELETE FROM email_tags;
    DELETE FROM emails;
    DELETE FROM messages;
    DELETE FROM dialogs;
    DELETE FROM tag_parents;
    DELETE FROM tags;
    DELETE FROM entity_sync_map;
    DELETE FROM sync_log;
  `,
};
