/*
 * Checks when readList stops, when it reports gaps, and how its pages shrink and grow around long
 * or slow answers. Each test plays the server with a getPage of its own, so the expected requests
 * follow from the counts, sizes and delays it makes up.
 */
import { expect, test } from "vitest";
import { NetworkError, OversizedAnswer } from "../../utils/serviceErrors.ts";
import { type PageRequest, readList } from "./readList.ts";

const rows = (...ids: number[]) => ids.map((id) => ({ id, uuid: `u-${id}` }));

// At 200 rows a page, 401 rows need a third page, since 400 is still less than 401. Zero pages
// give way to the total, and 150 pages stop at the limit of 100.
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

// Past the first page, fewer different ids than the largest total mean a gap. After the new first
// row, row 2 comes twice: 4 ids against 5. After the deletion, row 3 slips onto page 1 unseen: 3
// against 4.
test.each([
  { change: "none", pages: [rows(1, 2), rows(3, 4)], totals: [4, 4], hasGaps: false },
  {
    change: "a new first row",
    pages: [rows(1, 2), rows(2, 3), rows(4)],
    totals: [4, 5, 5],
    hasGaps: true,
  },
  { change: "a deleted first row", pages: [rows(1, 2), rows(4)], totals: [4, 3], hasGaps: true },
  { change: "a wrong count of a single page", pages: [rows(1)], totals: [2], hasGaps: false },
])("after $change between two pages, gaps are $hasGaps", async ({ pages, totals, hasGaps }) => {
  const getPage = async ({ page }: { page: number }) => ({
    items: pages[page - 1] ?? [],
    total: totals[page - 1],
  });
  expect(await readList(getPage, async () => {}, { limit: 2 })).toMatchObject({ hasGaps });
});

/** By id: how many megabytes the text of a row has; a page of more than 64 is too long. */
async function readLong(count: number, sizeOf: (id: number) => number) {
  const all = rows(...Array.from({ length: count }, (_, index) => index + 1));
  const asked: string[] = [];
  const getPage = async ({ page, limit }: PageRequest) => {
    asked.push(`${page} of ${limit}`);
    const items = all.slice((page - 1) * limit, page * limit);
    if (items.reduce((sum, { id }) => sum + sizeOf(id), 0) > 64) throw new OversizedAnswer("");
    return { items, total: all.length };
  };
  const taken: number[] = [];
  const list = await readList(getPage, async (items) => void taken.push(...items.map(({ id }) => id)));
  return { ...list, taken, asked };
}

test("around long texts the pages of a list are shorter, down to single rows", async () => {
  // Of rows 31 to 60 no five fit into 64, so the length falls from 200 through 100, 50, 25 and 5
  // to 1. It grows only where a longer page can begin: 25 at row 75, 200 again at row 400, hence
  // page 3 at the end.
  const neighbours = await readLong(450, (id) => (id > 30 && id <= 60 ? 20 : 0));
  expect(neighbours.taken).toEqual(Array.from({ length: 450 }, (_, index) => index + 1));
  expect(neighbours).toMatchObject({ hasGaps: false, tooLongCount: 0 });
  expect(neighbours.asked.at(-1)).toBe("3 of 200");

  // Rows 7 and 230 are too long even alone, so they are counted and passed over. Of the 500 below,
  // five are passed over and the sixth throws.
  const { taken, ...list } = await readLong(230, (id) => (id === 7 || id === 230 ? 65 : 0));
  expect(list).toMatchObject({ hasGaps: true, tooLongCount: 2 });
  expect(taken).toEqual(Array.from({ length: 229 }, (_, index) => index + 1).filter((id) => id !== 7));
  // A server that pays no heed to the length is not asked for every row.
  await expect(readLong(500, () => 65)).rejects.toThrow(OversizedAnswer);
});

// A timeout drops that length and all longer ones and goes on with 5 rows. From there the length
// grows to 100 at row 100, which is slow once more. A timeout at 5 rows is thrown.
test.each([
  {
    slow: "long pages are",
    isSlow: ({ limit }: PageRequest) => limit > 50,
    waitedFor: ["1 of 200", "2 of 100"],
    fails: false,
  },
  { slow: "the server is", isSlow: () => true, waitedFor: ["1 of 200", "1 of 5"], fails: true },
])("when $slow too slow, a few rows are asked for, and nothing is waited for twice", async (server) => {
  const waitedFor: string[] = [];
  const getPage = async (request: PageRequest) => {
    if (server.isSlow(request)) {
      waitedFor.push(`${request.page} of ${request.limit}`);
      throw new NetworkError("Request timed out after 10000ms: /api/tags");
    }
    return { items: rows(request.page), total: 1000 };
  };
  const reading = readList(getPage, async () => {});
  if (server.fails) await expect(reading).rejects.toThrow(NetworkError);
  else await reading;
  expect(waitedFor).toEqual(server.waitedFor);
});
