/*
 * Tries localSearch on short lists: first a table of queries, each limited to two rows, then one
 * query with and without a limit, as the limit decides the order of what is found.
 */
import { expect, test } from "vitest";
import { localSearch } from "./localSearch.ts";

const rows = [
  { id: 1, title: "Устав", text: null },
  { id: 2, title: "ДОГОВОР аренды", text: "Срок" },
  { id: 3, title: "Акт", text: "к договору № 7" },
  { id: 4, title: "Договор", text: "" },
  { id: 5, title: "Счёт", text: "РАСЧЕТ" },
  { id: 6, title: "Строи\u0306ка,\n\tочередь\u00a02", text: null },
  { id: 8, title: "Счёт на оплату № 82, ООО «Вега-Канц»", text: null },
  { id: 9, title: "Счёт № 1204", text: "82 ручки" },
  { id: 10, title: "Акт № 5 от 03.12.2026", text: null },
];

// «договор» also stands in row 4, but the limit of 2 stops before it. «плату» is only the inside
// of «оплату» and begins no word. In 03.12.2026 neither 12 nor 20 counts as the beginning of a
// word, since a digit and a point stand before them; 2026 has four digits and is found.
test.each([
  { query: " договор ", found: [2, 3] },
  { query: "7", found: [3] },
  { query: "счет", found: [5, 8] },
  { query: "Расчёт", found: [5] },
  { query: "№\u00a07", found: [3] },
  { query: "Договор  аренды\u202f", found: [2] },
  { query: "к\r\nдоговору", found: [3] },
  { query: "Сче\u0308т", found: [5, 8] },
  { query: "стройка, очередь 2", found: [6] },
  { query: "стройка очередь", found: [6] },
  { query: "№1204", found: [9] },
  { query: "счет 1204", found: [9] },
  { query: "вега канц", found: [8] },
  { query: 'счет 82 ООО "Вега"', found: [8] },
  { query: "плату счет", found: [] },
  { query: "акт 12", found: [] },
  { query: "акт 20", found: [] },
  { query: "акт 2026", found: [10] },
  { query: "12.2026 акт", found: [10] },
  { query: " \u00a0 ", found: [] },
  { query: undefined, found: [] },
])("$query finds $found, in the order of the rows and no more than asked", ({ query, found }) => {
  expect(localSearch(rows, query, ["title", "text"], 2).map(({ id }) => id)).toEqual(found);
});

test("a few begin with those that have the words side by side, a whole list keeps its order", () => {
  const invoices = ["Счёт № 3 от 12.01", "Счёт № 4 от 12.01", "Счёт № 12"].map((title) => ({ title }));
  // Only the third invoice has 12 right after «Счёт», with nothing but signs between. The other
  // two match by the 12 of their date, and the limit leaves room for one of them.
  expect(localSearch(invoices, "счет 12", ["title"], 2)).toEqual([invoices[2], invoices[0]]);
  expect(localSearch(invoices, "счет 12", ["title"])).toEqual(invoices);
});
