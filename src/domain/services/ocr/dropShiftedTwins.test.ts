/*
 * Runs `dropShiftedTwins` with a stub in place of the models, which gives every crop the same
 * reading. A "я" in the result therefore shows that a line was read again, while "а" or "б" shows
 * that the first reading stayed.
 */
import { expect, test } from "vitest";
import type { OcrLine } from "../../utils/ocrLine.ts";
import { dropShiftedTwins } from "./dropShiftedTwins.ts";

const page = { rgb: new Uint8Array(200 * 60 * 3), width: 200, height: 60 };

/** Reads every line as "я" with this probability. */
const modelsReading = (conf: number) => ({
  detect: async () => ({ data: new Float32Array(), dims: [] }),
  // One step with three classes: blank, "я" and space.
  readLine: async () => ({ data: Float32Array.of(0, conf, 0), dims: [1, 1, 3] }),
  lineHeight: 48,
  characters: ["я"],
});

const line = (text: string, x: number, y: number, conf: number): OcrLine => ({
  ...{ text, conf },
  frame: { x, y, width: 100, height: 20 },
});

// Frames 0–100 and 30–130 share 70 of 100 in width, so they are twins spanning 130. The new
// reading must reach 0.98 of the winner's: 0.92 beats 0.882, but not 0.970. In the last case only
// 2 of 20 rows are shared.
test.each([
  { second: "less sure", lines: [line("а", 0, 0, 0.9), line("б", 30, 2, 0.8)], kept: ["я 0+130"] },
  { second: "surer", lines: [line("а", 0, 0, 0.8), line("б", 30, 2, 0.9)], kept: ["я 0+130"] },
  {
    second: "so sure that nothing reads better",
    lines: [line("а", 0, 0, 0.8), line("б", 30, 2, 0.99)],
    kept: ["б 30+100"],
  },
  {
    second: "in the next line",
    lines: [line("а", 0, 0, 0.9), line("б", 30, 18, 0.9)],
    kept: ["а 0+100", "б 30+100"],
  },
])("of two readings, the second $second", async ({ lines, kept }) => {
  const remaining = await dropShiftedTwins(modelsReading(0.92), page, lines);

  expect(remaining.map(({ text, frame }) => `${text} ${frame.x}+${frame.width}`)).toEqual(kept);
});
