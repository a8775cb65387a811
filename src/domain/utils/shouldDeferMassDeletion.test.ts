/*
 * Pins when a short list from the server must not yet lead to deletions.
 */
import { expect, test } from "vitest";
import { shouldDeferMassDeletion } from "./shouldDeferMassDeletion.ts";

// An empty list waits even without a previous count. Otherwise 5 missing of 11 is under half, and
// 5 seen against 10 before is exactly half, so neither waits.
test.each([
  { seen: 0, missing: 1, previous: null, waits: true },
  { seen: 10, missing: 4, previous: 100, waits: false },
  { seen: 5, missing: 5, previous: null, waits: false },
  { seen: 5, missing: 5, previous: 20, waits: true },
  { seen: 5, missing: 5, previous: 10, waits: false },
  { seen: 6, missing: 5, previous: 100, waits: false },
  { seen: Number.NaN, missing: 50, previous: 100, waits: false },
])(
  "$seen listed, $missing missing, $previous before: waits is $waits",
  ({ seen, missing, previous, waits }) => {
    const counts = { seenCount: seen, missingCount: missing, previousCleanCount: previous };
    expect(shouldDeferMassDeletion(counts)).toBe(waits);
  },
);
