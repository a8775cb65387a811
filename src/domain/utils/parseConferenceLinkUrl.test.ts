/*
 * Checks which invitation parseConferenceLinkUrl picks from a text and where its hash ends.
 */
import { expect, test } from "vitest";
import { parseConferenceLinkUrl } from "./parseConferenceLinkUrl.ts";

// A path that names a group wins over an earlier one without. A hash ends in a letter, digit or
// underscore, so "ab-c_12-" loses its last hyphen and "ab----" becomes too short.
test.each([
  { text: "/guest/abcdef /g/sales/conferences/moderator/ab-c_12-", group: "sales", hash: "ab-c_12" },
  { text: "https://korvan.example/?next=/moderator/abcdef", hash: "abcdef" },
  {
    text: "https://away.example/?to%3Dhttps://korvan.example/g/my-team/conferences/moderator/abcdef",
    server: "https://korvan.example",
    group: "my-team",
    hash: "abcdef",
  },
  { text: "https://korvan.example/moderator/ab----", hash: null },
])("$text", ({ text, hash, ...names }) => {
  // A null hash makes the whole expectation null.
  const link = hash && { kind: "moderator", hash, ...names };
  expect(parseConferenceLinkUrl(text)).toEqual(link);
});
