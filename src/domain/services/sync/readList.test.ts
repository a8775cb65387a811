import { expect, test } from "vitest";
import { OversizedAnswer } from "../../utils/serviceErrors.ts";
import { type PageRequest, readList } from "./readList.ts";

const rows = (...ids: number[]) => ids.map((id) => ({ id, uuid: `u-${id}` }));

test.each([
  { answer: "three pages", counts: { pages: 3 }, requests: 3 },
  { answer: "401 rows", counts: { total: 401 }, requests: 3 },
  { answer: "no pages, but 401 rows", counts: { pages: 0, total: 401 }, requests: 3 },
  { answer: "neither", counts: {}, requests: 1 },
  { answer: "150 pages", counts: { pages: 150, total: 30_000 }, requests: 100 },
])("a list that tells of $answer is read with $requests requests", async ({ counts, requests }) => {
  const asked: number[] = [];
  const getPage = async ({ page }: { page: number }) => {
    asked.push(page);
    return { items: rows(page), ...counts };
  };
  const { ids } = await readList(getPage, async () => {});
  expect(asked).toEqual(Array.from({ length: requests }, (_, index) => index + 1));
  expect(ids.size).toBe(requests);
});

test.each([
  { change: "none", pages: [rows(1, 2), rows(3, 4)], totals: [4, 4], hasShifted: false },
  {
    change: "a new first row",
    pages: [rows(1, 2), rows(2, 3), rows(4)],
    totals: [4, 5, 5],
    hasShifted: true,
  },
  { change: "a deleted first row", pages: [rows(1, 2), rows(4)], totals: [4, 3], hasShifted: true },
  { change: "a wrong count of a single page", pages: [rows(1)], totals: [2], hasShifted: false },
])("after $change between two pages, shifted is $hasShifted", async ({ pages, totals, hasShifted }) => {
  const getPage = async ({ page }: { page: number }) => ({
    items: pages[page - 1] ?? [],
    total: totals[page - 1],
  });
  expect(await readList(getPage, async () => {}, { limit: 2 })).toMatchObject({ hasShifted });
});

test("rows whose texts are too long for one answer come with shorter pages", async () => {
  const all = rows(1, 2, 3, 4, 5, 6, 7);
  const asked: string[] = [];
  const getPage = async ({ page, limit }: PageRequest) => {
    asked.push(`${page} of ${limit}`);
    const items = all.slice((page - 1) * limit, page * limit);
    if (items.length > 2 && items.some(({ id }) => id > 4)) throw new OversizedAnswer("");
    return { items, total: all.length };
  };
  const taken: typeof all = [];
  await readList(getPage, async (items) => void taken.push(...items), { limit: 4 });
  expect(taken).toEqual(all);
  expect(asked).toEqual(["1 of 4", "2 of 4", "3 of 2", "4 of 2"]);
});
