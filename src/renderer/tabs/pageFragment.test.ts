/*
 * Checks which window fragments yield a pop-out's tab and pinned group, and which yield null.
 */
import { expect, test } from "vitest";
import { readPinnedGroup, readPopoutView } from "./pageFragment.ts";

const fragment = (view: unknown) =>
  `#korvan-tab=${encodeURIComponent(JSON.stringify(view))}&korvan-group=alpha-2`;

test("reads the tab and the group of a pop-out", () => {
  // The & in the name is percent-encoded, so splitting the fragment at & does not cut the JSON
  // short.
  const view = { name: "documents", tagId: 5, tagName: "Счета & акты" };
  expect(readPopoutView(fragment(view))).toEqual(view);
  expect(readPinnedGroup(fragment(view))).toBe("alpha-2");
});

test.each([fragment({ name: "profile" }), fragment(["hub"]), fragment(null), "#korvan-tab=%7B", "#x", ""])(
  "%j makes no pop-out",
  (text) => {
    expect(readPopoutView(text)).toBeNull();
  },
);

test("a group named inside the tab's text pins nothing", () => {
  expect(readPinnedGroup("#korvan-tab=x-korvan-group=alpha")).toBeNull();
});
