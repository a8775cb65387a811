/*
 * Checks the conversions between an invitation's app link, its web page and the redirecting
 * address. Links that are no invitation must give null.
 */
import { expect, test } from "vitest";
import {
  buildConferenceAppLink,
  buildConferenceRedirectUrl,
  buildConferenceWebInviteUrl,
  parseConferenceAppLink,
} from "./conferenceAppLink.ts";
import { DEFAULT_BASE_URL, MAKER_ADDRESS } from "./settings.ts";

// A hash needs six characters and starts with a letter or digit, so "abcde" and "-bcdef" fail. The
// scheme ignores case, the kind does not.
test.each([
  { link: "KORVAN://conference?h=%20ab-c_12%20&k=moderator", invite: { hash: "ab-c_12", kind: "moderator" } },
  { link: "korvan://conference/?k=guest&h=abcdef#x", invite: { hash: "abcdef", kind: "guest" } },
  { link: "korvan://conference?h=abcde&k=guest", invite: null },
  { link: "korvan://conference?h=-bcdef&k=guest", invite: null },
  { link: "korvan://conference?h=abcdef&k=Guest", invite: null },
  { link: "korvan://conferences?h=abcdef&k=guest", invite: null },
])("$link", ({ link, invite }) => {
  expect(parseConferenceAppLink(link)).toEqual(invite);
});

test("an invitation keeps its kind and hash on the way from the web to the application and back", () => {
  // The group path and the last hyphen are gone in the result. The parser of app links would
  // accept that hyphen, so it is dropped when the web address is matched.
  const appLink = buildConferenceAppLink(`${DEFAULT_BASE_URL}/g/sales/conferences/moderator/ab-c_12-`);
  const invite = parseConferenceAppLink(appLink ?? "");
  expect(invite && buildConferenceWebInviteUrl(invite)).toBe(`${DEFAULT_BASE_URL}/moderator/ab-c_12`);
});

// The host is compared in lower case and up to its slash, which rules out a longer host that
// begins alike.
test.each([
  { link: "HTTPS://www.Korvan.example/guest/abcdef", isOurs: true },
  { link: "http://korvan.example/guest/abcdef", isOurs: false },
  { link: "https://korvan.example.evil.example/guest/abcdef", isOurs: false },
  { link: "https://korvan.example/guest/abcde", isOurs: false },
])("only our own invitations go through the redirecting page: $link", ({ link, isOurs }) => {
  const expected = isOurs ? `${MAKER_ADDRESS}/korvan-conf?u=${encodeURIComponent(link)}` : null;
  expect(buildConferenceRedirectUrl(link)).toBe(expected);
});
