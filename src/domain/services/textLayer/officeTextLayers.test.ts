/*
 * Checks the text and title taken from DOCX, ODT, XLSX, XLS and PPTX files that are built in
 * memory. Most of them are ZIP archives put together by `zip` from hand-written XML, so each test
 * holds just the markup it is about; the XLS file is written by the spreadsheet library. The same
 * `core` part serves several formats, and `metaTitle` is what each of them should make of it.
 */
import { utils, write } from "@e965/xlsx";
import { describe, expect, test } from "vitest";
import { writeZipEntries } from "../zip/writeZipEntries.ts";
import { extractDocxTextAndMeta } from "./docxTextLayer.ts";
import { extractOdtTextAndMeta } from "./odtTextLayer.ts";
import { extractPptxTextAndMeta } from "./pptxTextLayer.ts";
import { extractXlsPages } from "./xlsTextLayer.ts";
import { extractXlsxTextAndMeta } from "./xlsxTextLayer.ts";

/**
 * The line break, the blank after it and the escaped ampersand are there on purpose: whitespace
 * runs must shrink to one blank and the entity must be resolved.
 */
const core = "<cp:coreProperties><dc:title>Договор\n &amp; смета</dc:title></cp:coreProperties>";
const metaTitle = "Договор & смета";

/**
 * Readers match the end of `Type` after its last slash, so the host in front of it does not
 * matter.
 */
const relations = (targets: Record<string, string>) =>
  Object.entries(targets)
    .map(
      ([type, target]) => `<Relationship Id="r" Type="http://x/relationships/${type}" Target="${target}"/>`,
    )
    .join("");

const zip = (parts: Record<string, string>) =>
  writeZipEntries(Object.entries(parts).map(([name, data]) => ({ name, data })));

describe("DOCX", () => {
  const docx = (body: string) => zip({ "docProps/core.xml": core, "word/document.xml": body });

  test("gives the shown text of its paragraphs", () => {
    // `&amp;lt;` must come out as `&lt;`, which holds only while `&amp;` is resolved last. Deleted
    // text and field instructions must not show, both kinds of unbreakable hyphen become "-", and
    // the last paragraph counts although its closing tag is absent.
    const body =
      '<w:p><w:r><w:t xml:space="preserve">Пункт &#171;1&#xBB;</w:t><w:tab/><w:t>&amp;lt;</w:t><w:br/></w:r>' +
      "<w:r><w:delText>удалено</w:delText><w:instrText>PAGE</w:instrText><w:t>вторая\u00a0 строка</w:t></w:r></w:p>" +
      "<w:p><w:r><w:t>№ 31</w:t><w:noBreakHyphen/><w:t>К\u20112027</w:t></w:r></w:p>" +
      "<w:p><w:pPr/></w:p><w:p><w:t>конец</w:t>";
    expect(extractDocxTextAndMeta(docx(body))).toEqual({
      lines: ["Пункт «1» &lt;", "вторая строка", "№ 31-К-2027", "конец"],
      metaTitle,
    });
  });

  // The first row meets the limit on lines, as 500 short paragraphs hold just 2,500 letters. The
  // second meets the limit on letters: 24 × 1000 reaches 24,000. Lines are counted at full length,
  // though each is cut to 400; counted after the cut, 24 of them would make only 9,600.
  test.each([
    { text: "абзац", count: 500, expected: 400 },
    { text: "а".repeat(1000), count: 50, expected: 24 },
  ])("of $count paragraphs like $text.length letters gives $expected lines", ({ text, count, expected }) => {
    const { lines } = extractDocxTextAndMeta(docx(`<w:p><w:t>${text}</w:t></w:p>`.repeat(count)));
    expect(lines).toHaveLength(expected);
    expect(lines[0]).toBe(text.slice(0, 400));
  });

  test("is read when its parts are named with backslashes", () => {
    const file = zip({ "docProps\\core.xml": core, "word\\document.xml": "<w:p><w:t>Акт</w:t></w:p>" });
    expect(extractDocxTextAndMeta(file)).toEqual({ lines: ["Акт"], metaTitle });
  });

  test("with a damaged body still gives its title", () => {
    const file = docx("<w:p><w:t>текст</w:t></w:p>".repeat(50));
    // A ZIP archive repeats its names in the directory at the end, so the first match is the one
    // in the entry's own header, next to its data. Overwriting bytes there spoils the body and
    // leaves the title's part readable.
    const body = file.indexOf("word/document.xml") + "word/document.xml".length;
    file.fill(0xff, body, body + 8);
    expect(extractDocxTextAndMeta(file)).toEqual({ lines: [], metaTitle });
  });
});

test.each([
  { prefix: "ns0:", declaration: 'xmlns:ns0="http://schemas.openxmlformats.org/wordprocessingml/2006/main"' },
  { prefix: "", declaration: 'xmlns="http://purl.oclc.org/ooxml/wordprocessingml/main"' },
])("DOCX with parts of other names and the prefix '$prefix'", ({ prefix, declaration }) => {
  // One target is absolute and the other relative; both must lead to a part name without a leading
  // slash.
  const file = zip({
    "_rels/.rels": relations({ officeDocument: "/word/document2.xml", "core-properties": "props/a.psmdcp" }),
    "props/a.psmdcp": core,
    "word/document2.xml": `<${prefix}document ${declaration}><${prefix}p><${prefix}t>Акт</${prefix}t></${prefix}p>`,
  });
  expect(extractDocxTextAndMeta(file)).toEqual({ lines: ["Акт"], metaTitle });
});

