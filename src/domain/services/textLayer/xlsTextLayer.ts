import { read, set_cptable, utils } from "@e965/xlsx";
import * as codePages from "@e965/xlsx/dist/cpexcel.full.mjs";
import { collectPages, rowLine } from "./officeLines.ts";

// Workbooks from before Unicode keep their texts in the code page of their country.
set_cptable(codePages);

/** The bytes that every old office file begins with. */
const OLE2_MAGIC = Buffer.from("d0cf11e0a1b11ae1", "hex");

/** The first rows of the first sheets of an old Excel file; none when it cannot be read. */
export function extractXlsPages(bytes: Uint8Array) {
  const pages: string[][] = [];
  if (!OLE2_MAGIC.equals(bytes.subarray(0, OLE2_MAGIC.length))) return pages;
  try {
    const workbook = read(bytes, { type: "array", dense: true, cellFormula: false, cellHTML: false });
    collectPages(pages, workbook.SheetNames, (name) => {
      // Only rows with cells stand here, however large a formatted sheet claims to be.
      const rows = workbook.Sheets[name]?.["!data"] ?? [];
      return rows.values().map((row) => rowLine((row ?? []).map((cell) => utils.format_cell(cell))));
    });
  } catch {
    // The sheets that were read before the damage stand.
  }
  return pages;
}
