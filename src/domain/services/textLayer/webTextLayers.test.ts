/*
 * Checks the RTF and HTML readers on short inputs written out in the tests, by comparing the lines
 * they give. A last group feeds the HTML reader long runs of unclosed openings and limits the time
 * it may take.
 */
import { expect, test } from "vitest";
import { extractHtmlLines } from "./htmlTextLayer.ts";
import { extractRtfLines } from "./rtfTextLayer.ts";

test.each([
  {
    case: "windows-1251 and Unicode characters",
    rtf: "\\'c0\\u1041?\\u1042\\'3f\\u-3913 ?",
    lines: ["АБВ\uf0b7"],
  },
  {
    case: "tables, pictures, fields and unknown destinations",
    rtf: "{\\rtf1{\\fonttbl{\\f0 Arial;}}{\\*\\generator X;}{\\pict 00ff}{\\field{\\fldrslt 5}}Текст}",
    lines: ["Текст"],
  },
  {
    case: "lines, marks and escapes",
    rtf: "{a\\par\r\nb\\tab c\\line \\emdash  \\ldblquote d\\rdblquote\\{\\}\\~e\\-f\\\\g\\_h}",
    lines: ["a", "b c", '— "d" ef\\g-h'],
  },
  {
    case: "a text from a Mac, which has no characters for readers without Unicode",
    rtf: "{\\rtf1\\uc0 {\\uc1 \\u1040?}\\u1041 \\u1042 \\u1043 4\\\n\\u1044 \\\r\n5}",
    lines: ["АБВГ4", "Д", "5"],
  },
  {
    case: "the cells of a table",
    rtf: "\\trowd\\pard\\intbl \\'c8\\cell 2\\cell\\row 3",
    lines: ["И 2", "3"],
  },
  { case: "an end without a beginning", rtf: "}}}a{\\info b}c\\", lines: ["ac"] },
])("RTF: $case", ({ rtf, lines }) => {
  expect(extractRtfLines(rtf)).toEqual(lines);
});

test("HTML gives what a browser shows, and the title of the page", () => {
  const html =
    "<!DOCTYPE html><HTML><head><title lang=ru>О&nbsp;нас &mdash;\n главное</title><style>p{}</style></head>" +
    "<body><!-- <p>скрыто</p> --><h1>Отчёт</h1><p>&#1040; &laquo;Б&raquo; &unknown; &constructor;<br/>вторая" +
    "<script>if (a < b) alert('</p>')</script> строка</p><ul><li>пункт</li></ul>";
  expect(extractHtmlLines(html)).toEqual({
    metaTitle: "О нас — главное",
    lines: ["Отчёт", "А «Б» &unknown; &constructor;", "вторая строка", "пункт"],
  });
});

// Each input is about a mebibyte long. A reader that searched to the end again from every opening
// would take time that grows with the square of the length, and miss the two seconds.
test.each(["<head", "<!--", "<script ", "<title ", "<", "&#"])("HTML of a million unclosed %s", (opening) => {
  const startedAt = performance.now();
  extractHtmlLines(opening.repeat(1024 ** 2 / opening.length));
  expect(performance.now() - startedAt).toBeLessThan(2000);
});
