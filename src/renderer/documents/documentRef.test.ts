/*
 * Checks both directions of a document reference: writing it into a message, and finding it there
 * again. The second test feeds the output of `formatDocumentRefList` to the readers, so a change
 * of the written form must suit them too.
 */
import { expect, test } from "vitest";
import {
  formatDocumentRef,
  formatDocumentRefList,
  referencedDocumentIds,
  splitDocumentRefs,
} from "./documentRef.ts";

test.each([
  { document: { title: "Договор.PDF ", filename: "a.pdf", server_id: 7 }, ref: "Договор.pdf (документ 7)" },
  { document: { title: "Договор. ", filename: "scan.TIFF" }, ref: "Договор.tif (документ 1)" },
  { document: { filename: "notes", format: " .jpeg" }, ref: "notes.jpg (документ 1)" },
  { document: { title: "Версия 2.5", filename: "a.exe" }, ref: "Версия 2.5 (документ 1)" },
  { document: { local_file_uri: "/tmp/x.PDF" }, ref: "Документ 1.pdf (документ 1)" },
])("$ref", ({ document, ref }) => {
  // The id 1 shows in the result unless a case has a `server_id`, which goes first.
  expect(formatDocumentRef({ id: 1, ...document })).toBe(ref);
});

test("a message is cut where it refers to documents", () => {
  const references = formatDocumentRefList([
    { id: 7, title: "Договор", format: "pdf" },
    { id: 8, title: "Смета" },
  ]);
  // The first reference has a capital letter, as if typed by hand: `splitDocumentRefs` ignores
  // case and finds 5, while `referencedDocumentIds` does not.
  const text = `(Документ 5) Сравни:\n${references}`;
  expect(splitDocumentRefs(text)).toEqual([
    { type: "text", text: "" },
    { type: "ref", id: 5, label: "(Документ 5)", title: "" },
    { type: "text", text: " Сравни:\n" },
    { type: "ref", id: 7, label: "(документ 7)", title: "Договор.pdf" },
    { type: "text", text: ", " },
    { type: "ref", id: 8, label: "(документ 8)", title: "Смета" },
    { type: "text", text: "." },
  ]);
  expect(splitDocumentRefs("Привет")).toEqual([{ type: "text", text: "Привет" }]);
  // People write the word in their own ways; only what was inserted counts as inserted.
  expect(referencedDocumentIds(text)).toEqual(new Set([7, 8]));
});
