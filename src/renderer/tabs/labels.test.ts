/*
 * Pins down how tabs are named and how a group gets its colour, including the fallbacks for
 * missing titles and names.
 */
import { expect, test } from "vitest";
import { fullTabLabel, groupColour, tabLabel } from "./labels.ts";
import { newTab } from "./model.ts";

test("a home tab is called after what it shows, every other after its title", () => {
  expect(tabLabel(newTab({ kind: "hub", title: "Договор", view: { name: "dialogs" } }))).toBe("Чаты");
  expect(tabLabel(newTab({ kind: "document", title: "Договор", view: { name: "document" } }))).toBe(
    "Договор",
  );
  expect(tabLabel(newTab({ kind: "tags", view: { name: "tags" } }))).toBe("Теги");
  // With neither a title nor a name for its view, a tab gets the general word.
  expect(tabLabel(newTab({ kind: "mydocuments", view: { name: "mydocuments" } }))).toBe("Вкладка");
});

test("the full label leaves out what is missing", () => {
  const document = newTab({ kind: "document", title: "Договор", view: { name: "document" } });
  expect(fullTabLabel(document, "Продажи")).toBe("Документ · Договор · Продажи");
  // Empty rather than a lone separator, which lets `TabBar` fall back to the short label with
  // `||`.
  expect(fullTabLabel(newTab({ kind: "profile", view: { name: "profile" } }), null)).toBe("");
});

test.each([
  ["abc", "#673AB7"],
  ["alpha-team", "#009688"],
  ["", "#94a3b8"],
])("the group %j keeps its colour %s", (shortName, colour) => {
  expect(groupColour(shortName)).toBe(colour);
});
