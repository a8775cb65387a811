/*
 * Pins initials and colours to exact values, so a change to the splitting or the hash shows up
 * here.
 */
import { expect, test } from "vitest";
import { avatarColor, avatarInitials } from "./avatar.ts";

// An empty name gives way to the email, but a single blank counts as a name, yields no words and
// ends as "?".
test.each([
  { person: { name: "Анна  Иванова Петровна" }, initials: "АИ" },
  { person: { name: "", email: "a.petrov@example.org" }, initials: "AP" },
  { person: { name: "Салтыков-Щедрин" }, initials: "СЩ" },
  { person: { name: " ", email: null }, initials: "?" },
])("$person has the initials $initials", ({ person, initials }) => {
  expect(avatarInitials(person)).toBe(initials);
});

test("a name has the same colour everywhere, however long it is", () => {
  // Worked out by hand: 31 × 1040 + 1073 = 33313, and 33313 mod 6 = 1.
  expect(avatarColor("Аб")).toBe("#0e7490");
  expect(avatarColor(null)).toBe("#4338ca");
  // Long enough for the sum to leave 32 bits behind.
  expect(avatarColor("Константинопольский")).toBe("#0f766e");
});
