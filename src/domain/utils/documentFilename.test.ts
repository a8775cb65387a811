/*
 * Checks how titles and server names become file names that a disk accepts, how a taken name gets
 * a number, and which format a document's row is given.
 */
import { expect, test } from "vitest";
import {
  ensureUniqueFilename,
  sanitizeDocumentFilename,
  sanitizeFilenameWithExt,
  utf8ByteLength,
} from "./documentFilename.ts";
import { documentFormatOf } from "./documentFormat.ts";

// The format decides the extension, and one that the title already ends in is not doubled. Names
// that Windows reserves for devices get an underscore, even with something behind a point.
test.each([
  ["Смета: май/июнь", "xlsx", "Смета- май-июнь.xlsx"],
  ["Договор.DOCX . ", "docx", "Договор.docx"],
  ["Фото.jpeg", "jpeg", "Фото.jpeg.jpg"],
  ["con", "txt", "_con.txt"],
  ["Con.2027", "txt", "_Con.2027.txt"],
  [" . ", "pdf", "Документ.pdf"],
  ["../../.ssh/config", null, "-..-.ssh-config.bin"],
  ["раз\tдва\u0007\n три", "djvu", "раз два три.djvu"],
  ["План.DWG", ".dwg", "План.dwg"],
  ["План", "c++", "План.bin"],
  ["Счёт 418 \u202efdp.exe\u202c", "exe", "Счёт 418 fdp.exe"],
])("the title %j of format %s names the file %j", (title, format, name) => {
  expect(sanitizeDocumentFilename(title, format)).toBe(name);
});

// U+202E shows the text after it backwards, so "fdp.exe" would look like "exe.pdf". Wide blanks
// would push the real extension out of sight.
test.each([
  ["Скан.JPEG", "Скан.jpg"],
  ["setup.Exe", "setup.Exe"],
  ["Счёт \u202efdp.exe\u202c", "Счёт fdp.exe"],
  [`Счёт.pdf${"\u2800 ".repeat(70)}.exe`, "Счёт.pdf.exe"],
  [`Счёт.pdf${"\u00a0\u3164\u00a0 ".repeat(50)}.exe`, "Счёт.pdf.exe"],
  [".profile", "profile"],
  ["NUL", "_NUL"],
  [null, "Документ"],
  ["..", "Документ"],
])("the server's name %j becomes %j", (filename, name) => {
  expect(sanitizeFilenameWithExt(filename)).toBe(name);
});

// A leading point starts no extension, so the number goes to the end of ".env".
test.each([
  { name: "Договор.pdf", taken: ["Договор.pdf", "Договор (2).pdf"], free: "Договор (3).pdf" },
  { name: ".env", taken: [".env"], free: ".env (2)" },
  { name: "Новый.pdf", taken: [], free: "Новый.pdf" },
])("$name is saved as $free", ({ name, taken, free }) => {
  expect(ensureUniqueFilename(name, new Set(taken))).toBe(free);
});

test("no name is too long for a disk with the lock of an office program, and none ends in half a character", () => {
  const long = sanitizeDocumentFilename("я".repeat(200), "pdf");
  // 121 letters of two bytes and ".pdf" make 246 bytes. The lock adds 8, so one more letter would
  // reach 256.
  expect(long).toBe(`${"я".repeat(121)}.pdf`);
  expect(sanitizeDocumentFilename("😀".repeat(100), "pdf")).toBe(`${"😀".repeat(60)}.pdf`);
  for (const name of [long, `1. ${"я".repeat(126)}`, sanitizeFilenameWithExt("я".repeat(200))]) {
    // Adding " (2)" to the 246 bytes would give 258 with the lock, so the stem has to shrink.
    const numbered = ensureUniqueFilename(name, new Set([name]));
    expect(numbered).toContain(" (2)");
    expect(utf8ByteLength(`.~lock.${numbered}#`)).toBeLessThanOrEqual(255);
  }
});

// A filename without an extension still outranks filepath, but not local_file_uri.
test.each([
  [{ filename: "Отчёт.DOCX", filepath: "a/b.pdf" }, "docx"],
  [{ filename: "README", filepath: "a/b.pdf" }, null],
  [{ filename: null, filepath: "a/b.pdf" }, "pdf"],
  [{ filename: "Счёт \u202efdp.exe\u202c" }, "exe"],
  [{ filename: "Скан", local_file_uri: "file:///x/Скан.PDF" }, "pdf"],
  [null, null],
])("the format of %j is %s", (row, format) => {
  expect(documentFormatOf(row)).toBe(format);
});
