/*
 * Creates the articles and their links to tags, with the same kind of sync columns as the tags of
 * version 2.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * An article inserted with only a title and dates becomes a 'draft' with access 'link' and counts
 * as 'synced'. A link between an article and a tag can wait for a push or a deletion, but unlike
 * an article it has no 'conflict' state. Neither id is a foreign key, so links may be written
 * before the rows they name.
 */
export const phase1bArticles: Migration = {
  version: 3,
  sql: `
    CREATE TABLE articles (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT UNIQUE,
      server_id INTEGER,
      title TEXT NOT NULL,
      description TEXT,
      status TEXT NOT NULL DEFAULT 'draft' CHECK (status IN ('draft', 'published', 'archived')),
      access_level TEXT NOT NULL DEFAULT 'link'
        CHECK (access_level IN ('link', 'public', 'group_members', 'invitation_only')),
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete', 'conflict'))
    );
    CREATE INDEX idx_articles_sync_state ON articles (sync_state);
    CREATE INDEX idx_articles_server_id ON articles (server_id);
    CREATE INDEX idx_articles_uuid ON articles (uuid);
    CREATE INDEX idx_articles_deleted_at ON articles (deleted_at);

    CREATE TABLE article_tags (
      article_id INTEGER NOT NULL,
      tag_id INTEGER NOT NULL,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete')),
      PRIMARY KEY (article_id, tag_id)
    );
    CREATE INDEX idx_article_tags_article ON article_tags (article_id);
    CREATE INDEX idx_article_tags_tag ON article_tags (tag_id);
    CREATE INDEX idx_article_tags_sync_state ON article_tags (sync_state);
  `,
};
