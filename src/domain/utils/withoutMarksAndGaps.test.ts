/*
 * Checks that blanks and invisible characters can't hold the end of a name far away from its
 * beginning, while columns and ordinary typography survive.
 */
import { expect, test } from "vitest";
import { withoutMarksAndGaps } from "./withoutMarksAndGaps.ts";

test.each(["\u2800\u200b", " \u200e\u2060", "\u00a0\t", "\u00a0\u00a0\u00a0\r\n", "\u0001"])(
  "a name with many %j between its parts shows no gap",
  (gap) => {
    const shown = withoutMarksAndGaps(`Счёт 3.pdf${gap.repeat(150)}.exe`);
    // A page joins ordinary blanks and ends of lines by itself.
    expect(shown.replace(/[ \r\n]+/g, " ")).toMatch(/^Счёт 3\.pdf\s{1,4}\.exe$/);
  },
);

test("columns that a gap holds apart stay apart", () => {
  expect(withoutMarksAndGaps(`1${"\u00a0".repeat(12)}84 500,00`)).toBe("1\u00a0\u00a0\u00a084 500,00");
});

test("ordinary texts stay as they are", () => {
  // Nothing here reaches four wide characters in a row, and the joiners and the soft hyphen follow
  // no blank.
  const text = "1\u00a0000\u00a0000 руб. 👩‍❤️‍👨 пере\u00adнос\n\n\u00a0\u00a0\u00a0Абзац\r\r\r\r  код";
  expect(withoutMarksAndGaps(text)).toBe(text);
});
