/*
 * Checks in tables, without a window or a page, which addresses count as invitations or as ways
 * out of a meeting, and which ids and keys a room is known by.
 */
import { expect, test } from "vitest";
import { meetingIdOf } from "../../src/domain/utils/meetingIdOf.ts";
import { isConferenceJoinLinkUrl } from "./isConferenceJoinLinkUrl.ts";
import { isRoomExitNavigation, roomKeysOf } from "./roomRules.ts";

// Capitals in the scheme do no harm, but the path must be in small letters. Six characters such as
// `abcd-e` are enough after it, and five are not.
test.each([
  { url: "https://a.example/moderator/abcdef", isInvite: true },
  { url: "HTTPS://a.example/?next=/guest/abcd-e", isInvite: true },
  { url: "https://a.example/moderator/abcde", isInvite: false },
  { url: "https://a.example/Guest/abcdef", isInvite: false },
  { url: "https://a.example/guest/ab----", isInvite: false },
  { url: " https://a.example/guest/abcdef", isInvite: false },
  { url: null, isInvite: false },
])("$url invites: $isInvite", ({ url, isInvite }) => {
  expect(isConferenceJoinLinkUrl(url)).toBe(isInvite);
});

// Only null and undefined leave out a number, so serverId 0 still gives `s0`, while an empty
// meetingId is turned into null first.
test("a room is known by every id that is given, 0 included", () => {
  expect(roomKeysOf({ localId: 5, serverId: "12", meetingId: "abc" })).toEqual(["l5", "s12", "mabc"]);
  expect(roomKeysOf({ localId: null, serverId: 0, meetingId: "" })).toEqual(["s0"]);
});

// `meetingID` wins over `meetingId` in either order.
test.each([
  { query: "meetingId=b&meetingID=a%20c", meeting: "a c" },
  { query: "meetingID=&meetingId=b", meeting: "b" },
  { query: "meetingid=b", meeting: null },
])("$query leads to the meeting $meeting", ({ query, meeting }) => {
  expect(meetingIdOf(`https://room.example/join?${query}`)).toBe(meeting);
});

// The port belongs to the host, so the same name without 8443 is already outside.
test.each([
  { url: "https://room.example:8443/client?x=1", isExit: false },
  { url: "https://room.example/client", isExit: true },
  { url: "https://elsewhere.example:8443/", isExit: true },
  { url: "data:text/html,https://elsewhere.example/", isExit: false },
  { url: "korvan-room-leave:1", isExit: false },
  { url: "not an address", isExit: false },
])("going to $url leaves the meeting: $isExit", ({ url, isExit }) => {
  expect(isRoomExitNavigation("room.example:8443", url)).toBe(isExit);
});
