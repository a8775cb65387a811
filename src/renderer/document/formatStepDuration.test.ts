/*
 * Checks rounding at the edges: 59.96 stays in the seconds branch though it rounds to 60, and
 * 119.7 becomes 120 before it is split.
 */
import { expect, test } from "vitest";
import { formatStepDuration } from "./formatStepDuration.ts";

test.each([
  [2.5, "2,5 с"],
  [3, "3 с"],
  [59.96, "60 с"],
  [61, "1 мин 1 с"],
  [119.7, "2 мин 0 с"],
  [-1, "—"],
  [null, "—"],
])("%s s: %s", (seconds, text) => {
  expect(formatStepDuration(seconds)).toBe(text);
});
