import type { SQLiteDatabase, SQLiteParameters } from "../../platform/SQLite.ts";
import type { OpenDb } from "../db/OpenDb.ts";
import { selectByIds } from "../db/selectByIds.ts";
import { updateRow } from "../db/updateRow.ts";
import { inRussian } from "../utils/inRussian.ts";
import { localSearch } from "../utils/localSearch.ts";
import { type ServerRow, type SyncedRow, syncedRows } from "./syncedRows.ts";
import { tagLinks } from "./tagLinks.ts";

export type DocumentRow = SyncedRow & {
  title: string;
  description: string | null;
  /** The text of the document. */
  content: string | null;
  filename: string | null;
  /** Where the server keeps the file. */
  filepath: string | null;
  filesize: number | null;
  graph_indexed: 0 | 1;
  graph_indexed_at: string | null;
  graph_chunk_count: number | null;
  has_embedding: 0 | 1;
  /** Where a copy of the file lies on this computer. */
  local_file_uri: string | null;
  last_opened_at: string | null;
};

/** The texts of a whole group would hold up every window for seconds. */
export type ListedDocument = Omit<DocumentRow, "content">;

const LISTED_COLUMNS = `id, uuid, server_id, title, description, filename, filepath, filesize, graph_indexed,
  graph_indexed_at, graph_chunk_count, has_embedding, local_file_uri, created_at, updated_at, deleted_at, sync_state,
  last_opened_at`;

const IDS_BEING_DELETED = "SELECT id FROM documents WHERE sync_state = 'pending_delete'";

/** What the indexer of the server has made of a document; it changes without a new `updated_at`. */
type IndexState = {
  graph_indexed?: boolean | null;
  graph_indexed_at?: string | null;
  graph_chunk_count?: number | null;
  has_embedding?: boolean | null;
};

type ServerDocument = ServerRow &
  IndexState &
  Partial<Pick<DocumentRow, "title" | "description" | "content" | "filename" | "filepath" | "filesize">>;

type NewDocument = Pick<DocumentRow, "title"> & Partial<Pick<DocumentRow, "description" | "content">>;

export type DocumentRepository = ReturnType<typeof createDocumentRepository>;

