/*
 * These tests run the tab functions over small states written as text and compare the resulting
 * order and active tab. A helper builds a state from letters, and another turns a state back into
 * text with the active tab in brackets, so a case reads as before and after. The other tests cover
 * unchanged states, the hub, and the readers and comparisons that take no state.
 */
import { expect, test } from "vitest";
import type { ViewName } from "../../domain/utils/tabView.ts";
import {
  activateTab,
  closeAllTabs,
  closeOtherTabs,
  closeTab,
  closeTabsToTheRight,
  goHome,
  isSameEntity,
  moveTab,
  newTab,
  readHandedTabs,
  reloadTab,
  showHome,
  type TabsState,
  validTabs,
} from "./model.ts";

/** Tabs a, b, c … in order, one of them active; "a:hub" gives the view. */
function tabs(text: string, activeTabId: string): TabsState {
  // The letter replaces the id that newTab counts up, so cases can name tabs. Nothing checks
  // activeTabId here, which lets a test build a state whose active tab does not exist.
  return {
    tabs: text.split(" ").map((part) => {
      const [id = "", name = "documents"] = part.split(":") as [string, ViewName?];
      return { ...newTab({ kind: name, view: { name } }), id };
    }),
    activeTabId,
  };
}

const shown = (state: TabsState) =>
  state.tabs.map(({ id }) => (id === state.activeTabId ? `[${id}]` : id)).join(" ");

// At the right end no tab slides into the gap: closing c leaves a and b, index 2 is empty, so b
// comes forward. A target of 99 is cut to 2, and NaN falls back to 0.
test.each<[string, (state: TabsState) => TabsState, TabsState, string]>([
  ["close the active one in the middle", (s) => closeTab(s, "b"), tabs("a b c", "b"), "a [c]"],
  ["close the active one at the end", (s) => closeTab(s, "c"), tabs("a b c", "c"), "a [b]"],
  ["close one in the background", (s) => closeTab(s, "a"), tabs("a b c", "b"), "[b] c"],
  ["close others", (s) => closeOtherTabs(s, "b"), tabs("a b c", "a"), "[b]"],
  ["close right, the active one included", (s) => closeTabsToTheRight(s, "a"), tabs("a b c", "c"), "[a]"],
  ["close right, the active one stays", (s) => closeTabsToTheRight(s, "b"), tabs("a b c", "a"), "[a] b"],
  ["move past the end", (s) => moveTab(s, "a", 99), tabs("a b c", "a"), "b c [a]"],
  ["move to nowhere", (s) => moveTab(s, "c", Number("x")), tabs("a b c", "a"), "c [a] b"],
  ["go home with a hub elsewhere", goHome, tabs("a:hub b c", "b"), "a [c]"],
  ["show the hub that is there", showHome, tabs("a b:hub c", "c"), "a [b] c"],
])("%s", (_, change, before, after) => {
  expect(shown(change(before))).toBe(after);
});

test.each<[string, (state: TabsState) => TabsState]>([
  ["close the only tab", (s) => closeTab(s, "a")],
  ["close an unknown tab", (s) => closeTab(s, "z")],
  ["close right of the last", (s) => closeTabsToTheRight(s, "a")],
  ["activate the active one", (s) => activateTab(s, "a")],
  ["activate an unknown one", (s) => activateTab(s, "z")],
  ["move to where it stands", (s) => moveTab(s, "a", 5)],
])("nothing changes: %s", (_, change) => {
  // toBe compares identity, so an equal copy would fail. Moving to 5 is cut to 0, where the only
  // tab already stands.
  const state = tabs("a", "a");
  expect(change(state)).toBe(state);
});

test("going home without another hub turns the tab into the hub, closing all keeps its id", () => {
  const home = { view: { name: "hub" }, sectionFrom: "hub" };
  // Only view and sectionFrom are patched, so the tab keeps the kind it was opened with.
  expect(goHome(tabs("a b", "b")).tabs[1]).toMatchObject({ id: "b", kind: "documents", ...home });
  // The reload sets reloadSeq to 1 first, to show that closing all builds the tab anew and drops
  // the count.
  const closed = closeAllTabs(reloadTab(tabs("a b", "b")));
  expect(closed.tabs).toEqual([{ id: "b", kind: "hub", title: "", ...home }]);
});

test("tabs put aside are taken back only with their active one", () => {
  expect(validTabs(tabs("a b", "z"))).toBeNull();
  expect(validTabs(undefined)).toBeNull();
  expect(validTabs(tabs("a b", "b"))).not.toBeNull();
});

test("two views are the same entity by the text of their ids", () => {
  expect(isSameEntity({ name: "dialogs", dialogId: 3 }, { name: "dialogs", dialogId: "3" })).toBe(true);
  expect(isSameEntity({ name: "dialogs", dialogId: 3 }, { name: "dialogs" })).toBe(false);
  // Without any id there is nothing to compare, so two plain lists are not one entity.
  expect(isSameEntity({ name: "dialogs" }, { name: "dialogs" })).toBe(false);
  expect(isSameEntity({ name: "document", documentId: 3 }, { name: "dialogs", dialogId: 3 })).toBe(false);
});

test("reads one handed tab or several", () => {
  const view = { name: "tags" };
  expect(readHandedTabs({ view, title: "Теги" })).toEqual([{ view, title: "Теги" }]);
  // An empty view has no name and null reads as an empty record, so both are dropped without
  // spoiling the good item.
  expect(readHandedTabs({ items: [{ view }, { view: {} }, null], group: "stock" })).toEqual([
    { view, title: "" },
  ]);
  expect(readHandedTabs(null)).toEqual([]);
});
