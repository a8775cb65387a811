/*
 * Adds the table of documents and the table that ties them to tags. A document has a local id from
 * the start and keeps the server's uuid and id beside it, while sync_state says whether a change
 * or a deletion is still to be sent. The tags hang on the local id.
 */
import type { Migration } from "../MigrationService.ts";

/**
 * SQLite lets a UNIQUE column hold many nulls, so documents without a uuid don't clash. The links
 * have no foreign key: removing a document doesn't remove them. The primary key refuses the same
 * tag twice.
 */
export const phase2Documents: Migration = {
  version: 5,
  sql: `
    CREATE TABLE documents (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      uuid TEXT UNIQUE,
      server_id INTEGER,
      title TEXT NOT NULL,
      description TEXT,
      content TEXT,
      filename TEXT,
      filepath TEXT,
      filesize INTEGER,
      graph_indexed INTEGER NOT NULL DEFAULT 0 CHECK (graph_indexed IN (0, 1)),
      graph_indexed_at TEXT,
      graph_chunk_count INTEGER,
      has_embedding INTEGER NOT NULL DEFAULT 0 CHECK (has_embedding IN (0, 1)),
      local_file_uri TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      deleted_at TEXT,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete', 'conflict'))
    );
    CREATE INDEX idx_documents_sync_state ON documents (sync_state);
    CREATE INDEX idx_documents_server_id ON documents (server_id);
    CREATE INDEX idx_documents_uuid ON documents (uuid);
    CREATE INDEX idx_documents_deleted_at ON documents (deleted_at);
    CREATE INDEX idx_documents_graph_indexed ON documents (graph_indexed);

    CREATE TABLE document_tags (
      document_id INTEGER NOT NULL,
      tag_id INTEGER NOT NULL,
      sync_state TEXT NOT NULL DEFAULT 'synced'
        CHECK (sync_state IN ('synced', 'pending_push', 'pending_delete')),
      PRIMARY KEY (document_id, tag_id)
    );
    CREATE INDEX idx_document_tags_document ON document_tags (document_id);
    CREATE INDEX idx_document_tags_tag ON document_tags (tag_id);
    CREATE INDEX idx_document_tags_sync_state ON document_tags (sync_state);
  `,
};
