/*
 * Checks the order of the search: the id goes first, then a piece that holds the quote, then a
 * shared beginning, and an empty quote without an id finds nothing.
 */
import { expect, test } from "vitest";
import { findFullText } from "./findFullText.ts";

/**
 * At 92 characters this is longer than the 80 that are compared, so a quote that goes on after it
 * still has the same beginning.
 */
const long = "Срок поставки партии — 7 рабочих дней со дня предоплаты, если стороны не договорились иначе.";

test.each([
  {
    by: "its id",
    source: { id: "2" },
    quote: "Срок",
    chunks: [
      { id: 1, text: "Срок" },
      { id: 2, content: "", text: "Другой" },
    ],
    text: "Другой",
  },
  {
    by: "its beginning, whatever the white space",
    source: {},
    quote: " Срок\nпоставки  партии ",
    chunks: [{ text: "" }, { text: "Цена" }, { text: long }],
    text: long,
  },
  {
    by: "the quote in its midst, before a heading that the quote begins with",
    source: {},
    quote: "7 рабочих дней\nсо дня предоплаты",
    chunks: [{ text: "7 рабочих дней" }, { text: long }],
    text: long,
  },
  {
    by: "a beginning that the quote goes beyond",
    source: { id: 5 },
    quote: `${long} И ещё.`,
    chunks: [{ content: long }],
    text: long,
  },
  { by: "nothing", source: {}, quote: "", chunks: [{ text: long }], text: "" },
])("the whole text is found by $by", ({ source, quote, chunks, text }) => {
  expect(findFullText(source, quote, chunks)).toBe(text);
});
