import { setImmediate } from "node:timers/promises";
import type { ServerRow } from "../../repositories/syncedRows.ts";
import { isTimeout, OversizedAnswer } from "../../utils/serviceErrors.ts";

export const PAGE_SIZE = 200;
const MAX_PAGES = 100;

export type PageRequest = { page: number; limit: number };

/** A server that leaves out both counts has one page. */
export type ListPage<Item> = { items: Item[]; total?: number; pages?: number };

export type ReadList = {
  ids: Set<number>;
  /**
   * Some rows may not have been seen: they came or went while the list was read, it is longer than what is read of one,
   * or it has rows that are too long.
   */
  hasGaps: boolean;
  /** How many rows are longer than any answer that this computer takes. */
  tooLongCount: number;
};

/** Comes in time wherever anything does. */
const FEW_ROWS = 5;

/**
 * Answers a function that reads one page after another, and tells where in the list each of them ends. Around long texts
 * the pages are shorter. Without an `answer`, the page is a single row that is too long even so.
 */
export function pageReader<Page>(getPage: (request: PageRequest) => Promise<Page>, longest: number) {
  let lengths = pageLengths(longest);
  let start = 0;
  let limit = longest;
  let tooLongInRow = 0;

  return async function readNext() {
    for (;;) {
      const page = start / limit + 1;
      try {
        const answer = await getPage({ page, limit });
        tooLongInRow = 0;
        return passOn({ answer, page, limit });
      } catch (error) {
        const isOversized = error instanceof OversizedAnswer;
        if (isOversized && limit > 1) {
          limit = lengths.findLast((length) => length < limit) ?? 1;
        } else if (isTimeout(error) && limit > FEW_ROWS) {
          // What takes that long is not waited for a second time.
          lengths = lengths.filter((length) => length < limit);
          limit = lengths.findLast((length) => length <= FEW_ROWS) ?? 1;
        } else if (isOversized && tooLongInRow < FEW_ROWS) {
          tooLongInRow += 1;
          return passOn({ answer: null, page, limit });
        } else {
          // A server that is lost, or answers at length whatever it is asked for.
          throw error;
        }
      }
    }
  };

  function passOn<Read extends { limit: number }>(read: Read) {
    start += read.limit;
    // Where a longer page begins, the next one may be that long again.
    const longer = lengths.find((length) => length > limit);
    if (longer && start % longer === 0) limit = longer;
    return { ...read, end: start };
  }
}

/** Each is a part of the next, so that a page of any length can begin where another has ended. */
function pageLengths(longest: number) {
  const lengths = [longest];
  for (let length = longest; length > 1; lengths.unshift(length)) {
    let parts = 2;
    while (length % parts !== 0) parts += 1;
    length /= parts;
  }
  return lengths;
}

/** Hands over the pages of a list one after another, and tells what was on them. */
export async function readList<Item extends ServerRow>(
  getPage: (request: PageRequest) => Promise<ListPage<Item>>,
  takePage: (items: Item[]) => Promise<void>,
  { limit: longest = PAGE_SIZE } = {},
): Promise<ReadList> {
  const ids = new Set<number>();
  let rowCount = Number.POSITIVE_INFINITY;
  let largestTotal = 0;
  let tooLongCount = 0;
  const readNext = pageReader(getPage, longest);
  for (let start = 0; start < MAX_PAGES * longest; ) {
    const { answer, page, limit, end } = await readNext();
    start = end;
    if (answer) {
      const { items, total = 0, pages = 0 } = answer;
      await letOthersRun();
      await takePage(items);
      for (const { id } of items) ids.add(id);
      largestTotal = Math.max(largestTotal, total);
      rowCount = pages * limit || total;
    } else {
      tooLongCount += 1;
    }
    if (end < rowCount) continue;
    const hasShifted = page > 1 && ids.size < largestTotal;
    return { ids, hasGaps: hasShifted || tooLongCount > 0, tooLongCount };
  }
  return { ids, hasGaps: true, tooLongCount };
}

/** To read a page of long texts takes as long as to store it, and a window may wait for an answer. */
async function letOthersRun() {
  // The first belongs to the turn in which the page has come.
  await setImmediate();
  await setImmediate();
}
