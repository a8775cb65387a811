import { expect, test } from "vitest";
import { fixHomoglyphs } from "./fixHomoglyphs.ts";

// Escapes show which of the letters are Latin: on the page nobody can tell.
test.each([
  { text: "Д\u006fг\u006fв\u006f\u0070 поставки", fixed: "Договор поставки" },
  { text: "файл PDF к договору", fixed: "файл PDF к договору" },
  { text: "The \u043effice", fixed: "The \u043effice" },
])("$text", ({ text, fixed }) => {
  expect(fixHomoglyphs(text)).toBe(fixed);
});
