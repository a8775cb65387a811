/*
 * Turns the XML parts of a workbook into pages of text lines, one page for a sheet. The workbook
 * part leads to the shared strings and the sheets; each sheet is cut into rows, each row into
 * cells, and each cell becomes text. Cells of type `s` hold only a number, which the reader of
 * shared strings resolves.
 */
import { ooxmlCoreTitle } from "./metaTitle.ts";
import { collectPages, rowLine } from "./officeLines.ts";
import { cutAt, openOfficeFile, withUsualPrefix, xmlUnescape } from "./officeXml.ts";

/** The first rows of the first sheets and the title of an XLSX file; of a damaged one what comes before the damage. */
export function extractXlsxTextAndMeta(bytes: Uint8Array) {
  // Stands outside the `try` and is filled step by step, so a failure in a later sheet keeps the
  // title and the earlier pages.
  const result = { pages: [] as string[][], metaTitle: "" };
  try {
    const file = openOfficeFile(bytes);
    result.metaTitle = ooxmlCoreTitle(file);
    const readXml = (name: string, maxBytes?: number) =>
      withUsualPrefix(file.readPart(name, maxBytes), { format: "spreadsheetml", usual: "" });
    const [workbook = "xl/workbook.xml"] = file.relatedParts("", "officeDocument");
    const [strings = "xl/sharedStrings.xml"] = file.relatedParts(workbook, "sharedStrings");
    // No byte limit here: a cell in the first rows may point to a string far down the table.
    const sharedString = openSharedStrings(readXml(strings, Number.POSITIVE_INFINITY));
    const related = file.relatedParts(workbook, "worksheet");
    const sheets = related.length > 0 ? related : file.partsLike(/^xl\/worksheets\/sheet\d+\.xml$/);
    collectPages(result.pages, sheets, (name) =>
      cutAt(readXml(name), /<\/row>/g).map((row) => rowLine(cellTexts(row, sharedString))),
    );
  } catch {
    // What was read before the damage stands.
  }
  return result;
}

/** The texts that cells share, read only as far as a cell asks for them. */
function openSharedStrings(xml: string) {
  const pieces = cutAt(xml, /<\/si>/g);
  const strings: string[] = [];
  return function sharedString(index: number) {
    // An index past the end reads all pieces and gives an empty text. `NaN` fails the comparison,
    // so nothing is read for it.
    while (strings.length <= index) {
      const { done, value } = pieces.next();
      if (done) break;
      strings.push(textElements(value));
    }
    return strings[index] ?? "";
  };
}

function cellTexts(row: string, sharedString: (index: number) => string) {
  // An empty cell closes itself and has no `</c>`, so it would stick to the next one. In `<c
  // t="s"/><c><v>5</v></c>` the 5 would then be taken for the number of a shared string.
  const filled = row.replace(/<c(?:\s[^<>]*)?\/>/g, "");
  return [...cutAt(filled, /<\/c>/g)].map((piece) => {
    const start = piece.search(/<c[\s>]/);
    return start < 0 ? "" : cellText(piece.slice(start), sharedString);
  });
}

function cellText(cell: string, sharedString: (index: number) => string) {
  if (/<is[\s>]/.test(cell)) return textElements(cell);
  const value = xmlUnescape(/<v(?:\s[^<>]*)?>([^<]*)<\/v>/.exec(cell)?.[1] ?? "");
  const type = /\st="([^"]*)"/.exec(cell)?.[1];
  // Without the check of `value` a cell with no value would show the first shared string, because
  // `Number("")` is 0.
  return type === "s" && value ? sharedString(Number(value)) : value;
}

/**
 * Formatted text is split into several `<t>` elements, which are joined without a space:
 * `<t>a</t>` and `<t>b</t>` give "ab".
 */
function textElements(xml: string) {
  return [...xml.matchAll(/<t(?:\s[^<>]*)?>([^<]*)<\/t>/g)]
    .map(([, content = ""]) => xmlUnescape(content))
    .join("");
}
