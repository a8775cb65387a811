/*
 * Pins down which links count as invitations. The scheme may be in capitals, the parameters in
 * either order, and spaces around the hash are trimmed. Each refused link breaks one rule: a hash
 * of five characters, a leading hyphen, a capital in the kind, another host.
 */
import { expect, test } from "vitest";
import { parseConferenceAppLink } from "./conferenceAppLink.ts";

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
