import { useCallback, useEffect, useRef, useState } from "react";
import type { ChatEvents } from "../../domain/utils/bridgeEvents.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { onChatEvent } from "../lib/desktopBridge.ts";

/**
 * Reads now, when `read` changes and after every event of the kind. Data stays undefined until the first answer and
 * outlives a failed read, whose message `error` holds until a read succeeds. `read` must keep its identity between
 * renders (`useCallback`).
 */
export function useLiveData<Data>(read: () => Promise<Data>, eventKind?: keyof ChatEvents) {
  const [state, setState] = useState<{ data?: Data; error: string | null }>({ error: null });
  const newest = useRef(0);

  const reload = useCallback(async () => {
    const turn = ++newest.current;
    try {
      const data = await read();
      if (turn === newest.current) setState({ data, error: null });
    } catch (error) {
      if (turn === newest.current) setState((old) => ({ ...old, error: errorMessage(error) }));
    }
  }, [read]);

  useEffect(() => {
    reload();
    const unsubscribe = eventKind
      ? onChatEvent((event) => {
          if (event.kind === eventKind) reload();
        })
      : undefined;
    return () => {
      newest.current++;
      unsubscribe?.();
    };
  }, [reload, eventKind]);

  return { ...state, reload };
}
