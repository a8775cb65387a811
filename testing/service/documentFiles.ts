/*
 * Serves the files behind documents: upload, download, history, comparison and restoring of
 * versions, and the export and import of archives. New content is added through `addVersion` at
 * the end of the list, and the last version is the current one. An export is packed at once and
 * kept in the group, where the status and download routes find it by its job id. Import reads the
 * layout that `fullArchive` writes, so the two must change together.
 */
import { randomUUID } from "node:crypto";
import type { UndoEditRef } from "../../src/domain/services/client/versions.ts";
import { readZipBuffer } from "../../src/domain/services/zip/unzip.ts";
import { writeZipEntries } from "../../src/domain/services/zip/writeZipEntries.ts";
import { MANIFEST } from "../../src/domain/utils/exportArchive.ts";
import { compareTexts } from "./compareTexts.ts";
import { addDocument, addVersion, type Document, record } from "./documents.ts";
import { editAnchors, undoEdits } from "./edits.ts";
import { find, type MemberCall, member, Refusal, Reply, type Routes } from "./Route.ts";

export type Archive = { jobId: string; userId: number; bytes: Buffer };

/** The files of documents: their versions, and archives of many. */
export const documentFileRoutes: Routes = {
  "POST /api/documents/:id/file": member((call) => {
    const document = documentOf(call);
    if (!call.file)
      throw new Refusal(422, [{ loc: ["body", "file"], msg: "Field required", type: "missing" }]);
    addVersion(document, call.file, "after_reupload", call.user);
    // The new file needs processing again. Earlier jobs are dropped, and the document shows as
    // pending.
    document.jobs = [{ status: "pending" }];
    return record(document);
  }),

  "GET /api/documents/:id/download": member((call) => fileReply(documentOf(call).versions.at(-1))),

  "GET /api/documents/:id/versions": member((call) => {
    const { versions } = documentOf(call);
    // Takes out the file's bytes and text, which would make the history heavy. The last stored
    // version is marked as current, and the reply turns the order round so that the newest comes
    // first.
    const items = versions.map(({ bytes, type, text, edits, ...version }) => ({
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
    // Null means a file that was not read as text. An empty text file has "" and can be compared,
    // so the test must be for null and not for an empty value.
    const isComparable = from.text !== null && to.text !== null;
    const changes = compareTexts(from.text ?? "", to.text ?? "");
    return {
      from_version: from.file_version,
      to_version: to.file_version,
      ...(isComparable ? changes : { hunks: [], added: 0, removed: 0 }),
      truncated: false,
      unavailable_reason: isComparable ? null : "not_text",
      edit_anchors: editAnchors(from, to),
    };
  }),

  "POST /api/documents/:id/restore": member((call) => {
    const document = documentOf(call);
    const earlier = versionOf(call, String(call.body.version));
    // History grows and is not wound back: restoring version 1 of three makes version 4 with the
    // bytes, name and type of version 1.
    const version = addVersion(document, earlier, "after_restore", call.user);
    version.detail = { restored_to_version: earlier.file_version };
    return record(document);
  }),

  "POST /api/documents/:id/versions/undo-edits": member((call) =>
    undoEdits(documentOf(call), [call.body.refs].flat() as UndoEditRef[], call.user),
  ),

  "DELETE /api/documents/:id/versions/:version": member((call) => {
    const { versions } = documentOf(call);
    const version = versionOf(call, call.params.version);
    // The document's own file name, size and content describe the last version, so that one has to
    // stay. It also carries the highest number, from which the next is counted: after deleting 2
    // of 1, 2 and 3, the next is still 4.
    if (version === versions.at(-1)) throw new Refusal(400, "Нельзя удалить версию текущего состояния");
    versions.splice(versions.indexOf(version), 1);
    return { deleted: version.file_version, remaining: versions.length };
  }),

  "POST /api/documents/export": member(({ group, user, body }) => {
    // Takes a single id as well as a list. Ids without a document are passed over.
    const ids = [body.document_ids].flat();
    const documents = group.documents.filter(({ id }) => ids.includes(id));
    const jobId = randomUUID();
    // The archive is packed before the reply, although the reply says pending. It holds the
    // documents as they are now, and later changes do not reach it.
    const bytes = body.mode === "docs" ? archiveOfFiles(documents) : fullArchive(documents);
    group.archives.push({ jobId, userId: user.id, bytes });
    return new Reply(202, { job_id: jobId, status: "pending" });
  }),

  "GET /api/documents/export/:jobId/status": member((call) => {
    const { jobId } = archiveOf(call);
    const download_url = `/g/${call.group.short_name}/api/documents/export/${jobId}/download`;
    // There is no waiting: an archive that can be found is complete.
    return { status: "done", phase: null, progress: null, error: null, download_url };
  }),

  "GET /api/documents/export/:jobId/download": member(
    (call) => new Reply(200, archiveOf(call).bytes, { "Content-Type": "application/zip" }),
  ),

  "POST /api/documents/import-archive": member(({ group, user, file }) => {
    const entries = unzip(file?.bytes ?? Buffer.alloc(0));
    // Picks the inner archives by name, such as `doc_12.zip`, and leaves the outer manifest aside.
    // The number in the name is not reused; each document gets a new id in this group.
    const ids = [...entries]
      .filter(([name]) => /^doc_\d+\.zip$/.test(name))
      .map(([, archive]) => {
        const parts = unzip(archive);
        const { title } = JSON.parse(Buffer.from(parts.get(MANIFEST) ?? "{}").toString());
        // The first entry under `files/` is the document's file, and what follows that prefix is
        // its name: `files/a.txt` gives `a.txt`.
        const [path = "", bytes = ""] = [...parts].find(([name]) => name.startsWith("files/")) ?? [];
        const filename = path.slice("files/".length);
        // The archive holds no media type, so it is worked out from the name again.
        const upload = { filename, type: typeOf(filename), bytes: Buffer.from(bytes) };
        return addDocument(group, { title }, upload, user).id;
      });
    return { imported: ids.length, failed: 0, imported_ids: ids, errors: [] };
  }),
};

function documentOf({ group, params }: MemberCall) {
  return find(group.documents, params.id, "Document");
}

function versionOf(call: MemberCall, number: string | undefined) {
  // Compared as text, as the number comes from the path: "2" finds version 2, but "02" finds none.
  const version = documentOf(call).versions.find(({ file_version }) => String(file_version) === number);
  if (!version) throw new Refusal(404, "Version not found");
  return version;
}

function archiveOf({ group, user, params }: MemberCall) {
  const archive = group.archives.find(({ jobId }) => jobId === params.jobId);
  if (!archive) throw new Refusal(404, "Export job not found");
  // An export belongs to the user who asked for it; admins may fetch it too.
  if (archive.userId !== user.id && !user.is_admin) throw new Refusal(403, "Access denied");
  return archive;
}

function fileReply(version: Document["versions"][number] | undefined) {
  // The current version is taken with `at(-1)`, which gives undefined for an empty list, so that
  // case ends here as a 404.
  if (!version) throw new Refusal(404, "File not found");
  return new Reply(200, version.bytes, {
    "Content-Type": version.type,
    "Content-Disposition": `attachment; filename*=UTF-8''${encodeURIComponent(version.filename)}`,
  });
}

/** What another group can read back. */
function fullArchive(documents: Document[]) {
  // `slice(-1)` takes the current version, and a document without versions adds no entry. The
  // names use the document id, so equal titles or file names do not collide.
  const entries = documents.flatMap(({ id, title, versions }) =>
    versions.slice(-1).map(({ filename, bytes }) => ({
      name: `doc_${id}.zip`,
      data: writeZipEntries([
        { name: MANIFEST, data: JSON.stringify({ title }) },
        { name: `files/${filename}`, data: bytes },
      ]),
    })),
  );
  const manifest = { name: MANIFEST, data: JSON.stringify({ documents: entries.map(({ name }) => name) }) };
  return Buffer.from(writeZipEntries([manifest, ...entries]));
}

/** What people can read. Two documents may have files of one name. */
function archiveOfFiles(documents: Document[]) {
  const current = documents.flatMap(({ versions }) => versions.slice(-1));
  return Buffer.from(
    writeZipEntries(current.map(({ filename, bytes }) => ({ name: filename, data: bytes }))),
  );
}

function unzip(archive: Uint8Array) {
  // Whatever the reader throws becomes a 400, so a bad upload counts as the caller's mistake.
  // Inner archives of an import pass through here too.
  try {
    return readZipBuffer(archive);
  } catch {
    throw new Refusal(400, "File is not a ZIP archive");
  }
}

/**
 * The ending decides, in upper or lower case. A text type also makes `addVersion` read the
 * content, so files with other endings cannot be compared.
 */
export function typeOf(filename: string) {
  return /\.(txt|md|csv)$/i.test(filename) ? "text/plain" : "application/octet-stream";
}
