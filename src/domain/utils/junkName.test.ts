/*
 * Tries isJunkFileName on a table of names, each with the verdict it must get.
 */
import { expect, test } from "vitest";
import { isJunkFileName } from "./junkName.ts";

// A single telling piece saves a name: «(копия)» keeps its brackets and so matches no junk word.
// In ".pdf" the point comes first and cuts nothing off, so "pdf" is left as a word.
test.each([
  { name: "DSC01234.JPG", junk: true },
  { name: "scan 12.pdf", junk: true },
  { name: "IMG_20240131.jpg", junk: true },
  { name: "Скан№2 (копия).pdf", junk: false },
  { name: "Скан №2-копия.pdf", junk: true },
  { name: "без названия.docx", junk: true },
  { name: ".pdf", junk: false },
  { name: "2024.01.31.pdf", junk: true },
  { name: "документ12.doc", junk: true },
  { name: "Смета.xlsx", junk: false },
  { name: "s7 билет.pdf", junk: false },
  { name: "", junk: false },
])("$name is junk: $junk", ({ name, junk }) => {
  expect(isJunkFileName(name)).toBe(junk);
});
