import { useContext, useEffect, useEffectEvent } from "react";
import { TabShown } from "../TabShown.ts";

/** Calls back again and again while the tab is on view; without a period not at all. */
export function useEvery(periodMs: number | null, onTurn: () => void) {
  const isShown = useContext(TabShown);
  const turn = useEffectEvent(onTurn);
  useEffect(() => {
    if (periodMs === null || !isShown) return;
    const timer = setInterval(() => turn(), periodMs);
    return () => clearInterval(timer);
  }, [periodMs, isShown]);
}
