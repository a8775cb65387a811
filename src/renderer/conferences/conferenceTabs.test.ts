/*
 * Checks the two ways of grouping one list: tabs, which may overlap, and sections, which may not.
 * The shared sample includes a state that has no tab of its own.
 */
import { expect, test } from "vitest";
import { countedTabs, inSections } from "./conferenceTabs.ts";

const conference = (
  id: number,
  status: string,
  conference_type: "persistent" | "scheduled" = "scheduled",
) => ({
  id,
  status,
  conference_type,
});

const CONFERENCES = [
  conference(1, "ended"),
  conference(2, "ended", "persistent"),
  conference(3, "upcoming"),
  conference(4, "live", "persistent"),
  conference(5, "postponed"),
  conference(6, "live"),
];

test("a permanent room that is on counts twice, and one that nobody is in is not over", () => {
  const counts = countedTabs(CONFERENCES).map(({ value, count }) => [value, count]);
  // Number 4 counts as live and persistent, 2 as persistent but not ended, and 5 only under the
  // empty value.
  expect(Object.fromEntries(counts)).toEqual({ "": 6, live: 2, persistent: 2, upcoming: 1, ended: 1 });
});

test("each conference stands in one section, in the order of the list", () => {
  const { rows, sections } = inSections(CONFERENCES);
  expect(rows.map(({ id }) => id)).toEqual([4, 6, 2, 3, 5, 1]);
  // The postponed 5 joins 3 in the third section, which takes whatever hasn't ended.
  expect(sections.map(({ count }) => count)).toEqual([2, 1, 2, 1]);
  expect(inSections([conference(1, "ended")]).sections).toHaveLength(1);
});
