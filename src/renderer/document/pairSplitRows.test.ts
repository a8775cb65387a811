/*
 * Checks the pairing by line numbers: deletions 1 and 2 meet the single addition 3, so 2 stands
 * alone, and the trailing addition 5 has no left side.
 */
import { expect, test } from "vitest";
import type { DiffLine } from "../../domain/services/client/versions.ts";
import { pairSplitRows } from "./pairSplitRows.ts";

test("lines that took the place of others stand beside them, unchanged ones on both sides", () => {
  const ops = ["ctx", "del", "del", "add", "ctx", "add"] as const;
  const lines: DiffLine[] = ops.map((op, index) => ({ op, text: `${index}` }));
  expect(pairSplitRows(lines).map(({ left, right }) => [left?.text, right?.text])).toEqual([
    ["0", "0"],
    ["1", "3"],
    ["2", undefined],
    ["4", "4"],
    [undefined, "5"],
  ]);
});
