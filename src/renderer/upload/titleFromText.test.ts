/*
 * A marked passage becomes the title, with blanks squeezed and at most 200 characters kept;
 * without one, the first line holding a letter does.
 */
import { expect, test } from "vitest";
import { titleFromText } from "./titleFromText.ts";

/**
 * The date and the page number have no letters, so the search goes on to the second page.
 */
const pages = [
  ["", "29.12.2026", "— 1 —"],
  [" Акт сверки ", "ООО «Невский крепёж»"],
];

test.each([
  { marked: " Акт\r\n приёмки  работ\n", title: "Акт приёмки работ" },
  { marked: "", title: "Акт сверки" },
  { marked: "а".repeat(300), title: "а".repeat(200) },
])("of «$marked» comes the title «$title»", ({ marked, title }) => {
  expect(titleFromText(pages, marked)).toBe(title);
});
