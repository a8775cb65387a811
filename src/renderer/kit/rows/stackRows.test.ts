import { expect, test } from "vitest";
import { stackRows } from "./stackRows.ts";

test("rows of different heights stand below each other, each section under its heading", () => {
  const heights = [10, 20, 30, 40];
  const stack = stackRows(4, (index) => heights[index] ?? 0, { sections: [1, 3], headingHeight: 5 });
  expect(stack.blocks).toEqual([
    { from: 0, to: 1, top: 0, height: 15 },
    { from: 1, to: 4, top: 15, height: 95 },
  ]);
  expect([0, 1, 2, 3].map(stack.topOf)).toEqual([5, 20, 40, 70]);
  // A heading belongs to the row below it, and what lies beyond the ends to the row at that end.
  expect([-9, 14, 15, 19, 39, 40, 999].map(stack.indexAt)).toEqual([0, 0, 1, 1, 1, 2, 3]);
});
