/*
 * Keeps the documents of a group with their versions and jobs, and answers the requests to list,
 * change, process and trace them. A document comes in through `addDocument`, which stores its file
 * as the first version with `addVersion`; later files go through `addVersion` alone. The version
 * list holds the history, while file name, size and content on the document repeat the current
 * state. The status is not stored but worked out from the jobs and the index fields. Nothing here
 * runs the jobs: they are set, shown and cancelled.
 */
import { createHash, randomUUID } from "node:crypto";
import type { ServiceDocument } from "../../src/domain/services/client/documents.ts";
import type { DocumentVersion } from "../../src/domain/services/client/versions.ts";
import { decodeText } from "../../src/domain/utils/decodeText.ts";
import type { Edit } from "./edits.ts";
import { type Group, timeOfChange } from "./Group.ts";
import {
  admin,
  find,
  member,
  nextId,
  pageOf,
  Refusal,
  Reply,
  type Routes,
  text,
  type UploadedFile,
} from "./Route.ts";
import { linkTags, tagLinkRoutes, tagsOf } from "./tags.ts";
import type { User } from "./users.ts";

/**
 * The stored form of a version. Whether it is the current one is left out, because that follows
 * from its place in the list.
 */
export type Version = Omit<DocumentVersion, "is_current"> & {
  type: string;
  bytes: Buffer;
  /** What the service has read in the file; null for one that it cannot compare. */
  text: string | null;
  /** Of a round in which the assistant changed the text. */
  edits?: Edit[];
};

export type Document = ServiceDocument & {
  versions: Version[];
  /** Of the processing that the service does after every new file. */
  jobs: { status: "pending" | "running" | "failed" | "cancelled" }[];
};

type NewDocument = Partial<ServiceDocument> & { title: string };

/** Without `graph_indexed` it waits for its processing. */
export function addDocument(group: Group, fields: NewDocument, file: UploadedFile, author: User | null) {
  // One time serves as both creation and update time, and the first version takes it over from the
  // document. Given fields win over it.
  const now = timeOfChange(group);
  const document: Document = {
    id: nextId(group.documents),
    uuid: randomUUID(),
    description: null,
    content: null,
    filename: null,
    filepath: null,
    filesize: null,
    graph_indexed: false,
    graph_indexed_at: null,
    gav_indexed_at: null,
    graph_chunk_count: null,
    has_embedding: false,
    created: now,
    updated_at: now,
    versions: [],
    jobs: fields.graph_indexed ? [] : [{ status: "pending" }],
    ...fields,
  };
  group.documents.push(document);
  addVersion(document, file, "upload_original", author);
  // `addVersion` has just set the date to the clock's time, so the intended one is put back
  // afterwards. Without this line, documents created with an earlier date would look freshly
  // changed.
  document.updated_at = fields.updated_at ?? now;
  return document;
}

/**
 * Adds the file as the newest version and brings the document's own fields in line with it. It
 * leaves the jobs alone, so a caller that wants the file processed has to set them.
 */
export function addVersion(document: Document, file: UploadedFile, reason: string, author: User | null) {
  const version: Version = {
    file_version: (document.versions.at(-1)?.file_version ?? 0) + 1,
    reason,
    detail: null,
    filename: file.filename,
    filesize: file.bytes.length,
    content_hash: createHash("sha256").update(file.bytes).digest("hex"),
    created: document.versions.length ? new Date().toISOString() : document.created,
    actor: author && { id: author.id, name: author.name },
    actor_kind: "user",
    dialog_id: null,
    undoable: false,
    type: file.type,
    bytes: file.bytes,
    text: file.type.startsWith("text/") ? decodeText(file.bytes) : null,
  };
  document.versions.push(version);
  document.filename = file.filename;
  document.filepath = `uploads/${document.uuid}/${version.file_version}`;
  document.filesize = file.bytes.length;
  // A file that is not text leaves the earlier content in place, such as the content given at
  // upload. An empty text file does replace it, as "" is not null.
  if (version.text !== null) document.content = version.text;
  document.updated_at = new Date().toISOString();
  return version;
}

/** The pieces that the assistant finds. */
export const chunksOf = (text: string | null) => (text ?? "").split(/\n{2,}/);

/** What the service sends of a document. */
export function record({ versions, jobs, ...document }: Document): ServiceDocument {
  // Versions hold the raw bytes and jobs are sent separately by the list, so neither belongs in
  // the reply.
  return document;
}

/**
 * The order matters for a trace: on a failure the first step is shown as failed and the rest as
 * skipped. The durations add up to 78.2 seconds.
 */
