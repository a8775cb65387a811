import { useContext, useEffect, useEffectEvent, useRef, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { TabShown } from "../kit/TabShown.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { FeedFilter } from "./feedKinds.ts";
import { type FeedPages, readFilter, readFirstPage, writeFilter, writeFirstPage } from "./feedStore.ts";

const FEED_PAGE_SIZE = 30;
const KEPT_MS = 5 * 60_000;

/** What is new in a group, page by page. It begins with what was shown last, and asks the server once that is old. */
export function useFeed(group: string | null | undefined, search: string) {
  const [filter, setFilter] = useState(readFilter);
  const [feed, setFeed] = useState(() => readFirstPage(group, filter));
  const [running, setRunning] = useState<"first" | "more" | null>(null);
  const [error, setError] = useState<string | null>(null);
  const newest = useRef(0);

  async function load(type: FeedFilter, page: number, { keepsPlace = false } = {}) {
    const turn = ++newest.current;
    setRunning(page === 1 ? "first" : "more");
    setError(null);
    try {
      const query = { type, page, limit: FEED_PAGE_SIZE, ...(search && { search }) };
      const answer = await callDomain("feed.list", query);
      if (turn !== newest.current) return;
      const { items = [], total = 0, pages = 1 } = answer ?? {};
      const loaded = { items, total, pages, page, savedAt: Date.now() };
      setFeed((old) => {
        if (old && page > 1) return { ...loaded, items: joined(old.items, items), savedAt: old.savedAt };
        if (!old || !keepsPlace || pages === 1) return loaded;
        const last = items.at(-1);
        const end = old.items.findIndex((item) => last && feedItemKey(item) === feedItemKey(last));
        // Whoever has read on goes on there, behind what is new.
        return end < 0
          ? loaded
          : { ...loaded, items: joined(items, old.items.slice(end + 1)), page: old.page };
      });
      if (page === 1 && !search) writeFirstPage(group, type, loaded);
    } catch (error) {
      if (turn !== newest.current) return;
      setError(errorMessage(error));
    }
    setRunning(null);
  }

  const isShown = useContext(TabShown);
  /** The search whose first page was asked for, or is stored. */
  const asked = useRef(feed && "");
  const ask = useEffectEvent(() => {
    const isOtherSearch = asked.current !== search;
    if (!isOtherSearch && (running || (feed && Date.now() - feed.savedAt < KEPT_MS))) return;
    asked.current = search;
    load(filter, 1, { keepsPlace: !isOtherSearch });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another search asks, too
  useEffect(() => {
    // A tab in the background waits until somebody looks.
    if (!isShown) return;
    const askAgain = () => ask();
    askAgain();
    window.addEventListener("focus", askAgain);
    return () => window.removeEventListener("focus", askAgain);
  }, [isShown, search]);
  useEffect(
    () => () => {
      newest.current++;
    },
    [],
  );

  const hasMore = feed !== null && !search && feed.page < feed.pages;
  return {
    feed,
    filter,
    running,
    error,
    hasMore,
    refresh: () => load(filter, 1),
    loadMore: () => {
      if (hasMore && !running) load(filter, feed.page + 1);
    },
    changeFilter(next: FeedFilter) {
      if (next === filter) return;
      setFilter(next);
      writeFilter(next);
      load(next, 1);
    },
  };
}

/** What came meanwhile has pushed others from one page to the next, where they come again. */
function joined(shown: FeedPages["items"], more: FeedPages["items"]) {
  const known = new Set(shown.map(feedItemKey));
  return [...shown, ...more.filter((item) => !known.has(feedItemKey(item)))];
}

export const feedItemKey = ({ content_type, id }: FeedPages["items"][number]) => `${content_type} ${id}`;
