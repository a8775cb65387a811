/*
 * Feeds made-up blocks to levelSpeech and checks gain, speech detection and resampling, first on
 * one block and then across the seams of ten.
 */
import { expect, test } from "vitest";
import { levelSpeech } from "./levelSpeech.ts";

// The gain is 0.05 / level, kept between 0.3 and 8: 0.5 gets 0.3, 0.1 gets 0.5, 0.01 gets 5, and
// 0.001 would get 50 but stops at 8.
test.each([
  { voice: "a loud one", level: 0.5, expected: 0.15, isSpeech: true },
  { voice: "a usual one", level: 0.1, expected: 0.05, isSpeech: true },
  { voice: "a quiet one", level: 0.01, expected: 0.05, isSpeech: true },
  { voice: "noise", level: 0.001, expected: 0.008, isSpeech: false },
])("$voice is brought near the usual loudness", ({ level, expected, isSpeech }) => {
  const sound = levelSpeech(48_000)(new Float32Array(4096).fill(level));
  expect(sound.isSpeech).toBe(isSpeech);
  // 48,000 to 16,000 is a step of 3, and the positions 0 to 4092 make 1365 samples.
  expect(sound.samples).toHaveLength(1365);
  expect(sound.samples[100]).toBeCloseTo(expected);
});

test("the sound of several blocks keeps its length and its shape", () => {
  const level = levelSpeech(44_100);
  const tone = Float32Array.from({ length: 4096 * 10 }, (_, index) => 0.1 * Math.sin(index / 100));
  const samples = Array.from({ length: 10 }, (_, index) =>
    level(tone.subarray(index * 4096, (index + 1) * 4096)),
  );
  const heard = samples.flatMap((sound) => sound.samples);
  expect(Math.abs(heard.length - (tone.length * 16_000) / 44_100)).toBeLessThan(10);
  const jumps = heard.slice(1).map((sample, index) => Math.abs(sample - (heard[index] ?? 0)));
  // A block gives about 1486 samples, so the first seam is left out.
  expect(Math.max(...jumps.slice(1500))).toBeLessThan(0.005);
});
