/*
 * Feeds pairs of times to compareByUpdatedAt and expects the side changed last, or a tie.
 */
import { expect, test } from "vitest";
import { compareByUpdatedAt } from "./compareByUpdatedAt.ts";

const noon = "2026-03-14T12:00:00.000Z";

// 15:00 at +03:00 is noon in UTC, hence the tie. "5" fails the date pattern and counts as 0.
test.each([
  { local: noon, server: "2026-03-14T15:00:00.000+03:00", winner: "tie" },
  { local: noon, server: "2026-03-14T12:00:00.001Z", winner: "server" },
  { local: "2026-03-14T12:00:00.001Z", server: noon, winner: "local" },
  { local: noon, server: null, winner: "local" },
  { local: "5", server: noon, winner: "server" },
  { local: "yesterday", server: undefined, winner: "tie" },
])("$local here and $server there: $winner", ({ local, server, winner }) => {
  expect(compareByUpdatedAt({ updated_at: local }, { updated_at: server })).toBe(winner);
});
