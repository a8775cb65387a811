import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useDrawAll } from "../kit/hooks/useDrawAll.ts";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { toPagePixels } from "../kit/pagePixels.ts";

/** So many messages are drawn at once, at either end of the list; the others when somebody scrolls to them. */
const PART_SIZE = 30;
const FOLLOW_BOTTOM_PX = 96;
const SCROLL_FAB_DELAY_MS = 180;
const REST_MS = 100;
/** More than a turn of the wheel takes. */
const GLIDE_MS = 300;
/** All sizes are rounded, and zoomed. */
const EDGE_PX = 4;
/** What an answer has of a sheet of A4 below a short question, in pixels of the window. */
const SHEET_WIDTH = 680;
const SHEET_HEIGHT = 960;
const SHORT_QUESTION_HEIGHT = 70;

type Options = {
  /** So many messages are not known yet. */
  earlierCount: number;
  isStreaming: boolean;
};

/**
 * Keeps a list of messages at its end while it grows, unless the user scrolls up. The list is laid out from its end,
 * where its scroll position is zero; upwards it is negative. What is drawn above or below the messages in sight moves
 * none of them: the browser sees to that. `count` is that of all messages.
 */
export function useListPlace(
  list: RefObject<HTMLDivElement | null>,
  count: number,
  { earlierCount, isStreaming }: Options,
) {
  const column = useRef<HTMLDivElement>(null);
  const place = useRef({ isFollowing: true, toEnd: 0 });
  const restTimers = useRef<{ list?: number; wheel?: number }>({});
  const endFrom = Math.max(earlierCount, count - PART_SIZE);
  const [drawnFrom, setFrom] = useState(endFrom);
  const from = Math.max(earlierCount, Math.min(drawnFrom, endFrom));
  /** The first message that is not drawn any more; without an end also those to come are drawn. */
  const [to, setTo] = useState(Number.POSITIVE_INFINITY);
  const hasEnd = to >= count;
  const [far, setFar] = useState({ fromStart: false, fromEnd: false });

  function look() {
    if (!list.current?.clientHeight) return;
    const { scrollTop, scrollHeight, clientHeight } = list.current;
    const toEnd = -scrollTop;
    const toStart = scrollHeight - clientHeight - toEnd;
    const isFollowing = hasEnd && toEnd <= FOLLOW_BOTTOM_PX && toEnd <= place.current.toEnd;
    place.current = { isFollowing, toEnd };
    const limit = Math.max(0.4 * clientHeight, 200);
    const next = { fromStart: toStart > limit || from > earlierCount, fromEnd: toEnd > limit || !hasEnd };
    setFar((old) => (old.fromStart === next.fromStart && old.fromEnd === next.fromEnd ? old : next));
    // The browser glides to where the wheel leads, and what is added on its way there leads it elsewhere. The next turn may
    // come while messages are drawn, so that is done only at an edge, from which it can't glide on.
    if (restTimers.current.list || restTimers.current.wheel) return;
    if (toStart < EDGE_PX) setFrom(Math.max(0, from - PART_SIZE));
    if (toEnd < EDGE_PX && !hasEnd) {
      setTo(to + PART_SIZE < count ? to + PART_SIZE : Number.POSITIVE_INFINITY);
      // At its very end, or a rounded pixel behind it, the list would stay there, whatever is drawn below.
      if (toEnd <= 0) list.current.scrollTop = -1;
    }
  }

  function waitForRest(mover: "list" | "wheel", ms: number) {
    const timers = restTimers.current;
    window.clearTimeout(timers[mover]);
    timers[mover] = window.setTimeout(() => {
      timers[mover] = undefined;
      // At once: a moment later it may rest no more.
      flushSync(lookAgain);
    }, ms);
  }

  function onScroll() {
    waitForRest("list", REST_MS);
    look();
  }

  function onWheel() {
    // While an answer grows below, the browser glides at the edge, too.
    if (isStreaming) waitForRest("wheel", GLIDE_MS);
  }

  const lookAgain = useEffectEvent(look);
  useEffect(() => {
    const observer = new ResizeObserver(() => lookAgain());
    for (const element of [list.current, column.current]) if (element) observer.observe(element);
    return () => observer.disconnect();
  }, [list]);

  function scrollToEnd() {
    place.current = { isFollowing: true, toEnd: 0 };
    if (!hasEnd) {
      setFrom(endFrom);
      setTo(Number.POSITIVE_INFINITY);
    }
    list.current?.scrollTo(0, 0);
  }

  const follow = useEffectEvent(scrollToEnd);
  const drawOnlyEnd = useEffectEvent(() => setFrom(endFrom));
  // Whatever is asked or answered now is what one wants to see.
  useLayoutEffect(() => {
    if (!isStreaming) return;
    // After a search all messages are drawn, and thousands would hold up each word of the answer.
    drawOnlyEnd();
    follow();
  }, [isStreaming]);
  useLayoutEffect(() => {
    if (place.current.isFollowing && place.current.toEnd > 0) follow();
  });

  function scrollToStart() {
    if (!list.current) return;
    place.current.isFollowing = false;
    if (from > earlierCount) {
      // What lies between is passed over: thousands of messages would take many seconds.
      flushSync(() => {
        setFrom(earlierCount);
        setTo(earlierCount + PART_SIZE);
      });
      list.current.scrollTop = 2 * list.current.clientHeight - list.current.scrollHeight;
    }
    list.current.scrollTo({ top: -list.current.scrollHeight, behavior: "smooth" });
  }

  function drawAll() {
    flushSync(() => {
      setFrom(0);
      setTo(Number.POSITIVE_INFINITY);
    });
  }
  useDrawAll(list, drawAll);

  const layOutForPaper = useEffectEvent(() => {
    drawAll();
    if (list.current && column.current) divideLongMessages(list.current, column.current);
  });
  // With the messages: whoever prints at once gets them as they should be, too.
  useLayoutEffect(() => {
    const showAll = () => layOutForPaper();
    window.addEventListener("beforeprint", showAll);
    return () => window.removeEventListener("beforeprint", showAll);
  }, []);

  return {
    column,
    onScroll,
    onWheel,
    from,
    to,
    isFarFromStart: far.fromStart,
    isFarFromEnd: useSettled(far.fromEnd, SCROLL_FAB_DELAY_MS) && far.fromEnd,
    scrollToStart,
    scrollToEnd,
  };
}

/** On paper a message stays whole. One that is longer than a sheet can't, and would only leave the sheet before it empty. */
function divideLongMessages(list: HTMLElement, column: HTMLElement) {
  const { scrollTop } = list;
  const messages = [...column.querySelectorAll<HTMLElement>(".message")];
  const width = `${toPagePixels(SHEET_WIDTH)}px`;
  // On the screen it may have been drawn much narrower.
  Object.assign(column.style, { minWidth: width, maxWidth: width });
  const heights = messages.map((message) => message.getBoundingClientRect().height);
  Object.assign(column.style, { minWidth: "", maxWidth: "" });
  list.scrollTop = scrollTop;
  messages.forEach(({ style }, index) => {
    const [height = 0, next = 0] = heights.slice(index);
    const fitWithNext = height + next <= SHEET_HEIGHT + SHORT_QUESTION_HEIGHT;
    style.breakInside = height > SHEET_HEIGHT ? "auto" : "";
    // The answer would be divided to stay with a long question.
    style.breakAfter = next <= SHEET_HEIGHT && !fitWithNext ? "auto" : "";
  });
}
