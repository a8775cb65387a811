import { useCallback, useContext, useEffect, useRef, useState } from "react";
import type { ListEvent } from "../../domain/utils/bridgeEvents.ts";
import { onChatEvent } from "../lib/desktopBridge.ts";
import { useLatest } from "./hooks/useLatest.ts";
import { useTimedState } from "./hooks/useTimedState.ts";
import { TabShown } from "./TabShown.ts";

type Request = {
  byUser: boolean;
  /** Whoever asks every few seconds wants to hear of the newest rows only. */
  newestOnly?: boolean;
};

const LONGEST_REFRESH_MS = 25_000;
const ASK_AGAIN_MS = 15_000;

/** Of the last refresh, until the next has ended. */
type Outcome = {
  isOffline: boolean;
  /** Why nothing was brought; null when the server has answered as it should. */
  failure: string | null;
  /** The failure is to be put right on this computer. */
  isLocal: boolean;
};

export type ServerRefresh = ReturnType<typeof useServerRefresh>;

/**
 * For lists that are answered from this computer while the server is asked in the background. `askServer` starts that
 * at once and whenever the `occasion` changes, which is its own identity unless another is given; the rows are read
 * apart from it, with `useLiveData` and the same event.
 */
export function useServerRefresh(
  askServer: (request: Request) => Promise<unknown>,
  eventKind: ListEvent,
  occasion: unknown = askServer,
) {
  const [isRefreshing, setIsRefreshing] = useTimedState(false, LONGEST_REFRESH_MS);
  const [outcome, setOutcome] = useState<Outcome>({ isOffline: false, failure: null, isLocal: false });

  const latestAsk = useLatest(askServer);
  const latestOutcome = useLatest(outcome);

  const refresh = useCallback(
    ({ byUser = false, newestOnly = false } = {}) => {
      setIsRefreshing(true);
      // It fails only where the rows cannot be read either, and their list says so.
      latestAsk.current({ byUser, newestOnly }).catch(() => {});
    },
    [latestAsk, setIsRefreshing],
  );

  const isShown = useContext(TabShown);
  const lastOccasion = useRef<unknown>(undefined);
  useEffect(() => {
    // A tab in the background waits with it until somebody looks.
    if (!isShown || lastOccasion.current === occasion) return;
    // Any but the first is something that the user has chosen.
    const byUser = lastOccasion.current !== undefined;
    lastOccasion.current = occasion;
    refresh({ byUser });
  }, [isShown, occasion, refresh]);

  useEffect(
    () =>
      onChatEvent((event) => {
        // The user may have signed in anew.
        if (event.kind === "groups-changed" && latestOutcome.current.isLocal) refresh();
        // Other changes of the list say nothing about the server.
        if (event.kind !== eventKind || event.payload.offline === undefined) return;
        const { offline, failure = null, isLocal = false } = event.payload;
        setIsRefreshing(false);
        setOutcome({ isOffline: offline, failure, isLocal });
      }),
    [eventKind, latestOutcome, refresh, setIsRefreshing],
  );

  useEffect(() => {
    if (!isShown || !outcome.isOffline) return;
    // Nobody has asked for it, so nothing moves. While the server is left alone, the answer comes without it.
    const askAgain = () => latestAsk.current({ byUser: false }).catch(() => {});
    const timer = setTimeout(askAgain, ASK_AGAIN_MS);
    return () => clearTimeout(timer);
  }, [isShown, outcome, latestAsk]);

  return { isRefreshing, ...outcome, refresh };
}