/** The documents of the current group and their tags. */
export function createDocumentRepository(openDb: OpenDb) {
  const rows = syncedRows<DocumentRow, ServerDocument>(openDb, {
    name: "documents",
    rowName: "Document",
    fields: ["title", "description", "content"],
    fromServer: (document) => ({
      // One that is missing is no text of a colleague. The table refuses a new document without it.
      title: document.title ?? undefined,
      description: document.description ?? null,
      content: document.content ?? null,
      filename: document.filename ?? null,
      filepath: document.filepath ?? null,
      filesize: document.filesize ?? null,
      ...indexColumns(document),
    }),
    dependents: [["document_tags", "document_id"]],
  });
  const links = tagLinks(openDb, { name: "document_tags", owner: "document_id" });

  async function getAll() {
    const db = await openDb();
    return db.getAllAsync<ListedDocument>(
      `SELECT ${LISTED_COLUMNS} FROM documents WHERE sync_state <> 'pending_delete' ORDER BY updated_at DESC`,
    );
  }

  async function getByIds(ids: number[]) {
    const table = { columns: LISTED_COLUMNS, table: "documents" };
    return selectByIds<ListedDocument>(await openDb(), table, ids);
  }

  /** In titles, descriptions and file names; the newest first, but with a limit those that fit best. */
  async function searchIds(query: string, { limit = Number.POSITIVE_INFINITY } = {}) {
    const db = await openDb();
    // An index has all of this; the rows themselves lie behind the texts of the documents.
    const texts = await db.getAllAsync<Pick<DocumentRow, "id" | "title" | "description" | "filename">>(
      `SELECT id, title, description, filename FROM documents
       WHERE id NOT IN (${IDS_BEING_DELETED}) ORDER BY updated_at DESC`,
    );
    return localSearch(texts, query, ["title", "description", "filename"], limit).map(({ id }) => id);
  }

  return {
    ...rows,
    ...links,

    /** The newest first. */
    getAll,

    /** Of the same documents in the same order, read from indexes alone. */
    async getIds() {
      return idsOf(
        await openDb(),
        `SELECT id FROM documents WHERE id NOT IN (${IDS_BEING_DELETED}) ORDER BY updated_at DESC`,
      );
    },

    async getIdsByTitle() {
      const db = await openDb();
      const titles = await db.getAllAsync<Pick<DocumentRow, "id" | "title">>(
        `SELECT id, title FROM documents WHERE id NOT IN (${IDS_BEING_DELETED})`,
      );
      return titles.sort((a, b) => inRussian.compare(a.title, b.title)).map(({ id }) => id);
    },

    /** In the order of the server's ids; those that are not here are left out. */
    async getIdsByServerIds(serverIds: number[]) {
      return idsOf(
        await openDb(),
        `SELECT documents.id FROM json_each(?) AS wanted JOIN documents ON server_id = wanted.value
         WHERE documents.id NOT IN (${IDS_BEING_DELETED}) ORDER BY wanted.key`,
        [JSON.stringify(serverIds)],
      );
    },

    getByIds,

    async hasTitle(title: string) {
      const db = await openDb();
      return (await db.getFirstAsync("SELECT 1 FROM documents WHERE title = ?", [title])) !== null;
    },

    async getTitleOfFile({ filename, filesize }: { filename: string; filesize: number }) {
      const db = await openDb();
      const document = await db.getFirstAsync<Pick<DocumentRow, "title">>(
        // An index has the names; the rows themselves lie behind the texts of the documents.
        "SELECT title FROM documents WHERE id IN (SELECT id FROM documents WHERE filename = ?) AND filesize = ?",
        [filename, filesize],
      );
      return document?.title ?? null;
    },

    searchIds,

    search: async (query: string, { limit = 50 } = {}) => getByIds(await searchIds(query, { limit })),

    create: ({ title, description = null, content = null }: NewDocument) =>
      rows.insertPending({ title, description, content }),

    /** For a document whose text is newer here. */
    async updateServerControlledFields(id: number, document: ServerDocument) {
      const { filepath, filesize } = document;
      const file = { ...(filepath != null && { filepath }), ...(filesize != null && { filesize }) };
      await updateRow(await openDb(), "documents", id, { ...indexColumns(document), ...file });
    },

    async deleteByServerId(serverId: number) {
      const db = await openDb();
      const ids = await idsOf(db, "SELECT id FROM documents WHERE server_id = ?", [serverId]);
      for (const id of ids) await rows.hardDelete(id);
    },

    async setLocalFileUri(id: number, local_file_uri: string | null) {
      await updateRow(await openDb(), "documents", id, { local_file_uri });
    },

    async getLocalFileUri(id: number) {
      const document = await rows.getById(id);
      return document?.local_file_uri ?? null;
    },

    async getDocumentIdsForTag(tagId: number) {
      return idsOf(
        await openDb(),
        "SELECT document_id AS id FROM document_tags WHERE tag_id = ? AND sync_state <> 'pending_delete'",
        [tagId],
      );
    },

    /** Makes the links those of the server; what the user has not sent yet stays. */
    async reconcileDocumentTags(documentId: number, tagIds: number[]) {
      const db = await openDb();
      const parameters = [documentId, JSON.stringify(tagIds)];
      await db.withTransactionAsync(async () => {
        await db.runAsync(
          `INSERT INTO document_tags (document_id, tag_id, sync_state)
           SELECT ?1, value, 'synced' FROM json_each(?2) WHERE true
           ON CONFLICT DO UPDATE SET sync_state = 'synced' WHERE sync_state = 'pending_push'`,
          parameters,
        );
        await db.runAsync(
          `DELETE FROM document_tags WHERE document_id = ?1 AND sync_state = 'synced'
           AND tag_id NOT IN (SELECT value FROM json_each(?2))`,
          parameters,
        );
      });
    },
  };
}

async function idsOf(db: SQLiteDatabase, sql: string, parameters: SQLiteParameters = []) {
  const found = await db.getAllAsync<{ id: number }>(sql, parameters);
  return found.map(({ id }) => id);
}

function indexColumns(state: IndexState) {
  return {
    graph_indexed: Boolean(state.graph_indexed),
    graph_indexed_at: state.graph_indexed_at ?? null,
    graph_chunk_count: state.graph_chunk_count ?? null,
    has_embedding: Boolean(state.has_embedding),
  };
}
