/*
 * Runs title writing through the background process and reads the result back. The first group
 * proves that only the title changes, the second that an unsuitable file is answered with null.
 */
import { expect, test } from "vitest";
import { ZipArchives } from "./ZipArchives.ts";

const archives = new ZipArchives();

/**
 * `dc:creator` stands after the content to show that what surrounds the title survives.
 */
const core = (content: string) =>
  `<cp:coreProperties xmlns:cp="c" xmlns:dc="d">${content}<dc:creator/></cp:coreProperties>`;

test.each([
  { case: "in place of the old one", xml: core('<dc:title xml:lang="ru">Старое</dc:title>') },
  { case: "in place of an empty one", xml: core('<dc:title xml:lang="ru"/>') },
  { case: "where there was none", xml: core("") },
])("a title is written $case", async ({ xml }) => {
  // More than a pipe takes at once.
  const body = new Uint8Array(300_000).map((_, index) => index ** 2 % 251);
  const file = await archives.writeZipEntries([
    { name: "word/document.xml", data: body },
    { name: "docProps/core.xml", data: xml },
  ]);

  // The control character and the lone surrogate must vanish, and "$&" must not act as a
  // replacement pattern.
  const titled = await archives.writeOfficeTitle(file, "docx", "A\u0001 < B & $&\ud800");

  const parts = await archives.readZipBuffer(titled ?? new Uint8Array());
  expect([...parts.keys()]).toEqual(["word/document.xml", "docProps/core.xml"]);
  expect(parts.get("word/document.xml")).toEqual(body);
  expect(new TextDecoder().decode(parts.get("docProps/core.xml"))).toBe(
    core("<dc:title>A &lt; B &amp; $&amp;</dc:title>"),
  );
});

// In turn: a signature entry, no `xmlns:dc` declaration to give the title's prefix a meaning, and
// a format without a known title place.
test.each([
  { case: "signed", format: "docx", name: "_xmlsignatures/origin.sigs", xml: core("") },
  {
    case: "without the usual prefixes",
    format: "docx",
    name: "x",
    xml: "<cp:coreProperties></cp:coreProperties>",
  },
  { case: "of another format", format: "pages", name: "x", xml: core("") },
])("a file $case gets no title", async ({ format, name, xml }) => {
  const file = await archives.writeZipEntries([
    { name: "docProps/core.xml", data: xml },
    { name, data: "" },
  ]);
  expect(await archives.writeOfficeTitle(file, format, "Акт")).toBeNull();
});