const PIPELINE = [
  { step: "text_extraction", duration_seconds: 1.8 },
  { step: "chunking", duration_seconds: 0.4 },
  { step: "chunk_embedding", duration_seconds: 2 },
  { step: "entity_extraction", duration_seconds: 74 },
];

export const documentRoutes: Routes = {
  "GET /api/documents": member(({ group, query }) => {
    // An empty search is part of every title, so without one all documents are found.
    const part = (query.get("search") ?? "").toLowerCase();
    const statuses = query.get("status")?.split(",");
    const found = group.documents.filter(({ title }) => title.toLowerCase().includes(part));
    // Kept apart from `found`, because the total in the reply is taken before the status filter.
    const listed = found.filter((document) => !statuses || statuses.includes(statusOf(document)));
    const key = query.get("sort_by") ?? "created";
    // Descending unless "asc" is asked for, so by default the newest documents come first.
    const order = query.get("sort_order") === "asc" ? 1 : -1;
    const page = pageOf(
      listed.toSorted((a, b) => (sortValue(a, key) < sortValue(b, key) ? -order : order)),
      query,
    );
    // Just the documents of this page that have jobs get an entry, keyed by id. A missing id means
    // that nothing is waiting or running.
    const busy = page.items.filter(({ jobs }) => jobs.length);
    return {
      ...page,
      items: page.items.map(record),
      // Counts all documents of the search, whatever their status.
      total: found.length,
      processing_status: Object.fromEntries(busy.map(({ id, jobs }) => [id, jobs])),
    };
  }),

  "POST /api/documents": member(({ group, user, body, file }) => {
    const title = text(body, "title");
    if (!file) throw new Refusal(422, [{ loc: ["body", "file"], msg: "Field required", type: "missing" }]);
    // Titles are compared exactly, so "Plan" and "plan" can stand side by side. The check comes
    // before anything is stored.
    if (group.documents.some((document) => document.title === title)) {
      throw new Refusal(409, "Document with this title already exists", { code: "already_exists" });
    }
    const description = typeof body.description === "string" ? body.description : null;
    const content = typeof body.content === "string" ? body.content : null;
    const document = addDocument(group, { title, description, content }, file, user);
    // The links need the id of the document, so they follow its creation. A form with one tag may
    // send a single value, which is wrapped into a list.
    if (body.tag_ids) linkTags(group, "documents", document.id, [body.tag_ids].flat());
    return new Reply(201, record(document));
  }),

  "GET /api/documents/:id": member(({ group, params }) =>
    record(find(group.documents, params.id, "Document")),
  ),

  "PATCH /api/documents/:id": member(({ group, params, body }) => {
    const document = find(group.documents, params.id, "Document");
    // The date comes after the body and wins over one sent with it.
    return record(Object.assign(document, body, { updated_at: timeOfChange(group) }));
  }),

  "DELETE /api/documents/:id": member(({ group, params }) => {
    group.documents.splice(group.documents.indexOf(find(group.documents, params.id, "Document")), 1);
    return new Reply(204);
  }),

  "POST /api/documents/:id/reprocess": member(({ group, params }) =>
    process(find(group.documents, params.id, "Document")),
  ),

  "POST /api/documents/:id/fast-reprocess": member(({ group, params }) => {
    const document = find(group.documents, params.id, "Document");
    // This way of processing starts from the text already read, so neither null nor an empty text
    // will do.
    if (!document.content) throw new Refusal(422, "No cached text for this document");
    return process(document);
  }),

  "POST /api/documents/:id/auto-tag": member(({ group, params }) => {
    const document = find(group.documents, params.id, "Document");
    if (!document.graph_indexed) throw new Refusal(422, "Document is not graph-indexed yet");
    const known = tagsOf(group, "documents", document.id);
    // A tag fits when its name occurs anywhere in the content, in upper or lower case, also inside
    // a longer word: "art" fits "party". Tags that the document already has are left out, so the
    // reply names the new ones alone.
    const fitting = group.tags.filter(
      (tag) => !known.includes(tag) && document.content?.toLowerCase().includes(tag.name.toLowerCase()),
    );
    const ids = fitting.map(({ id }) => id);
    linkTags(group, "documents", document.id, ids);
    return { tag_ids: ids };
  }),

  "POST /api/admin/cancel-documents": admin(({ group, body }) => {
    const ids = [body.document_ids].flat();
    const stopped = group.documents.filter(({ id }) => ids.includes(id));
    // `splice(0)` empties each list and returns what was in it, so one call both cancels and
    // counts. Two documents with one job between them give 2 documents and 1 cancelled job.
    const jobs = stopped.flatMap((document) => document.jobs.splice(0));
    return { status: "ok", documents: stopped.length, jobs_cancelled: jobs.length, queue_items_cancelled: 0 };
  }),

  "GET /api/documents/:id/trace": member(({ group, params }) => {
    const document = find(group.documents, params.id, "Document");
    const { uuid, graph_indexed, graph_indexed_at, graph_error, updated_at } = document;
    // An error on an indexed document does not make it failed here. A document that is neither
    // indexed nor failed has no trace.
    const isFailed = Boolean(graph_error) && !graph_indexed;
    if (!graph_indexed_at && !isFailed) throw new Refusal(404, "No trace found");
    // On failure just the first step keeps its duration, so the total is 1.8 seconds instead of
    // 78.2. The error loses what stands before the first colon and space: "chunking: no memory"
    // becomes "no memory", and a text without a colon stays whole.
    const steps = PIPELINE.map((step, index) => {
      if (!isFailed) return { ...step, status: "success" };
      if (index > 0) return { ...step, status: "skipped", duration_seconds: 0 };
      // Before the colon stands the step.
      return { ...step, status: "failed", error: graph_error?.replace(/^.*?: /, "") };
    });
    const total_duration_seconds = steps.reduce((sum, step) => sum + step.duration_seconds, 0);
    const completed_at = graph_indexed_at ?? updated_at;
    // Worked out backwards from the end: the start lies as many seconds before it as the steps
    // take together.
    const started_at = new Date(Date.parse(completed_at) - total_duration_seconds * 1000).toISOString();
    return { trace_id: uuid, steps, total_duration_seconds, started_at, completed_at };
  }),

  "GET /api/documents/:id/extracted-text": member(({ group, params }) => {
    const { content } = find(group.documents, params.id, "Document");
    // Null and empty text both count as having no source.
    return { text: content, source: content ? "content" : "none" };
  }),

  "GET /api/feed": member(({ group, query }) => {
    const part = (query.get("search") ?? "").toLowerCase();
    const type = query.get("type") ?? "all";
    const key = query.get("sort_by") === "title" ? "title" : "created";
    const order = query.get("sort_order") === "asc" ? 1 : -1;
    // Brings three kinds of rows into one shape, so that they can be filtered and sorted together.
    // An article has its content stand in as the description, and descriptions are cut to 200
    // characters. Paging comes last, so a page is cut from the merged list.
    const items = [
      ...group.documents.map((row) => ({ ...row, content_type: "document" })),
      ...group.articles.map((row) => ({ ...row, description: row.content, content_type: "article" })),
      ...group.conferences.map((row) => ({ ...row, content_type: "conference" })),
    ]
      .filter((item) => type === "all" || item.content_type === type)
      .filter(({ title }) => title.toLowerCase().includes(part))
      .sort((a, b) => (a[key] < b[key] ? -order : order))
      .map(({ id, uuid, title, description, content_type, created }) => ({
        id,
        uuid,
        title,
        description: description?.slice(0, 200) ?? null,
        content_type,
        created,
      }));
    return pageOf(items, query);
  }),

  ...tagLinkRoutes("documents"),
};

