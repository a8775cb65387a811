/*
 * Checks how positioned pieces of text become lines of a page and how single lines are repaired
 * afterwards. The first table gives `itemsToLines` whole pages made with `piece`, so that rows,
 * gaps, columns and turned text follow from plain coordinates. The second passes finished lines to
 * `fixScannerArtifacts` alone.
 */
import { describe, expect, test } from "vitest";
import { fixScannerArtifacts, itemsToLines } from "./itemsToLines.ts";

/** A piece of text 10 points high; without a given width each of its characters takes 5 points. */
const piece = (str: string, x: number, y: number, width = 5 * str.length) => ({
  str,
  transform: [10, 0, 0, 10, x, y],
  width,
  height: 10,
});

// At height 10, pieces up to 5 points apart in y share a row: 205 and 200 join and average 202.5,
// so 193 starts a new one. A blank needs a gap above 1.5: "говор" begins 1 point after "До" and is
// joined, "№" stands 2 points off. In the list case "1." ends 8 points before its text and "no
// number" 6 points before the column; both exceed the 5 points that split inside a column, but a
// list number is exempt.
describe("pieces of a page", () => {
  test.each([
    {
      case: "form rows from the top, a small offset apart or not",
      items: [piece("low", 0, 100), piece("right", 50, 205), piece("left", 0, 200), piece("next", 0, 193)],
      lines: ["left right", "next", "low"],
    },
    {
      case: "touch or stand apart",
      items: [piece("До", 0, 0), piece("говор", 11, 0), piece("№", 38, 0)],
      lines: ["Договор №"],
    },
    {
      case: "without a width are always followed by a blank",
      items: [piece("a", 0, 0, 0), piece("b", 400, 0)],
      lines: ["a b"],
    },
    {
      case: "split into columns where three rows have a wide gap at one place",
      items: [300, 200, 100].flatMap((y) => [piece(`left ${y}`, 0, y), piece(`right ${y}`, 200, y)]),
      lines: ["left 300", "right 300", "left 200", "right 200", "left 100", "right 100"],
    },
    {
      case: "stay one line where only two rows have a wide gap",
      items: [200, 100].flatMap((y) => [piece("left", 0, y), piece("right", 200, y)]),
      lines: ["left right", "left right"],
    },
    {
      case: "keep a list number with its text in a page of columns",
      items: [
        ...[400, 300, 200].flatMap((y) => [piece("word", 0, y), piece("column", 60, y)]),
        piece("1.", 42, 100),
        piece("item", 60, 100),
        piece("no number", 9, 50),
        piece("column", 60, 50),
      ],
      lines: ["word", "column", "word", "column", "word", "column", "1. item", "no number", "column"],
    },
    {
      case: "without a place or without text are passed over",
      items: [{ ...piece("lost", 0, 0), transform: [] }, piece("  ", 0, 0), piece("kept", 0, 0)],
      lines: ["kept"],
    },
    {
      case: "that run upwards make the lines of a page that is shown turned",
      items: [piece("second", 60, 0), piece("row", 50, 40), piece("first", 50, 0), piece("stamp", 0, 0)].map(
        (item, index) =>
          index < 3 ? { ...item, transform: [0, 10, -10, 0, ...item.transform.slice(4)] } : item,
      ),
      lines: ["stamp", "first row", "second"],
    },
    {
      case: "in windows-1251 come out in Cyrillic",
      items: [piece("ÄÎÃÎÂÎÐ", 0, 0)],
      lines: ["ДОГОВОР"],
    },
  ])("$case", ({ items, lines }) => {
    expect(itemsToLines(items)).toEqual(lines);
  });
});

// Only single Cyrillic capitals between blanks are joined, so Latin "O R D E R" stays, and in
// "домА Б В" the joining starts at "Б" because "А" ends a word. A point gets its blank only before
// a capital, which keeps "1.2.а" whole.
test.each([
  { line: "П Р И К А З о приёме", fixed: "ПРИКАЗ о приёме" },
  { line: "O R D E R", fixed: "O R D E R" },
  { line: "домА Б В", fixed: "домА БВ" },
  { line: "1.Общие положения", fixed: "1. Общие положения" },
  { line: "договор.Стороны", fixed: "договор. Стороны" },
  { line: "версия 1.2.а", fixed: "версия 1.2.а" },
])("$line becomes $fixed", ({ line, fixed }) => {
  expect(fixScannerArtifacts(line)).toBe(fixed);
});
