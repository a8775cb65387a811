/*
 * Follows the shared store through three lists and checks that subscribers hear of a changed live
 * set, not of every list.
 */
import { expect, test, vi } from "vitest";
import { liveConferences } from "./liveConferences.ts";

test("tells only when another conference is live, and forgets none that a list leaves out", () => {
  const onChange = vi.fn();
  liveConferences.subscribe(onChange);
  liveConferences.ingest([{ id: 1, status: "live" }, { id: 2, status: "upcoming" }, { id: 3 }]);
  const first = liveConferences.liveIds();
  liveConferences.ingest([{ id: 2, status: "ended" }]);
  // The same object, not merely an equal one: the live set didn't change, so nothing was
  // published.
  expect(liveConferences.liveIds()).toBe(first);
  expect([...first]).toEqual([1]);

  liveConferences.ingest([{ id: 1, status: "ended" }]);
  expect([...liveConferences.liveIds()]).toEqual([]);
  expect(onChange).toHaveBeenCalledTimes(2);
});
