import { expect, test } from "vitest";
import { localSearch } from "./localSearch.ts";

const rows = [
  { id: 1, title: "Устав", text: null },
  { id: 2, title: "ДОГОВОР аренды", text: "Срок" },
  { id: 3, title: "Акт", text: "к договору № 7" },
  { id: 4, title: "Договор", text: "" },
  { id: 5, title: "Счёт", text: "РАСЧЕТ" },
  { id: 6, title: "Строи\u0306ка,\n\tочередь\u00a02", text: null },
];

test.each([
  { query: " договор ", found: [2, 3] },
  { query: "7", found: [3] },
  { query: "счет", found: [5] },
  { query: "Расчёт", found: [5] },
  { query: "№\u00a07", found: [3] },
  { query: "Договор  аренды\u202f", found: [2] },
  { query: "к\r\nдоговору", found: [3] },
  { query: "Сче\u0308т", found: [5] },
  { query: "стройка, очередь 2", found: [6] },
  { query: " \u00a0 ", found: [] },
  { query: undefined, found: [] },
])("$query finds $found, in the order of the rows and no more than asked", ({ query, found }) => {
  expect(localSearch(rows, query, ["title", "text"], 2).map(({ id }) => id)).toEqual(found);
});
