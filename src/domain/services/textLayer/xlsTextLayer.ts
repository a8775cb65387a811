import { type CellObject, read, SSF, set_cptable, utils } from "@e965/xlsx";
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
    const workbook = read(bytes, {
      type: "array",
      dense: true,
      cellNF: true,
      cellFormula: false,
      cellHTML: false,
    });
    const { date1904 } = workbook.Workbook?.WBProps ?? {};
    collectPages(pages, workbook.SheetNames, (name) => {
      // Only rows with cells stand here, however large a formatted sheet claims to be.
      const rows = workbook.Sheets[name]?.["!data"] ?? [];
      return rows.values().map((row) => rowLine((row ?? []).map((cell) => cellText(cell, { date1904 }))));
    });
  } catch {
    // The sheets that were read before the damage stand.
  }
  return pages;
}

/**
 * What Excel shows, but dates in figures: the reader knows only English names of months, and fails at the points of the
 * usual Russian format.
 */
function cellText(cell: CellObject, system: { date1904?: boolean | undefined }): string {
  const codes = String(cell.z ?? "").replace(/"[^"]*"|\\.|\[[^\]]*\]|h+:m+/gi, "");
  const isDate = cell.t === "n" && SSF.is_date(cell.z) && /[dy]/i.test(codes);
  if (!isDate) return utils.format_cell(cell);
  const date = ["dd", "mm", "yyyy"]
    .filter((code) => codes.toLowerCase().includes(code.charAt(0)))
    .join("\\.");
  const time = /h/i.test(String(cell.z)) ? " hh:mm" : "";
  return SSF.format(date + time, cell.v, system);
}
