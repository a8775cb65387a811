import { startTransition, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useSettled } from "../kit/hooks/useSettled.ts";

/** So many of the newest messages are drawn at once; the older ones when somebody scrolls up to them. */
const PART_SIZE = 30;
const FOLLOW_BOTTOM_PX = 96;
const SCROLL_FAB_DELAY_MS = 180;

/**
 * Keeps a list of messages at its end while it grows, unless the user scrolls up. The list is laid out from its end,
 * where its scroll position is zero; upwards it is negative. `count` is that of all messages.
 */
export function useListPlace(count: number, { isStreaming }: { isStreaming: boolean }) {
  const list = useRef<HTMLDivElement>(null);
  const column = useRef<HTMLDivElement>(null);
  const place = useRef({ isFollowing: true, toEnd: 0 });
  const [olderCount, setOlderCount] = useState(() => Math.max(0, count - PART_SIZE));
  const [far, setFar] = useState({ fromStart: false, fromEnd: false });

  const look = useCallback(() => {
    if (!list.current?.clientHeight) return;
    const { scrollTop, scrollHeight, clientHeight } = list.current;
    const toEnd = -scrollTop;
    const toStart = scrollHeight - clientHeight - toEnd;
    place.current = { isFollowing: toEnd <= FOLLOW_BOTTOM_PX && toEnd <= place.current.toEnd, toEnd };
    const limit = Math.max(0.4 * clientHeight, 200);
    const next = { fromStart: toStart > limit, fromEnd: toEnd > limit };
    setFar((old) => (old.fromStart === next.fromStart && old.fromEnd === next.fromEnd ? old : next));
    if (toStart < 2 * clientHeight) setOlderCount((old) => Math.max(0, old - PART_SIZE));
  }, []);

  useEffect(() => {
    const observer = new ResizeObserver(look);
    for (const element of [list.current, column.current]) if (element) observer.observe(element);
    return () => observer.disconnect();
  }, [look]);

  const scrollToEnd = useCallback(() => {
    place.current = { isFollowing: true, toEnd: 0 };
    list.current?.scrollTo(0, 0);
  }, []);
  // Whatever is asked or answered now is what one wants to see.
  useLayoutEffect(() => {
    if (isStreaming) scrollToEnd();
  }, [isStreaming, scrollToEnd]);
  useLayoutEffect(() => {
    if (place.current.isFollowing && place.current.toEnd > 0) scrollToEnd();
  });

  const [isLeaving, setIsLeaving] = useState(false);
  useLayoutEffect(() => {
    if (isLeaving) list.current?.scrollTo({ top: -list.current.scrollHeight, behavior: "smooth" });
    setIsLeaving(false);
  }, [isLeaving]);
  // Thousands of messages take their time, in which one can go on reading.
  const scrollToStart = () =>
    startTransition(() => {
      setOlderCount(0);
      setIsLeaving(true);
    });

  useEffect(() => {
    const showAll = () => flushSync(() => setOlderCount(0));
    window.addEventListener("beforeprint", showAll);
    return () => window.removeEventListener("beforeprint", showAll);
  }, []);

  return {
    list,
    column,
    look,
    /** The place of the first message that is drawn. */
    from: Math.max(0, Math.min(olderCount, count - PART_SIZE)),
    isFarFromStart: far.fromStart,
    isFarFromEnd: useSettled(far.fromEnd, SCROLL_FAB_DELAY_MS) && far.fromEnd,
    scrollToStart,
    scrollToEnd,
  };
}
