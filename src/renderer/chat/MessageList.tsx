import { memo, useCallback, useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from "react";
import { flushSync } from "react-dom";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import type { ShownMessage } from "./dialogState.ts";
import type { GrowingAnswer } from "./GrowingAnswer.ts";
import { Message, type MessageActions } from "./Message.tsx";

type Props = {
  messages: readonly ShownMessage[];
  /** So many come before them. */
  earlierCount: number;
  answer: GrowingAnswer;
  isStreaming: boolean;
  authorName: string;
  canEdit: boolean;
  actions: MessageActions;
};

/** So many of the newest messages are drawn at once; the older ones when somebody scrolls up to them. */
const PART_SIZE = 30;
const FOLLOW_BOTTOM_PX = 96;
const SCROLL_FAB_DELAY_MS = 180;

/** The messages of a dialog. The list stands at its end and stays there while it grows, unless the user scrolls up. */
export const MessageList = memo(
  ({ messages, earlierCount, answer, isStreaming, authorName, canEdit, actions }: Props) => {
    const list = useRef<HTMLDivElement>(null);
    const [olderCount, setOlderCount] = useState(() =>
      Math.max(0, earlierCount + messages.length - PART_SIZE),
    );
    const [far, setFar] = useState({ fromStart: false, fromEnd: false });
    const isFarFromEnd = useSettled(far.fromEnd, SCROLL_FAB_DELAY_MS) && far.fromEnd;
    const place = useRef({ isFollowing: true, toEnd: 0 });

    const grown = useSyncExternalStore(answer.subscribe, answer.get);
    const isGrowing = isStreaming && grown !== "";
    const known = isGrowing ? [...messages, { role: "assistant" as const, content: grown }] : messages;
    const endsAt = earlierCount + messages.length;
    const from = Math.max(earlierCount, Math.min(olderCount, endsAt - PART_SIZE));

    const look = useCallback(() => {
      if (!list.current) return;
      const { scrollTop, scrollHeight, clientHeight } = list.current;
      // The list is laid out from its end, where its scroll position is zero; upwards it is negative.
      const toEnd = -scrollTop;
      const toStart = scrollHeight - clientHeight - toEnd;
      place.current = { isFollowing: toEnd <= FOLLOW_BOTTOM_PX && toEnd <= place.current.toEnd, toEnd };
      const limit = Math.max(0.4 * clientHeight, 200);
      const next = { fromStart: toStart > limit, fromEnd: toEnd > limit };
      setFar((old) => (old.fromStart === next.fromStart && old.fromEnd === next.fromEnd ? old : next));
      if (toStart < 2 * clientHeight) setOlderCount((count) => Math.max(0, count - PART_SIZE));
    }, []);
    const column = useRef<HTMLDivElement>(null);
    useEffect(() => {
      const observer = new ResizeObserver(look);
      for (const element of [list.current, column.current]) if (element) observer.observe(element);
      return () => observer.disconnect();
    }, [look]);

    const scrollToEnd = useCallback(() => {
      place.current = { isFollowing: true, toEnd: 0 };
      list.current?.scrollTo(0, 0);
    }, []);

    // Whatever has come, and whoever has asked: the end is what one wants to see.
    useLayoutEffect(() => {
      if (isStreaming) scrollToEnd();
    }, [isStreaming, scrollToEnd]);
    useLayoutEffect(() => {
      if (place.current.isFollowing && place.current.toEnd > 0) scrollToEnd();
    });

    useEffect(() => {
      const showAll = () => flushSync(() => setOlderCount(0));
      window.addEventListener("beforeprint", showAll);
      return () => window.removeEventListener("beforeprint", showAll);
    }, []);

    return (
      <div className="messages">
        <div ref={list} className="messages-scroller" onScroll={look}>
          <div ref={column} className="messages-column">
            {known.length === 0 && (
              <p className="messages-empty note">Задайте вопрос — ответ появится здесь.</p>
            )}
            {known.slice(from - earlierCount).map((message, index) => (
              <Message
                // biome-ignore lint/suspicious/noArrayIndexKey: the answer that grows becomes the next message in its place
                key={from + index}
                message={message}
                authorName={authorName}
                isGrowing={isGrowing && from + index === endsAt}
                canEdit={canEdit}
                actions={actions}
              />
            ))}
          </div>
        </div>
        <div className="messages-ways">
          {far.fromStart && (
            <IconButton
              icon="arrowUp"
              label="Наверх"
              onClick={() => {
                flushSync(() => setOlderCount(0));
                list.current?.scrollTo({ top: -list.current.scrollHeight, behavior: "smooth" });
              }}
            />
          )}
          {isFarFromEnd && (
            <IconButton icon="arrowDown" label="Вниз" title="В самый низ" onClick={scrollToEnd} />
          )}
        </div>
      </div>
    );
  },
);
