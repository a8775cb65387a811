import { expect, test } from "vitest";
import { formatDocumentRef } from "./documentRef.ts";

test.each([
  { document: { title: "Договор.PDF ", filename: "a.pdf", server_id: 7 }, ref: "Договор.pdf (документ 7)" },
  { document: { title: "Договор. ", filename: "scan.TIFF" }, ref: "Договор.tif (документ 1)" },
  { document: { filename: "notes", format: " .jpeg" }, ref: "notes.jpg (документ 1)" },
  { document: { title: "Версия 2.5", filename: "a.exe" }, ref: "Версия 2.5 (документ 1)" },
  { document: { local_file_uri: "/tmp/x.PDF" }, ref: "Документ 1.pdf (документ 1)" },
])("$ref", ({ document, ref }) => {
  expect(formatDocumentRef({ id: 1, ...document })).toBe(ref);
});
