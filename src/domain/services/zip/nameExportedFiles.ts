import { extname, posix } from "node:path";
import { ensureUniqueFilename, sanitizeDocumentFilename } from "../../utils/documentFilename.ts";
import { documentFormatOf } from "../../utils/documentFormat.ts";
import { isDocumentEntry, MANIFEST } from "../../utils/exportArchive.ts";
import { withoutMarksAndGaps } from "../../utils/withoutMarksAndGaps.ts";
import { listZipFiles } from "./unzip.ts";
import { writeZipEntries } from "./writeZipEntries.ts";

/** What a group knows of a document that an archive may hold. */
export type ExportedDocument = {
  server_id: number | null;
  title: string | null;
  filename: string | null;
  filepath?: string | null;
};

type File = { name: string; data: Uint8Array };

/** What the archives inside an archive may unpack to, all together. */
const MAX_INNER_SIZE = 1024 ** 3;

/** An exported archive in which the files of known documents bear their titles. Fails when there are none. */
export function nameExportedFiles(archive: Uint8Array, documents: ExportedDocument[]) {
  const files = listZipFiles(archive).map(({ name, read }) => ({ name, data: read() }));
  const isFull = files.some(({ name }) => name === MANIFEST);
  const { named, renamedCount } = isFull ? addTitledFiles(files, documents) : renameFiles(files, documents);
  if (renamedCount === 0) throw new Error("нет документов с титулами для переименования");
  return { archive: writeZipEntries(named), renamedCount };
}

/**
 * In a full archive each document is an archive of its own. Its file is put beside them for people to read; what the
 * server needs to read the archive back stays as it is.
 */
function addTitledFiles(files: File[], documents: ExportedDocument[]) {
  const byServerId = new Map(documents.map((document) => [String(document.server_id), document]));
  const taken = new Set(files.map(({ name }) => name));
  const titled: File[] = [];
  const replaced = new Set<File>();
  let room = MAX_INNER_SIZE;

  const entries = files.filter(({ name }) => isDocumentEntry(name)).sort(byName);
  for (const entry of entries) {
    const document = byServerId.get(/^doc_(\d+)\.zip$/i.exec(entry.name)?.[1] ?? "");
    const data = document?.title && fileOfDocument(entry.data, room);
    if (!data) continue;
    room -= data.length;
    const name = titleName(document, "pdf");
    // The server would take it for one more document.
    titled.push({ name: takeName(taken, isDocumentEntry(name) ? `_${name}` : name), data });
    replaced.add(entry);
  }

  const rest = files.filter((file) => file.name !== MANIFEST && !isDocumentEntry(file.name));
  const named = [
    ...files.filter(({ name }) => name === MANIFEST),
    ...titled,
    ...entries.filter((entry) => !replaced.has(entry)),
    ...rest,
    ...replaced,
  ];
  return { named, renamedCount: titled.length };
}

/** The largest under "files/", or anywhere when there is none. */
function fileOfDocument(archive: Uint8Array, maxSize: number) {
  const files = listZipFiles(archive, maxSize).filter(({ name }) => name !== MANIFEST);
  const own = files.filter(({ name }) => name.startsWith("files/"));
  const [first, ...others] = own.length ? own : files;
  return first && others.reduce((largest, file) => (file.size > largest.size ? file : largest), first).read();
}

/** Without a manifest the archive holds the files of the documents under the names that they were uploaded with. */
function renameFiles(files: File[], documents: ExportedDocument[]) {
  const byFilename = Map.groupBy(documents, ({ filename }) => filename);
  const taken = new Set<string>();
  let renamedCount = 0;
  const named = files.map(({ name, data }) => {
    const baseName = posix.basename(name);
    const [document, other] = byFilename.get(name) ?? byFilename.get(baseName) ?? [];
    // Of several documents with files of one name nobody can tell which this is.
    if (!document?.title || other) return { name: takeName(taken, name), data };
    renamedCount += 1;
    return { name: takeName(taken, titleName(document, extname(baseName) || "pdf")), data };
  });
  return { named, renamedCount };
}

function titleName(document: ExportedDocument, otherwise: string) {
  return sanitizeDocumentFilename(document.title, documentFormatOf(document) ?? otherwise);
}

function takeName(taken: Set<string>, wanted: string) {
  const name = ensureUniqueFilename(withoutMarksAndGaps(wanted), taken);
  taken.add(name);
  return name;
}

/** "doc_10.zip" comes before "doc_2.zip". */
function byName(a: File, b: File) {
  return Number(a.name > b.name) - Number(a.name < b.name);
}
