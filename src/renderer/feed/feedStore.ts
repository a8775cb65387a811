import type { FeedItem } from "../../domain/services/client/documents.ts";
import { groupKey } from "../lib/groupValues.ts";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";
import { type FeedFilter, FeedFilters } from "./feedKinds.ts";

export type FeedPages = {
  items: FeedItem[];
  total: number;
  /** How many there are, and the last one that is among the items. */
  pages: number;
  page: number;
  /** When the first page came, in milliseconds since 1970. */
  savedAt: number;
};

const FILTER_KEY = "qel_feed_filter_v1";

export const feedCacheKey = (group: string | null | undefined) => groupKey("feed-cache", group || "default");

export function readFilter(): FeedFilter {
  const stored = readLocalValue(FILTER_KEY);
  return FeedFilters.find(({ value }) => value === stored)?.value ?? "all";
}

export const writeFilter = (filter: FeedFilter) => writeLocalValue(FILTER_KEY, filter);

/** What the feed of the group showed last; null when that was under another filter. */
export function readFirstPage(group: string | null | undefined, filter: FeedFilter): FeedPages | null {
  try {
    const stored = JSON.parse(readLocalValue(feedCacheKey(group)) ?? "null");
    if (stored?.type !== filter || !Array.isArray(stored.items)) return null;
    const { items, total, pages, savedAt } = stored;
    return { items, total: total || 0, pages: pages || 1, page: 1, savedAt: savedAt || 0 };
  } catch {
    // It is only there to open at once; the server has it all.
    return null;
  }
}

export function writeFirstPage(
  group: string | null | undefined,
  type: FeedFilter,
  { items, total, pages, savedAt }: FeedPages,
) {
  writeLocalValue(feedCacheKey(group), JSON.stringify({ type, items, total, pages, savedAt }));
}
