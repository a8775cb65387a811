/*
 * Checks that a blank is added only where the words would touch the text, and that the caret stops
 * before the blank that follows.
 */
import { expect, test } from "vitest";
import { insertAtCaret } from "./insertAtCaret.ts";

test.each([
  { text: "ab", from: 1, to: 1, value: "a X b", caret: 3 },
  { text: "Сравни ", from: 7, to: 7, value: "Сравни X", caret: 8 },
  { text: "Сравни всё вместе", from: 7, to: 10, value: "Сравни X вместе", caret: 8 },
])("$value", ({ text, from, to, value, caret }) => {
  expect(insertAtCaret(text, from, to, "X")).toEqual({ value, caret });
});
