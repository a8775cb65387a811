/*
 * Checks two menus as plain data: which roles a right click offers for a set of edit flags, and
 * which version text the last application menu shows. The second runs its entry against the fake
 * shell and reads back the recorded message box.
 */
import { expect, test } from "vitest";
import { FakeShell } from "../desktop/FakeShell.ts";
import { buildAppMenu } from "./appMenu.ts";
import { buildContextMenuItems } from "./contextMenu.ts";

const all = { isEditable: true, canCut: true, canCopy: true, canPaste: true, canSelectAll: true };

// canPaste stays true in the last two rows though no paste is expected, so the flag alone must not
// bring the item.
test.each([
  { where: "selected text in a field", target: all, roles: ["cut", "copy", "paste", "select-all"] },
  {
    where: "an empty field",
    target: { ...all, canCut: false, canCopy: false },
    roles: ["paste", "select-all"],
  },
  {
    where: "selected text of the page",
    target: { ...all, isEditable: false },
    roles: ["copy", "select-all"],
  },
  {
    where: "a place without text",
    target: { isEditable: false, canCut: false, canCopy: false, canPaste: true, canSelectAll: false },
    roles: [],
  },
])("a right click on $where offers $roles", ({ target, roles }) => {
  // An item without a role maps to false, so the comparison fails on it too.
  expect(buildContextMenuItems(target).map((item) => "role" in item && item.role)).toEqual(roles);
});

test.each([
  { build: 77, detail: "Версия 1.4.2 (сборка 77)" },
  { build: null, detail: "Версия 1.4.2" },
])("the last menu tells the version: $detail", ({ build, detail }) => {
  const shell = new FakeShell({ folder: "unused", appVersion: "1.4.2" });
  buildAppMenu(shell, build);
  const help = shell.applicationMenu.at(-1);
  const about = help && "items" in help ? help.items[0] : undefined;
  if (about && "run" in about) about.run();
  expect(shell.messageBoxes).toEqual([
    { title: "О программе", message: "Korvan", detail, button: "Закрыть" },
  ]);
});
