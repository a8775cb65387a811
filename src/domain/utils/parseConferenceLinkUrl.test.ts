import { expect, test } from "vitest";
import { parseConferenceLinkUrl } from "./parseConferenceLinkUrl.ts";

test.each([
  { text: "/guest/abcdef /g/sales/conferences/moderator/ab-c_12-", group: "sales", hash: "ab-c_12" },
  { text: "https://korvan.example/?next=/moderator/abcdef", hash: "abcdef" },
  // Not the name of a group as the service gives them: the connected groups are asked.
  { text: "https://korvan.example/g/my-team/conferences/moderator/abcdef", hash: "abcdef" },
  { text: "https://korvan.example/moderator/ab----", hash: null },
])("$text", ({ text, hash, group }) => {
  const link = hash && { kind: "moderator", hash, ...(group && { group }) };
  expect(parseConferenceLinkUrl(text)).toEqual(link);
});
