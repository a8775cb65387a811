/*
 * Checks that an id of 0 still ends the path, while an empty one adds nothing.
 */
import { expect, test } from "vitest";
import { buildSitePath } from "./sitePath.ts";

test.each([
  ["dunmara", "ai", 0, "/g/dunmara/ai/0"],
  ["dunmara", "ai", "", "/g/dunmara/ai"],
  ["", "ai", 5, ""],
  ["dunmara", null, 5, ""],
])("group %j, section %j, id %j: %j", (group, section, id, path) => {
  expect(buildSitePath(group, section, id)).toBe(path);
});
