/*
 * Draws small probability maps out of digits for `dbPostprocess` and hands bare boxes to
 * `mergeDetRowBoxes`. The first tests cover growing, filtering and the slope of one map; the later
 * ones cover which boxes count as one row and in what order they come out.
 */
import { expect, test } from "vitest";
import { type DetectionBox, dbPostprocess, mergeDetRowBoxes } from "./detectionBoxes.ts";

/** Each digit is a cell's probability in tenths. */
function mapFrom(...rows: string[]) {
  // The width is taken from the first row alone, so all rows must be equally long or the cells
  // shift.
  const cells = Array.from(rows.join(""), (digit) => Number(digit) / 10);
  return { probabilities: Float32Array.from(cells), width: rows[0]?.length ?? 0, height: rows.length };
}

test("text grows to where its letters end; specks and faint areas are no text", () => {
  // The lone 9 is a component of one cell, under the minimum of 8. The row of 4s passes the cell
  // threshold of 0.3, but its mean of 0.4 misses the 0.5 that a box needs.
  const map = mapFrom(
    "000000000000000000", //
    "099999999990000900", //
    "099999999990000000", //
    "000000000009900000", //
    "000000000000000000", //
    "044444444444444440", //
  );

  const { boxes } = dbPostprocess(map);

  // 12×3 cells, joined across the corner; they grow by 1.6 × 36 / 30 sideways, by a third of their height upwards.
  expect(boxes).toEqual([{ left: 0, top: 0, right: 14, bottom: 5, score: expect.closeTo(0.9) }]);
});

test("a box within a larger one is dropped", () => {
  // The inner bar touches the ring nowhere, so it is a component of its own. Grown, it covers 40
  // cells, all of them inside the grown ring.
  const ring = mapFrom(
    ...["99999999999999", "90000000000009", "90000000000009", "90099999999009", "90099999999009"],
    ...["90000000000009", "90000000000009", "99999999999999"],
  );

  expect(dbPostprocess(ring).boxes).toHaveLength(1);
});

// The first line is 80 cells long and 2 thick, enough to be measured: 1600 / 85320 gives about
// 0.019. The word has 18 cells in 8 columns, far shorter than 20 times its thickness, so it is
// left out and the slope stays 0.
test.each([
  {
    text: "a sinking line",
    map: mapFrom("9".repeat(40) + "0".repeat(40), "9".repeat(80), "0".repeat(40) + "9".repeat(40)),
    slope: 0.019,
  },
  { text: "a word with a capital letter", map: mapFrom("99000000", "99999999", "99999999"), slope: 0 },
])("$text has the slope $slope", ({ map, slope }) => {
  expect(dbPostprocess(map).slope).toBeCloseTo(slope, 3);
});

const box = (left: number, top: number, right: number, bottom: number): DetectionBox => ({
  ...{ left, top, right, bottom },
  score: 0.8,
});

// Each case turns on one limit: a gap of 8 is within 0.9 × 10 and one of 10 is not; an overlap of
// 2 is less than half the height; heights of 10 and 21 have a ratio below 0.5.
test.each([
  { second: "close by in the same line", boxes: [box(0, 0, 50, 10), box(58, 1, 90, 11)], rows: 1 },
  { second: "in the next column", boxes: [box(0, 0, 50, 10), box(60, 0, 90, 10)], rows: 2 },
  { second: "in the next line", boxes: [box(0, 0, 50, 10), box(0, 8, 50, 18)], rows: 2 },
  { second: "more than twice as high", boxes: [box(0, 5, 50, 15), box(52, 0, 90, 21)], rows: 2 },
])("a box $second", ({ boxes, rows }) => {
  expect(mergeDetRowBoxes(boxes)).toHaveLength(rows);
});

// The outer cells of a line overlap by only 2 of 10, neighbours by 6. The row therefore holds
// together only because each cell is compared with the one before it.
test("cells of a slanting table stay apart and are read from left to right", () => {
  const cell = (left: number, top: number) => box(left, top, left + 40, top + 10);
  const firstLine = [cell(0, 8), cell(100, 4), cell(200, 0)];
  const secondLine = [cell(0, 24), cell(100, 20), cell(200, 16)];

  expect(mergeDetRowBoxes([...secondLine, ...firstLine].reverse())).toEqual([...firstLine, ...secondLine]);
});
