import { setImmediate } from "node:timers/promises";
import type { ServerRow } from "../../repositories/syncedRows.ts";
import { OversizedAnswer } from "../../utils/serviceErrors.ts";

export const PAGE_SIZE = 200;
const MAX_PAGES = 100;

export type PageRequest = { page: number; limit: number };

/** A server that leaves out both counts has one page. */
export type ListPage<Item> = { items: Item[]; total?: number; pages?: number };

export type ReadList = {
  ids: Set<number>;
  /** Rows came or went while the list was read, so some may have slipped from one page to another unseen. */
  hasShifted: boolean;
};

/** Answers a function that reads one page after another, and tells where in the list each of them ends. */
export function pageReader<Page>(getPage: (request: PageRequest) => Promise<Page>, longest: number) {
  let start = 0;
  let limit = longest;
  return async function readNext() {
    for (;;) {
      const page = start / limit + 1;
      try {
        const answer = await getPage({ page, limit });
        start += limit;
        return { answer, page, limit, end: start };
      } catch (error) {
        if (!(error instanceof OversizedAnswer) || limit % 2 !== 0) throw error;
        // Long texts. The same rows come on two pages of half the length.
        limit /= 2;
      }
    }
  };
}

/** Hands over the pages of a list one after another, and tells what was on them. */
export async function readList<Item extends ServerRow>(
  getPage: (request: PageRequest) => Promise<ListPage<Item>>,
  takePage: (items: Item[]) => Promise<void>,
  { limit: longest = PAGE_SIZE } = {},
): Promise<ReadList> {
  const ids = new Set<number>();
  let largestTotal = 0;
  const readNext = pageReader(getPage, longest);
  for (let start = 0; start < MAX_PAGES * longest; ) {
    const { answer, page, limit, end } = await readNext();
    start = end;
    const { items, total = 0, pages } = answer;
    await letOthersRun();
    await takePage(items);
    for (const { id } of items) ids.add(id);
    largestTotal = Math.max(largestTotal, total);
    const isLast = page >= (pages || Math.ceil(total / limit));
    if (isLast) return { ids, hasShifted: page > 1 && ids.size < largestTotal };
  }
  return { ids, hasShifted: false };
}

/** To read a page of long texts takes as long as to store it, and a window may wait for an answer. */
async function letOthersRun() {
  // The first belongs to the turn in which the page has come.
  await setImmediate();
  await setImmediate();
}
