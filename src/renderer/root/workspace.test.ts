/*
 * These tests run the pure workspace functions on hand-made group lists and compare the returned
 * states. Switching away from a group stores its tabs in `tabSets`, switching back restores them,
 * and a list without the group drops them. A window with a pinned group keeps that group active
 * whatever the list says.
 */
import { expect, test } from "vitest";
import { addTab, newTab } from "../tabs/model.ts";
import { changeTabsOf, type Group, newWorkspace, takeGroups } from "./workspace.ts";

/**
 * The first name becomes the active group. The cast is enough because `takeGroups` reads only
 * these two fields.
 */
const connections = (active: string, ...others: string[]) =>
  [active, ...others].map((short_name) => ({ short_name, is_active: short_name === active }) as Group);

test("a group that was forgotten and connected again has none of its old tabs", () => {
  const document = newTab({ kind: "document", view: { name: "document", documentId: 5 } });
  let workspace = takeGroups(newWorkspace(null, null), connections("sales", "logistika"));
  workspace = changeTabsOf(workspace, "sales", (tabs) => addTab(tabs, document));

  const away = takeGroups(workspace, connections("logistika", "sales"));
  expect(takeGroups(away, connections("sales")).tabs.tabs).toContain(document);

  // A list without "sales" drops its stored set, so its return starts from one fresh tab.
  const forgotten = takeGroups(away, connections("logistika"));
  expect(takeGroups(forgotten, connections("sales", "logistika")).tabs.tabs).not.toContain(document);
});

test("in a window of its own a group stays the active one", () => {
  const popout = newWorkspace({ name: "document", documentId: 5 }, "sales");
  const { groups, tabs } = takeGroups(popout, connections("logistika", "sales"));
  expect(groups?.map(({ is_active }) => is_active)).toEqual([false, true]);
  expect(tabs).toBe(popout.tabs);
});
