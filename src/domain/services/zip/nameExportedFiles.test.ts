/*
 * Builds small archives in memory, renames their files and compares names, contents and order. An
 * archive with a manifest gains titled copies beside its inner archives; one without has its own
 * files renamed. Contents are short words, so each expectation shows which file ended up where.
 */
import { expect, test } from "vitest";
import { nameExportedFiles } from "./nameExportedFiles.ts";
import { listZipFiles } from "./unzip.ts";
import { writeZipEntries } from "./writeZipEntries.ts";

const zip = (files: [name: string, data: string | Uint8Array][]) =>
  writeZipEntries(files.map(([name, data]) => ({ name, data })));
const document = (server_id: number, title: string, filename: string) => ({ server_id, title, filename });
const contentsOf = (archive: Uint8Array) =>
  listZipFiles(archive).map(({ name, read }) => [name, Buffer.from(read()).toString("latin1")]);

test("a full archive shows its documents under their titles and can still be read back", () => {
  // "files/a.docx" must win although the manifest, at 100 bytes, is larger: entries under "files/"
  // go first, and among them the largest.
  const inner = (text: string) =>
    zip([
      ["manifest.json", "{}".repeat(50)],
      ["preview.png", "a large picture of it"],
      ["files/note", "-"],
      ["files/a.docx", text],
    ]);
  const original: [string, Uint8Array][] = [
    ["doc_2.zip", inner("second")],
    ["tags.json", Buffer.from("[]")],
    ["manifest.json", Buffer.from("{}")],
    ["doc_10.zip", inner("tenth")],
    ["doc_3.zip", inner("unknown")],
  ];
  const documents = [document(2, "Акт", "a.docx"), document(10, "Акт", "a.docx"), document(3, "", "a.docx")];
  const { archive, renamedCount } = nameExportedFiles(zip(original), documents);

  const asText = original.map(([name, data]) => [name, Buffer.from(data).toString("latin1")]);
  const [second, tags, manifest, tenth, unknown] = asText;
  // The manifest leads, then titled files, inner archives without a title, the rest, and last the
  // archives whose documents were copied out. "doc_10.zip" sorts before "doc_2.zip", so "tenth"
  // gets the plain name and "second" the "(2)".
  expect(contentsOf(archive)).toEqual([
    manifest,
    ["Акт.docx", "tenth"],
    ["Акт (2).docx", "second"],
    unknown,
    tags,
    tenth,
    second,
  ]);
  expect(renamedCount).toBe(2);
});

test("a title never takes the name of what the server reads", () => {
  const archive = zip([
    ["manifest.json", "{}"],
    ["doc_1.zip", zip([["files/a.zip", "archive"]])],
  ]);
  // This title would yield "doc_1.zip", the name pattern of an inner archive, hence the
  // underscore.
  const named = nameExportedFiles(archive, [document(1, "doc_1", "a.zip")]);
  expect(contentsOf(named.archive).map(([name]) => name)).toEqual([
    "manifest.json",
    "_doc_1.zip",
    "doc_1.zip",
  ]);
});

test("plain files are renamed where it is certain whose they are, and none is lost", () => {
  const archive = zip([
    ["2027/scan.pdf", "1"],
    ["copy.pdf", "2"],
    ["copy.pdf", "3"],
    ["txt\u202e.exe", "4"],
  ]);
  const documents = [
    document(1, "Акт", "scan.pdf"),
    document(2, "Счёт", "copy.pdf"),
    document(3, "Смета", "copy.pdf"),
  ];
  // Two documents claim "copy.pdf", so neither title is used and the second file only gets a
  // number.
  expect(contentsOf(nameExportedFiles(archive, documents).archive)).toEqual([
    ["Акт.pdf", "1"],
    ["copy.pdf", "2"],
    ["copy (2).pdf", "3"],
    ["txt.exe", "4"],
  ]);
  // Without the first document just the ambiguous pair is left, and zero renamed files is an
  // error.
  expect(() => nameExportedFiles(archive, documents.slice(1))).toThrow("нет документов с титулами");
});
