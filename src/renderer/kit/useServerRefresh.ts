import { useCallback, useContext, useEffect, useRef, useState } from "react";
import type { ListEvent } from "../../domain/utils/bridgeEvents.ts";
import { onChatEvent } from "../lib/desktopBridge.ts";
import { useLatest } from "./hooks/useLatest.ts";
import { useReturn } from "./hooks/useReturn.ts";
import { useSettled } from "./hooks/useSettled.ts";
import { useTimedState } from "./hooks/useTimedState.ts";
import { TabShown } from "./TabShown.ts";

export type ServerRequest = {
  userRefresh: boolean;
  /** A list that was asked for within the last minute will do. */
  ifOld?: boolean;
  /** Whoever asks often wants to hear of the newest rows only, where the list is long. */
  newestOnly?: boolean;
};

type Options = {
  /** In place of the identity of `askServer`. */
  occasion?: unknown;
  /** What was searched for, as long as nothing is found. */
  searchedInVain?: string | false;
};

const LONGEST_REFRESH_MS = 25_000;
const ASK_AGAIN_MS = 15_000;
/** Whoever types goes on, and what is shown may still be the outcome of the search before. */
const SEARCH_REST_MS = 300;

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
 * at once, whenever the `occasion` changes, when somebody comes back to the list, and once for a search that finds
 * nothing: others may just have made what it is for. The rows are read apart from it, with `useLiveData` and the same event.
 */
export function useServerRefresh(
  askServer: (request: ServerRequest) => Promise<unknown>,
  eventKind: ListEvent,
  { occasion = askServer, searchedInVain = false }: Options = {},
) {
  const [isRefreshing, setIsRefreshing] = useTimedState(false, LONGEST_REFRESH_MS);
  const [outcome, setOutcome] = useState<Outcome>({ isOffline: false, failure: null, isLocal: false });

  const latestAsk = useLatest(askServer);
  const latestOutcome = useLatest(outcome);

  const refresh = useCallback(
    ({ userRefresh = false, newestOnly = false } = {}) => {
      setIsRefreshing(true);
      // It fails only where the rows cannot be read either, and their list says so.
      latestAsk.current({ userRefresh, newestOnly }).catch(() => {});
    },
    [latestAsk, setIsRefreshing],
  );

  const isShown = useContext(TabShown);
  const lastOccasion = useRef<unknown>(undefined);
  useEffect(() => {
    // A tab in the background waits with it until somebody looks.
    if (!isShown || lastOccasion.current === occasion) return;
    // Any but the first is something that the user has chosen.
    const userRefresh = lastOccasion.current !== undefined;
    lastOccasion.current = occasion;
    refresh({ userRefresh });
  }, [isShown, occasion, refresh]);

  // Nobody has asked for it, so nothing moves.
  useReturn(() => latestAsk.current({ userRefresh: false, ifOld: true, newestOnly: true }).catch(() => {}));

  const missed = useSettled(searchedInVain, SEARCH_REST_MS);
  useEffect(() => {
    if (missed) refresh({ newestOnly: true });
  }, [missed, refresh]);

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
    const askAgain = () => latestAsk.current({ userRefresh: false }).catch(() => {});
    const timer = setTimeout(askAgain, ASK_AGAIN_MS);
    return () => clearTimeout(timer);
  }, [isShown, outcome, latestAsk]);

  return { isRefreshing, ...outcome, refresh };
}
