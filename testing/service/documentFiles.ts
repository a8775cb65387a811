import { randomUUID } from "node:crypto";
import { writeZipEntries } from "../../src/domain/services/zip/writeZipEntries.ts";
import { readZipEntries, readZipFile } from "../../src/domain/services/zip/zipEntries.ts";
import { addDocument, addVersion, type Document, record } from "./documents.ts";
import { find, type MemberCall, member, Refusal, Reply, type Routes } from "./Route.ts";

export type Archive = { jobId: string; userId: number; bytes: Buffer };

/** The files of documents: their versions, and archives of many. */
export const documentFileRoutes: Routes = {
  "POST /api/documents/:id/file": member((call) => {
    const document = documentOf(call);
    if (!call.file)
      throw new Refusal(422, [{ loc: ["body", "file"], msg: "Field required", type: "missing" }]);
    addVersion(document, call.file, "upload", call.user);
    document.jobs = [{ status: "pending" }];
    return record(document);
  }),

  "GET /api/documents/:id/download": member((call) => fileReply(documentOf(call).versions.at(-1))),

  "GET /api/documents/:id/versions": member((call) => {
    const { versions } = documentOf(call);
    const items = versions.map(({ bytes, type, ...version }) => ({
      ...version,
      is_current: version.file_version === versions.at(-1)?.file_version,
    }));
    return { items: items.reverse(), total: items.length };
  }),

  "GET /api/documents/:id/versions/:version/download": member((call) =>
    fileReply(versionOf(call, call.params.version)),
  ),

  "GET /api/documents/:id/versions/:from/diff/:to": member((call) => {
    const from = versionOf(call, call.params.from);
    const to = versionOf(call, call.params.to);
    const isText = from.type.startsWith("text/") && to.type.startsWith("text/");
    const lines = isText ? compare(from.bytes.toString(), to.bytes.toString()) : [];
    const count = (op: string) => lines.filter((line) => line.op === op).length;
    return {
      from_version: from.file_version,
      to_version: to.file_version,
      hunks: lines.length ? [{ header: "@@", lines }] : [],
      added: count("add"),
      removed: count("del"),
      truncated: false,
      unavailable_reason: isText ? null : "not_text",
    };
  }),

  "POST /api/documents/:id/restore": member((call) => {
    const document = documentOf(call);
    const { filename, type, bytes } = versionOf(call, String(call.body.version));
    addVersion(document, { filename, type, bytes }, "after_restore", call.user);
    return record(document);
  }),

  "POST /api/documents/:id/versions/undo-edits": member((call) => {
    // Only the assistant's rounds of edits can be undone, and nobody has asked it for any here.
    const refs = [call.body.refs].flat() as object[];
    documentOf(call);
    const skipped = refs.map((ref) => ({ ...ref, reason: "not_found" }));
    return { undone: [], skipped, new_version: null, reprocess: null };
  }),

  "DELETE /api/documents/:id/versions/:version": member((call) => {
    const { versions } = documentOf(call);
    const version = versionOf(call, call.params.version);
    if (version === versions.at(-1)) throw new Refusal(400, "Нельзя удалить версию текущего состояния");
    versions.splice(versions.indexOf(version), 1);
    return { deleted: version.file_version, remaining: versions.length };
  }),

  "POST /api/documents/export": member(({ group, user, body }) => {
    const ids = [body.document_ids].flat();
    const documents = group.documents.filter(({ id }) => ids.includes(id));
    const jobId = randomUUID();
    group.archives.push({ jobId, userId: user.id, bytes: archiveOfDocuments(documents) });
    return new Reply(202, { job_id: jobId, status: "pending" });
  }),

  "GET /api/documents/export/:jobId/status": member((call) => {
    const { jobId } = archiveOf(call);
    const download_url = `/g/${call.group.short_name}/api/documents/export/${jobId}/download`;
    return { status: "done", phase: null, progress: null, error: null, download_url };
  }),

  "GET /api/documents/export/:jobId/download": member(
    (call) => new Reply(200, archiveOf(call).bytes, { "Content-Type": "application/zip" }),
  ),

  "POST /api/documents/import-archive": member(({ group, user, file }) => {
    const files = file ? filesOf(file.bytes) : [];
    const ids = files.map(({ filename, bytes }) => {
      const title = filename.replace(/\.[^.]+$/, "");
      return addDocument(group, { title }, { filename, type: typeOf(filename), bytes }, user).id;
    });
    return { imported: ids.length, failed: 0, imported_ids: ids, errors: [] };
  }),
};

function documentOf({ group, params }: MemberCall) {
  return find(group.documents, params.id, "Document");
}

function versionOf(call: MemberCall, number: string | undefined) {
  const version = documentOf(call).versions.find(({ file_version }) => String(file_version) === number);
  if (!version) throw new Refusal(404, "Version not found");
  return version;
}

function archiveOf({ group, user, params }: MemberCall) {
  const archive = group.archives.find(({ jobId }) => jobId === params.jobId);
  if (!archive) throw new Refusal(404, "Export job not found");
  if (archive.userId !== user.id && !user.is_admin) throw new Refusal(403, "Access denied");
  return archive;
}

function fileReply(version: Document["versions"][number] | undefined) {
  if (!version) throw new Refusal(404, "File not found");
  return new Reply(200, version.bytes, {
    "Content-Type": version.type,
    "Content-Disposition": `attachment; filename*=UTF-8''${encodeURIComponent(version.filename)}`,
  });
}

function archiveOfDocuments(documents: Document[]) {
  const current = documents.flatMap(({ id, versions }) =>
    versions.slice(-1).map((version) => ({ id, version })),
  );
  // Two documents may have files of one name.
  return Buffer.from(
    writeZipEntries(
      current.map(({ id, version }) => ({ name: `${id}/${version.filename}`, data: version.bytes })),
    ),
  );
}

function filesOf(archive: Buffer) {
  const entries = readEntries(archive);
  return [...entries.keys()].flatMap((name) => {
    const data = readZipFile(archive, entries, name);
    return data ? [{ filename: name.split("/").at(-1) ?? name, bytes: Buffer.from(data) }] : [];
  });
}

function readEntries(archive: Buffer) {
  try {
    return readZipEntries(archive);
  } catch {
    throw new Refusal(400, "File is not a ZIP archive");
  }
}

function typeOf(filename: string) {
  return /\.(txt|md)$/i.test(filename) ? "text/plain" : "application/octet-stream";
}

/** Lines taken away, then lines added, between what both texts begin and end with. */
function compare(from: string, to: string) {
  const [old, now] = [from.split("\n"), to.split("\n")];
  let start = 0;
  while (start < old.length && start < now.length && old[start] === now[start]) start++;
  let end = 0;
  while (end < Math.min(old.length, now.length) - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  const removed = old.slice(start, old.length - end);
  const added = now.slice(start, now.length - end);
  return [
    ...removed.map((text, i) => ({ op: "del", text, old_lineno: start + i + 1, new_lineno: null })),
    ...added.map((text, i) => ({ op: "add", text, old_lineno: null, new_lineno: start + i + 1 })),
  ];
}
