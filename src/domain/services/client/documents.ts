/*
 * Turns calls about a group's documents and its feed into requests through the one request
 * function handed in. Option names in camel case become the snake case keys of the server, and
 * lists get their paging defaults here. Calls that check an argument are async, so a refusal comes
 * back as a rejected promise before a request is made. Processing calls only start work; its
 * progress is read afterwards from processing_status in the document list or from the trace.
 */
import type { Request } from "./groupRequests.ts";
import { type PageQuery, requestList, type ServicePage } from "./lists.ts";
import { path, withQuery } from "./paths.ts";
import { requireArgument } from "./requireArgument.ts";
import type { ServiceTag } from "./tags.ts";

type Id = number | string;

export type ServiceDocument = {
  id: number;
  uuid: string;
  title: string;
  description: string | null;
  content: string | null;
  filename: string | null;
  filepath: string | null;
  filesize: number | null;
  graph_indexed: boolean;
  graph_indexed_at: string | null;
  /** Null while the last stage of the study by the assistant is due. */
  gav_indexed_at: string | null;
  graph_chunk_count: number | null;
  has_embedding: boolean;
  graph_error?: string | null;
  created: string;
  updated_at: string;
};

export type DocumentPage = ServicePage<ServiceDocument> & {
  /** By server id; only documents that have jobs. */
  processing_status?: Record<string, { status: string }[]>;
};

export type DocumentQuery = PageQuery & {
  /** One status, or several joined by commas. */
  status?: string;
  /**
   * Left unset, the key is missing from the address and the order is up to the server.
   */
  sortBy?: "title" | "created" | "filesize" | "processing_status_at";
  sortOrder?: "asc" | "desc";
};

export type ExtractedText = {
  /** Null when there is none yet. */
  text: string | null;
  source: "sidecar" | "content" | "file" | "none";
};

export type DocumentTrace = {
  trace_id: string;
  steps: {
    step: string;
    status: "success" | "failed" | "skipped";
    duration_seconds: number;
    /**
     * An error text can stand here or inside details; both are optional, so a reader has to look
     * in both places.
     */
    error?: string;
    details?: { error?: string } & Record<string, unknown>;
  }[];
  total_duration_seconds: number;
  started_at: string;
  completed_at: string;
};

export type CancelReport = {
  status: string;
  documents: number;
  jobs_cancelled: number;
  queue_items_cancelled: number;
};

export type FeedItem = {
  id: number;
  uuid: string;
  title: string;
  description: string | null;
  content_type: "document" | "article" | "conference";
  created: string;
};

export type FeedQuery = PageQuery & {
  type?: "all" | FeedItem["content_type"];
  sortBy?: "created" | "title";
  sortOrder?: "asc" | "desc";
};

/**
 * A missing field is not sent at all, while null is sent as a value, as when a description is
 * emptied.
 */
type DocumentFields = { title?: string; description?: string | null; content?: string | null };

export function documentCalls(request: Request) {
  return {
    listDocuments: (query: DocumentQuery = {}) => {
      const { page = 1, limit = 50, search, status, sortBy, sortOrder } = query;
      // Unset values stay undefined and are left out of the address, so only page and limit are
      // sent on every call.
      const keys = { page, limit, search, status, sort_by: sortBy, sort_order: sortOrder };
      return requestList<DocumentPage>(request, withQuery("/api/documents", keys));
    },

    getDocument: (id: Id) => request<ServiceDocument>("GET", path`/api/documents/${id}`),

    async updateDocument(id: Id, { title, description, content }: DocumentFields) {
      requireArgument(id, "serverId");
      // Picks the three editable fields by name, so anything else on the object passed in, such as
      // a whole ServiceDocument, is not sent.
      const body = { title, description, content };
      return await request<ServiceDocument>("PATCH", path`/api/documents/${id}`, { body });
    },

    deleteDocument: (id: Id) => request<unknown>("DELETE", path`/api/documents/${id}`),

    // The default limit is 100, twice that of documents; a document with more tags needs further
    // pages.
    getDocumentTags: (id: Id, { page = 1, limit = 100 }: { page?: number; limit?: number } = {}) =>
      requestList<ServicePage<ServiceTag>>(
        request,
        withQuery(path`/api/documents/${id}/tags`, { page, limit }),
      ),

    async addDocumentTags(id: Id, tagIds: number[]) {
      // Checks the length, because an empty array is itself truthy; the ?. makes a missing list
      // fail the same check instead of raising a TypeError.
      requireArgument(tagIds?.length, "tag_ids[]");
      return await request<unknown>("POST", path`/api/documents/${id}/tags`, { body: { tag_ids: tagIds } });
    },

    removeDocumentTag: (id: Id, tagId: Id) =>
      request<unknown>("DELETE", path`/api/documents/${id}/tags/${tagId}`),

    reprocessDocument: (id: Id) => request<unknown>("POST", path`/api/documents/${id}/reprocess`),

    /** Without recognising the text again; status 422 when the server no longer has it. */
    fastReprocessDocument: (id: Id) => request<unknown>("POST", path`/api/documents/${id}/fast-reprocess`),

    /** Replaces the earlier automatic tags; status 422 while the document is not in the graph. */
    autoTagDocument: (id: Id) => request<unknown>("POST", path`/api/documents/${id}/auto-tag`),

    /** For administrators. */
    cancelDocumentsProcessing: (ids: Id | Id[]) => {
      // Takes one id or a list, and drops what is not a number: ["2", "x"] becomes [2, NaN] and
      // then [2].
      const documentIds = [ids].flat().map(Number).filter(Number.isFinite);
      const body = { document_ids: documentIds };
      return request<CancelReport>("POST", "/api/admin/cancel-documents", { body });
    },

    /** Status 404 when the document has not been processed since traces are kept. */
    getDocumentTrace: (id: Id) => request<DocumentTrace>("GET", path`/api/documents/${id}/trace`),

    async getDocumentExtractedText(id: Id) {
      requireArgument(id, "serverId");
      return await request<ExtractedText>("GET", path`/api/documents/${id}/extracted-text`);
    },

    /** What is new in the group: documents, articles and conferences in one list. */
    getFeed: (query: FeedQuery = {}) => {
      // Unlike in listDocuments, type and sorting have defaults and are written into every
      // address; only search may be missing.
      const { type = "all", search, sortBy = "created", sortOrder = "desc", page = 1, limit = 30 } = query;
      const keys = { type, sort_by: sortBy, sort_order: sortOrder, page, limit, search };
      return request<ServicePage<FeedItem>>("GET", withQuery("/api/feed", keys));
    },
  };
}
