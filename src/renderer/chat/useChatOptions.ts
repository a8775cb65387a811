import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { DraftPlace } from "./chatDraft.ts";
import { type ChatOptions, DEFAULT_CHAT_OPTIONS, readChatOptions } from "./chatOptions.ts";

const USUAL = JSON.stringify(DEFAULT_CHAT_OPTIONS);

/** For the next field of the same dialog. The usual ones need not be kept. */
export function keepChatOptions(place: DraftPlace, options: ChatOptions) {
  const json = JSON.stringify(options);
  place.keep("options-draft", json === USUAL ? "" : json);
}

/** How the questions of a dialog are to be answered, until somebody chooses otherwise. A new dialog brings its `first`. */
export function useChatOptions(place: DraftPlace, first?: ChatOptions) {
  const [options, setOptions] = useState(first ?? DEFAULT_CHAT_OPTIONS);
  const isChosen = useRef(first !== undefined);

  function choose(next: ChatOptions) {
    isChosen.current = true;
    setOptions(next);
    keepChatOptions(place, next);
  }

  const keepFirst = useEffectEvent(() => keepChatOptions(place, options));
  /** Several windows may have left theirs: one is enough, and what was chosen here is newer. */
  const takeLeft = useEffectEvent((left: string) => {
    if (!isChosen.current) choose(readChatOptions(left));
  });
  useEffect(() => {
    keepFirst();
    const closing = new AbortController();
    void place.takeLeft("options-draft", (left) => {
      if (closing.signal.aborted) return false;
      takeLeft(left);
      return true;
    });
    return () => closing.abort();
  }, [place]);

  return [options, choose] as const;
}
