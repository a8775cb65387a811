/*
 * Checks that the title goes before the filename, that the file's extension replaces one already
 * in the title, and that the id is the last resort.
 */
import { expect, test } from "vitest";
import { documentName } from "./documentName.ts";

/**
 * Each case overrides just the fields it is about.
 */
const nameless = { id: 7, title: "", filename: null, filepath: null, local_file_uri: null };

test.each([
  { document: { title: "Договор.PDF ", filename: "scan.pdf" }, name: "Договор.pdf" },
  { document: { title: "Смета 2.5", filename: "a.xlsx" }, name: "Смета 2.5.xlsx" },
  { document: { filename: "server.log" }, name: "server.log" },
  { document: { title: "Скан", local_file_uri: "/tmp/x.PDF" }, name: "Скан.pdf" },
  { document: {}, name: "Документ #7" },
])("$name", ({ document, name }) => {
  expect(documentName({ ...nameless, ...document })).toBe(name);
});
