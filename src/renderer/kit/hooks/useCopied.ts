import { useCallback } from "react";
import { copyText } from "../../lib/copyText.ts";
import { useTimedState } from "./useTimedState.ts";

/** Copies a text and tells for a while that it was copied. A refused copy changes nothing. */
export function useCopied(lastsMs = 2000) {
  const [isCopied, setIsCopied] = useTimedState(false, lastsMs);
  const copy = useCallback(
    async (text: string) => {
      if (await copyText(text)) setIsCopied(true);
    },
    [setIsCopied],
  );
  return { isCopied, copy };
}
