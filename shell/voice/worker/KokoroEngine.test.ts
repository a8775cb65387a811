/*
 * Checks how loudness is evened out and how a voice file is cut into styles, both without loading
 * a model.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../../testing/temporaryFolder.ts";
import { loadVoicepack, normalizePeak } from "./KokoroEngine.ts";

// One case for each rule: silence is left alone, 0.1 would need a gain of 9 but gets at most 4,
// and -1.8 is halved.
test.each([
  { peak: 0.00005, loudness: 0.00005 },
  { peak: 0.1, loudness: 0.4 },
  { peak: -1.8, loudness: 0.9 },
])("sound that peaks at $peak comes out at $loudness", ({ peak, loudness }) => {
  const [quiet = 0, loudest = 0] = normalizePeak(Float32Array.of(peak / 2, peak));
  expect(Math.abs(loudest)).toBeCloseTo(loudness, 6);
  expect(Math.abs(quiet)).toBeCloseTo(loudness / 2, 6);
});

test("a voice has a style for every length of text", () => {
  const file = join(temporaryFolder(), "anna.bin");
  // Each row is filled with its own number, so a cut in the wrong place shows at its first or last
  // value.
  const numbers = Float32Array.from({ length: 510 * 256 }, (_, index) => Math.trunc(index / 256));
  writeFileSync(file, numbers);
  const styles = loadVoicepack(file);
  expect(styles.map((style) => [style.length, style[0], style[255]])).toEqual(
    Array.from({ length: 510 }, (_, row) => [256, row, row]),
  );

  // The view starts at the second byte, which leaves the file one byte short.
  writeFileSync(file, new Uint8Array(numbers.buffer, 1));
  expect(() => loadVoicepack(file)).toThrow("voicepack size 522239 != 522240 (anna.bin)");
});
