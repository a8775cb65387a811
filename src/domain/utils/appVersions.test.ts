/*
 * Fixes the order of versions, then how build numbers decide between equal ones.
 */
import { expect, test } from "vitest";
import { compareSemver, isUpdateAvailable } from "./appVersions.ts";

// Places compare as numbers, so 10 is above 9, and a missing place counts as 0. "v9" begins with
// no digit, so it is 0 with a tail and ranks below 1.
test.each([
  ["1.10", "1.9", 1],
  ["1.2", " 01.2.0 ", 0],
  ["1.2.0-beta", "1.2.0", 1],
  ["1.2.0-beta", "1.2.0-rc", -1],
  ["v9.0", "1.0", -1],
])("%s against %s is %i", (a, b, order) => {
  expect(compareSemver(a, b)).toBe(order);
});

test.each([
  { running: ["1.4.0", 57], offered: ["1.4.0", "58"], expected: true },
  { running: ["1.4.0", 57], offered: ["1.4.0", 57], expected: false },
  { running: ["1.4.0", null], offered: ["1.4.0", 58], expected: false },
  { running: ["1.4.0", null], offered: ["1.4.1", null], expected: true },
  { running: ["1.4.0", 57], offered: ["1.3.9", 99], expected: false },
  { running: ["1.4.0", 57], offered: ["", 58], expected: false },
] as const)("$offered over $running: $expected", ({ running, offered, expected }) => {
  expect(isUpdateAvailable(running[0], offered[0], running[1], offered[1])).toBe(expected);
});
