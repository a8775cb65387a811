/*
 * Checks that listeners of the registry hear of a changed set of live conferences and not of every
 * list. The registry is one object for the whole module, so the steps build on each other.
 */
import { expect, test, vi } from "vitest";
import { LiveConferenceRegistry } from "./LiveConferenceRegistry.ts";

test("tells only when another conference is live, and forgets one that was deleted", () => {
  const onChange = vi.fn();
  LiveConferenceRegistry.subscribe(onChange);
  LiveConferenceRegistry.ingest([{ id: 1, status: "live" }, { id: 2, status: "upcoming" }, { id: 3 }]);
  const first = LiveConferenceRegistry.liveIds();
  LiveConferenceRegistry.ingest([
    { id: 1, status: "live" },
    { id: 2, status: "ended" },
  ]);
  // `toBe` compares identity: conference 2 was not live before, so its end leaves {1} and the old
  // set object stays.
  expect(LiveConferenceRegistry.liveIds()).toBe(first);
  expect([...first]).toEqual([1]);

  // Each list replaces the one before: without 1 the set becomes empty, the second change after {}
  // to {1}.
  LiveConferenceRegistry.ingest([{ id: 2, status: "ended" }]);
  expect([...LiveConferenceRegistry.liveIds()]).toEqual([]);
  expect(onChange).toHaveBeenCalledTimes(2);
});
