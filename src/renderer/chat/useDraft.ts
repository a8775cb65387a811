import { useCallback, useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { useLatest } from "../kit/hooks/useLatest.ts";
import { createDraftPlace } from "./chatDraft.ts";

/**
 * What somebody writes in a field. It is kept with every letter, and a field that is opened without a text gets what such
 * a field has left behind: it was closed, or its window has gone.
 */
export function useDraft(group: string, field: string, first = "") {
  const [place] = useState(() => createDraftPlace(group, field));
  const [text, setText] = useState(first);
  const latest = useLatest(text);

  function write(next: string) {
    setText(next);
    // Not with the next drawing: the field may close with its last change.
    place.keep("chat-draft", next);
  }

  /** A question that was lost on its way comes back, unless something else has been written meanwhile. */
  const giveBack = useCallback(
    (lost: string) => {
      if (latest.current.trim()) return false;
      place.keep("chat-draft", lost);
      // The next one must find the field full.
      flushSync(() => setText(lost));
      return true;
    },
    [place, latest],
  );

  useEffect(() => {
    const closing = new AbortController();
    place.hold(closing.signal);
    place.keep("chat-draft", latest.current);
    void place.takeLeft("chat-draft", (left) => !closing.signal.aborted && giveBack(left));
    return () => closing.abort();
  }, [place, latest, giveBack]);

  return { place, text, write, giveBack };
}
