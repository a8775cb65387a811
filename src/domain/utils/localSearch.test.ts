import { expect, test } from "vitest";
import { localSearch } from "./localSearch.ts";

const rows = [
  { id: 1, title: "Устав", text: null },
  { id: 2, title: "ДОГОВОР аренды", text: "Срок" },
  { id: 3, title: "Акт", text: "к договору № 7" },
  { id: 4, title: "Договор", text: "" },
  { id: 5, title: "Счёт", text: "РАСЧЕТ" },
];

test.each([
  { query: " договор ", found: [2, 3] },
  { query: "7", found: [3] },
  { query: "счет", found: [5] },
  { query: "Расчёт", found: [5] },
  { query: "  ", found: [] },
  { query: undefined, found: [] },
])("$query finds $found, in the order of the rows and no more than asked", ({ query, found }) => {
  expect(localSearch(rows, query, ["title", "text"], 2).map(({ id }) => id)).toEqual(found);
});
