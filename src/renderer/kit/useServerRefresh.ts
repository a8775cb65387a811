import { useCallback, useContext, useEffect, useRef, useState } from "react";
import type { ChatEvents } from "../../domain/utils/bridgeEvents.ts";
import { onChatEvent } from "../lib/desktopBridge.ts";
import { useTimedState } from "./hooks/useTimedState.ts";
import { TabShown } from "./TabShown.ts";

/** Tells that a refresh in the background has ended. */
type ListEvent = Extract<keyof ChatEvents, `${string}-updated`>;

const LONGEST_REFRESH_MS = 25_000;

/**
 * For lists that are answered from this computer while the server is asked in the background. `askServer` starts that
 * at once and whenever its identity changes; the rows are read apart from it, with `useLiveData` and the same event.
 */
export function useServerRefresh(
  askServer: (request: { byUser: boolean }) => Promise<unknown>,
  eventKind: ListEvent,
) {
  const [isRefreshing, setIsRefreshing] = useTimedState(false, LONGEST_REFRESH_MS);
  const [isOffline, setIsOffline] = useState(false);

  const refresh = useCallback(
    ({ byUser = false } = {}) => {
      setIsRefreshing(true);
      setIsOffline(false);
      // It fails only where the rows cannot be read either, and their list says so.
      askServer({ byUser }).catch(() => {});
    },
    [askServer, setIsRefreshing],
  );

  const isShown = useContext(TabShown);
  const lastBegun = useRef<typeof refresh>(null);
  useEffect(() => {
    // A tab in the background waits with it until somebody looks.
    if (!isShown || lastBegun.current === refresh) return;
    lastBegun.current = refresh;
    refresh();
  }, [isShown, refresh]);

  useEffect(
    () =>
      onChatEvent((event) => {
        if (event.kind !== eventKind) return;
        setIsRefreshing(false);
        setIsOffline(event.payload.offline === true);
      }),
    [eventKind, setIsRefreshing],
  );

  return { isRefreshing, isOffline, refresh };
}