/**
 * The order of the tests is the rule. Open jobs outweigh the index fields, so an indexed document
 * that is processed again shows as pending; failed and cancelled jobs fall through. Without jobs
 * an error comes first, then the index, then the embedding.
 */
function statusOf({ jobs, graph_error, graph_indexed, gav_indexed_at, has_embedding }: Document) {
  if (jobs.some(({ status }) => status === "running")) return "processing";
  if (jobs.some(({ status }) => status === "pending")) return "pending";
  if (graph_error) return "failed";
  if (graph_indexed) return gav_indexed_at ? "processed" : "waiting_for_gav";
  return has_embedding ? "embedding_only" : "pending";
}

/**
 * Keys not named here sort by creation date. Missing sizes count as 0 and missing dates as "", so
 * these documents stand at the low end.
 */
function sortValue(document: Document, key: string) {
  if (key === "title") return document.title;
  if (key === "filesize") return document.filesize ?? 0;
  return key === "processing_status_at" ? (document.graph_indexed_at ?? "") : document.created;
}

function process(document: Document) {
  // Replaces earlier jobs instead of adding to them, so repeated calls leave one. The index fields
  // stay and show again once the job is gone.
  document.jobs = [{ status: "pending" }];
  return { status: "queued", document_id: document.id };
}
