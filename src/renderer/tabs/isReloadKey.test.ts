/*
 * Checks which key presses count as a reload, with cases where the typed letter and the physical
 * key disagree.
 */
import { expect, test } from "vitest";
import { isReloadKey } from "./isReloadKey.ts";

/**
 * Spread first, so each case names only the modifiers it holds down and the rest stay false.
 */
const NO_MODIFIERS = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };

test.each([
  ["Ctrl+R", { key: "r", code: "KeyR", ctrlKey: true }, true],
  ["Ctrl+R in the Russian layout", { key: "к", code: "KeyR", ctrlKey: true }, true],
  ["Ctrl+P in the Dvorak layout", { key: "p", code: "KeyR", ctrlKey: true }, false],
  ["Ctrl+Shift+R", { key: "R", code: "KeyR", ctrlKey: true, shiftKey: true }, false],
  ["Cmd+R", { key: "r", code: "KeyR", metaKey: true }, true],
  ["Shift+F5", { key: "F5", code: "F5", shiftKey: true }, true],
  ["R alone", { key: "r", code: "KeyR" }, false],
])("%s", (_, press, expected) => {
  expect(isReloadKey({ ...NO_MODIFIERS, ...press })).toBe(expected);
});
