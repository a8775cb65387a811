/*
 * Remembers one deletion in window group "a" and asks whether a listed document is taken for the
 * deleted one.
 */
import { expect, test } from "vitest";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";
import { DocTombstones } from "./DocTombstones.ts";

// Two uuids decide whatever the ids say: 42 and 7 with uuid "a" are one document. Where a uuid is
// missing, the ids count, as text, so "42" equals 42.
test.each([
  { deleted: { serverId: 42, uuid: "a" }, listed: { serverId: 7, uuid: "a" }, isKnown: true },
  { deleted: { serverId: 42, uuid: "a" }, listed: { serverId: 42, uuid: "b" }, isKnown: false },
  { deleted: { serverId: "42", uuid: "a" }, listed: { serverId: 42 }, isKnown: true },
  { deleted: { serverId: 42 }, listed: { serverId: "42", uuid: "b" }, isKnown: true },
  { deleted: { uuid: "" }, listed: { uuid: "" }, isKnown: false },
  { deleted: { serverId: 42, uuid: "a" }, listed: { serverId: 42, uuid: "a" }, group: "b", isKnown: false },
])("after $deleted, $listed is known: $isKnown", ({ deleted, listed, group = "a", isKnown }) => {
  const tombstones = new DocTombstones();
  withWindowGroup("a", () => tombstones.rememberDocTombstone(deleted));
  expect(withWindowGroup(group, () => tombstones.isDocTombstoned(listed))).toBe(isKnown);
});
