/*
 * Checks that tokens show only beside a time, and that broken JSON gives null, which `?.` turns
 * into undefined here.
 */
import { expect, test } from "vitest";
import { parseMessageStats } from "./messageStats.ts";

test.each([
  ['{"durationMs":12400,"promptTokens":1500}', "12 с · 1500+0 ток."],
  ['{"durationMs":12400,"promptTokens":null,"completionTokens":null}', "12 с"],
  ['{"promptTokens":1500}', ""],
  ["{", undefined],
])("the stored facts %s of an answer read %j", (stats, summary) => {
  expect(parseMessageStats(stats)?.summary).toBe(summary);
});
