/*
 * Covers stray spaces, a third word that is left out, a name winning over the e-mail, a blank name
 * and nothing at all.
 */
import { expect, test } from "vitest";
import { initialsOf } from "./personText.ts";

test.each([
  { name: "  анна  мария Иванова", email: "", expected: "АМ" },
  { name: "Анна", email: "b@example.org", expected: "А" },
  { name: "  ", email: "anna@example.org", expected: "A" },
  { name: "", email: "", expected: "?" },
])("the initials of $name <$email> are $expected", ({ expected, ...person }) => {
  expect(initialsOf(person)).toBe(expected);
});
