import { useCallback, useContext, useEffect, useEffectEvent, useRef, useState } from "react";
import type { ChatEvents } from "../../domain/utils/bridgeEvents.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { onChatEvent } from "../lib/desktopBridge.ts";
import { useLatest } from "./hooks/useLatest.ts";
import { TabShown } from "./TabShown.ts";

/** Data stays undefined until the first answer and outlives a failed read, whose message `error` holds. */
export type LiveData<Data> = { data?: Data; error: string | null; reload: () => Promise<void> };

/**
 * Reads now, when `read` changes and after every event of the kind; in a hidden tab once it is shown. `read`
 * must keep its identity between renders (`useCallback`).
 */
export function useLiveData<Data>(read: () => Promise<Data>, eventKind?: keyof ChatEvents): LiveData<Data> {
  const [state, setState] = useState<Omit<LiveData<Data>, "reload">>({ error: null });
  const newest = useRef(0);
  const isShown = useContext(TabShown);
  const isOutdated = useRef(false);

  // What is read may have become another thing while somebody who wants to reload it was waiting.
  const latestRead = useLatest(read);

  const reload = useCallback(async () => {
    const turn = ++newest.current;
    try {
      const data = await latestRead.current();
      if (turn === newest.current) setState({ data, error: null });
    } catch (error) {
      if (turn === newest.current) setState((old) => ({ ...old, error: errorMessage(error) }));
    }
  }, [latestRead]);

  // However much happens while nobody looks, it is read once.
  const refresh = useEffectEvent(() => {
    isOutdated.current = !isShown;
    if (isShown) reload();
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another `read` reads something else
  useEffect(() => {
    refresh();
    const unsubscribe = eventKind
      ? onChatEvent((event) => {
          if (event.kind === eventKind) refresh();
        })
      : undefined;
    return () => {
      newest.current++;
      unsubscribe?.();
    };
  }, [read, eventKind]);

  useEffect(() => {
    if (isShown && isOutdated.current) refresh();
  }, [isShown]);

  return { ...state, reload };
}
