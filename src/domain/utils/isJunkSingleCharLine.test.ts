/*
 * Runs eight lines through the check at once; what the filter keeps is what counts as junk.
 */
import { expect, test } from "vitest";
import { isJunkSingleCharLine } from "./isJunkSingleCharLine.ts";

test("only digits and one-letter words stand alone in a line", () => {
  expect(["в", "Я", "7", "ж", "Q", ".", "", "да"].filter(isJunkSingleCharLine)).toEqual(["ж", "Q", "."]);
});
