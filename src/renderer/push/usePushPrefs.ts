import { useCallback, useEffect, useRef, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";

export type PushPrefs = Answer<"push.getPrefs">;

/** The settings of notifications. A change shows at once; when it fails, it stays until they are read again. */
export function usePushPrefs() {
  const [prefs, setPrefs] = useState<PushPrefs | null>(null);
  const [error, setError] = useState<string | null>(null);
  const newest = useRef(0);

  const readAfter = useCallback(async (step: Promise<unknown>) => {
    const turn = ++newest.current;
    try {
      await step;
      const read = await callDomain("push.getPrefs");
      // A later change is on the screen already, and not in this answer.
      if (turn !== newest.current) return;
      setPrefs(read);
      setError(null);
    } catch (error) {
      setError(errorMessage(error));
    }
  }, []);

  const reload = useCallback(() => readAfter(Promise.resolve()), [readAfter]);
  useEffect(() => {
    reload();
  }, [reload]);

  function change(shown: Partial<PushPrefs>, step: Promise<unknown>) {
    setPrefs((old) => old && { ...old, ...shown });
    readAfter(step);
  }

  return { prefs, error, change, reload };
}
