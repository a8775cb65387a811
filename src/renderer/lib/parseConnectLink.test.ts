/*
 * Checks which links name a group to connect, and where that name ends.
 */
import { expect, test } from "vitest";
import { parseConnectLink } from "./parseConnectLink.ts";

// `%E0` alone is not valid UTF-8: decoding throws, and the name comes back raw.
test.each([
  ["korvan://connect?g=dunmara", "dunmara"],
  ["korvan://connect/?from=mail&g=alpha_2#x", "alpha_2"],
  ["korvan://g/dunmara/", "dunmara"],
  ["korvan://g/dunmara?from=mail", "dunmara"],
  ["korvan://g/%E0", "%E0"],
  ["korvan://connect?g=", null],
  ["korvan://connect?group=dunmara", null],
  ["korvan://chat?g=dunmara", null],
])("%s asks to connect %j", (link, group) => {
  expect(parseConnectLink(link)).toBe(group);
});
