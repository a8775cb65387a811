import { useContext, useEffect, useEffectEvent } from "react";
import { TabShown } from "../TabShown.ts";

/** Calls back again and again while the tab is on view; without a period not at all. Another `since` begins a new one. */
export function useEvery(periodMs: number | null, onTurn: () => void, since?: unknown) {
  const isShown = useContext(TabShown);
  const turn = useEffectEvent(onTurn);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `since` is there for this
  useEffect(() => {
    if (periodMs === null || !isShown) return;
    const timer = setInterval(() => turn(), periodMs);
    return () => clearInterval(timer);
  }, [periodMs, isShown, since]);
}
