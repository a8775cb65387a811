/*
 * Tries the comparison of answers at its two thresholds and across the two ways of marking
 * chapters.
 */
import { expect, test } from "vitest";
import { comparableAnswer, u268PrefixSimilar } from "./answerTexts.ts";

const common = (length: number) => "Договор действует. ".repeat(10).slice(0, length);

// The shorter text has 100 letters, so 80 in common just reach the share of 0.8 and 79 don't; 39
// equal letters are below the minimum of 40.
test.each([
  { one: common(80) + "x".repeat(20), other: common(80) + "y".repeat(900), similar: true },
  { one: common(79) + "x".repeat(21), other: common(79) + "y".repeat(900), similar: false },
  { one: common(39), other: common(39), similar: false },
])("$one.length and $other.length letters: similar $similar", ({ one, other, similar }) => {
  expect(u268PrefixSimilar(one, other)).toBe(similar);
  expect(u268PrefixSimilar(other, one)).toBe(similar);
});

test("a streamed answer is the stored one", () => {
  const stored = comparableAnswer("## Сроки\nДо конца марта.");
  expect(comparableAnswer("\n\n■ Сроки\nДо конца марта. ")).toBe(stored);
});
