/*
 * Checks that spans are cut by whole characters: the emoji is index 0, so "три" starts at 2, where
 * string units would put it at 3.
 */
import { expect, test } from "vitest";
import { cutBySpans } from "./cutBySpans.ts";

test("spans count characters, also those that take two units of a string", () => {
  const spans = [
    { start: 2, length: 3 },
    { start: 6, length: 1 },
  ];
  expect(cutBySpans("😀 три 4", spans)).toEqual([
    { text: "😀 ", isMarked: false },
    { text: "три", isMarked: true },
    { text: " ", isMarked: false },
    { text: "4", isMarked: true },
  ]);
});