test("ODT gives its paragraphs and headings without their markup", () => {
  // The comment holds a paragraph of its own, whose closing tag would cut "Цена 12 руб." in two if
  // comments were not removed before the text is split. The escaped brackets around "скидка"
  // survive because tags are stripped before entities are resolved.
  const body =
    "<text:tracked-changes><text:deletion><text:p>удалено</text:p></text:deletion></text:tracked-changes>" +
    "<text:h>ДОГОВОР</text:h><text:p>Цена<office:annotation><text:p>дорого</text:p></office:annotation><text:tab/>12<text:s text:c='2'/>руб.<text:line-break/>" +
    "<text:span text:style-name='T1'>и &lt;скидка&gt;</text:span></text:p>";
  expect(extractOdtTextAndMeta(zip({ "meta.xml": core, "content.xml": body }))).toEqual({
    lines: ["ДОГОВОР", "Цена 12 руб.", "и <скидка>"],
    metaTitle,
  });
  // An absent `content.xml` reads as an empty text, so there are no lines and no error.
  expect(extractOdtTextAndMeta(zip({ "meta.xml": core }))).toEqual({ lines: [], metaTitle });
});

test("XLSX gives the stored texts of its rows, the sheets by their numbers", () => {
  // Sheet 1 has no texts and gives no page; sheet 2 must precede sheet 10, which sorting by
  // characters would reverse. In the first row of sheet 2, A1 is empty and D1 points to shared
  // text 7 of only two, so both drop out. The `t="shared"` of E1 belongs to its formula and must
  // not turn 2.5 into a lookup.
  const file = zip({
    "xl/sharedStrings.xml":
      "<sst><si><t>первая</t></si><si><r><rPr><b/></rPr><t>из </t></r><r><t>частей</t></r></si></sst>",
    "xl/worksheets/sheet10.xml": '<row><c t="inlineStr"><is><t>десятый</t></is></c></row>',
    "xl/worksheets/sheet1.xml": "<sheetData><row r='1'/></sheetData>",
    "xl/worksheets/sheet2.xml":
      '<cols><col min="1"/></cols><row r="1"><c r="A1" s="1"/><c r="B1" t="s"><v>1</v></c><c r="C1"><v>45363</v></c>' +
      '<c r="D1" t="s"><v>7</v></c><c r="E1"><f t="shared">B1</f><v>2.5</v></c></row><row><c t="s"><v>0</v></c></row>',
    "docProps/core.xml": core,
  });
  expect(extractXlsxTextAndMeta(file)).toEqual({
    pages: [["из частей; 45363; 2.5", "первая"], ["десятый"]],
    metaTitle,
  });
});

test("XLSX with parts of other names and another prefix", () => {
  const namespace = 'xmlns:x="http://schemas.openxmlformats.org/spreadsheetml/2006/main"';
  // The sheet's target is resolved against the place of `book.xml`, the root. No part holds a
  // title here, hence the empty one.
  const file = zip({
    "_rels/.rels": relations({ officeDocument: "book.xml" }),
    "_rels/book.xml.rels": relations({ worksheet: "tables/list.xml", sharedStrings: "texts.xml" }),
    "texts.xml": `<x:sst ${namespace}><x:si><x:t>Смета</x:t></x:si></x:sst>`,
    "tables/list.xml": `<x:worksheet ${namespace}><x:row><x:c t="s"><x:v>0</x:v></x:c><x:c><x:v>5</x:v></x:c></x:row>`,
  });
  expect(extractXlsxTextAndMeta(file)).toEqual({ pages: [["Смета; 5"]], metaTitle: "" });
});

test.each([
  { format: "m/d/yy", shown: "12.03.2024" },
  { format: "dd.mm.yyyy", shown: "12.03.2024" },
  { format: '[$-419]d mmmm yyyy" г.";@', shown: "12.03.2024" },
  { format: "mmm-yy", shown: "03.2024" },
  { format: "m/d/yy h:mm", shown: "12.03.2024 18:00" },
  { format: "h:mm", shown: "18:00" },
  { format: "0.00", shown: "45363.75" },
])("XLS shows a number of the format $format as $shown", ({ format, shown }) => {
  // Day 45363 is 12 March 2024 and .75 of a day is 18:00, so one value shows which parts of a date
  // each format lets through.
  const sheet = { A1: { t: "n", v: 45363.75, z: format }, "!ref": "A1" };
  const workbook = utils.book_new();
  utils.book_append_sheet(workbook, sheet);
  const file = write(workbook, { bookType: "biff8", type: "buffer" });
  expect(extractXlsPages(file)).toEqual([[shown]]);
});

test("PPTX gives the first three slides that have text", () => {
  // The slides are numbered 8 to 12 and stored in reverse, so only sorting by number puts 8 before
  // 10. Slide 9 is empty and must not use up one of the three pages; the 41 paragraphs of the
  // others exceed the 40 lines a page may have.
  const slides = ["раз", "", "два", "три", "четыре"].map((text, index) => [
    `ppt/slides/slide${index + 8}.xml`,
    `<a:p><a:r><a:t>Слайд </a:t></a:r><a:br/><a:r><a:t>${text}</a:t></a:r></a:p>`.repeat(text ? 41 : 0),
  ]);
  const { pages } = extractPptxTextAndMeta(zip(Object.fromEntries(slides.reverse())));
  expect(pages.map((page) => [page.length, page[0]])).toEqual([
    [40, "Слайд раз"],
    [40, "Слайд два"],
    [40, "Слайд три"],
  ]);
});
