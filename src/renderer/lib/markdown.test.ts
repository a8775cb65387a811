/*
 * Checks the inline parser and the block parser through two helpers that write their results as
 * short texts, so that a case can be compared at a glance. The last test also measures time, as
 * slow patterns would still give the right blocks.
 */
import { expect, test } from "vitest";
import { parseInlineMarkdown, parseMarkdownBlocks } from "./markdown.ts";

/** Writes segments with a letter for their kind: `b<bold>`. */
function inline(text: string) {
  return parseInlineMarkdown(text)
    .map(({ text, bold, italic, code }) =>
      bold ? `b<${text}>` : italic ? `i<${text}>` : code ? `c<${text}>` : text,
    )
    .join("|");
}

// In `***слово***` bold cannot begin at the first asterisk, where a third follows, but at the
// second, so the outer ones stay text. An italic that is refused for the letter before it has
// still used up its match: the code inside it stays plain.
test.each([
  ["**Итог** и *вывод* из `a*b`", "b<Итог>| и |i<вывод>| из |c<a*b>"],
  ["2*3*4 и 2 * 3 * 4", "2*3*4 и 2 * 3 * 4"],
  ["__важно__ в имя_файла_здесь", "b<важно>| в имя_файла_здесь"],
  ["***слово***", "*|b<слово>|*"],
  ["ё*не `код` тут*", "ё*не `код` тут*"],
  ["**через\nстроку**", "**через\nстроку**"],
  ["", ""],
])("%j reads as %j", (text, expected) => {
  expect(inline(text)).toBe(expected);
});

/** Writes blocks as lines: the type, what belongs to it, the plain text. */
function blocks(text: string) {
  return parseMarkdownBlocks(text).map((block) => {
    if (block.type === "pre") return `pre ${block.text}`;
    if (block.type === "table") return `table ${block.cells.join("/")}`;
    const words = block.segments.map((segment) => segment.text).join("");
    if (block.type === "h") return `h${block.level} ${words}`;
    return block.type === "ol" ? `ol ${block.marker} ${words}` : `${block.type} ${words}`;
  });
}

test("cuts a text into headings, items, tables, code and paragraphs", () => {
  // Seven signs are one too many for a heading, and `#тег` and `---` lack a blank after the mark,
  // so these three lines join in one paragraph.
  const text = [
    "Вступление",
    "на двух строках",
    "## План ",
    "* пункт",
    " 12) шаг",
    "| Имя | Роль |",
    "|:---|---|",
    "```ts",
    "# не заголовок",
    "  ```  ",
    "####### семь",
    "#тег",
    "---",
  ].join("\n");
  expect(blocks(text)).toEqual([
    "p Вступление\nна двух строках",
    "h2 План",
    "ul пункт",
    "ol 12. шаг",
    "table Имя/Роль",
    "pre # не заголовок",
    "p ####### семь\n#тег\n---",
  ]);
});

test("draws an open fence as code while the answer still grows", () => {
  expect(blocks("Вот:\n```\nconst a = 1;")).toEqual(["p Вот:", "pre const a = 1;"]);
});

test("lines that end in a carriage return keep tables and fences only", () => {
  // A dot does not match a carriage return, so headings and items fail; the patterns of tables and
  // fences end in `\s*`, which takes it.
  expect(blocks("# Раз\r\n- два\r\n| три |\r\n```\r\nкод\r\n```\r")).toEqual([
    "p # Раз\r\n- два\r",
    "table три",
    "pre код\r",
  ]);
});

test.each(["#", "-", "1."])("blanks without end behind %s hold nobody up", (mark) => {
  // Nor does a dot match the line separator near the end, so each pattern has to fail after the
  // long run of blanks.
  const line = `${mark}${" ".repeat(200_000)}а\u2028б`;
  const startedAt = performance.now();
  expect(blocks(line)).toEqual([`p ${line}`]);
  // Where the time grows with the square, it takes half a minute.
  expect(performance.now() - startedAt).toBeLessThan(3000);
});
