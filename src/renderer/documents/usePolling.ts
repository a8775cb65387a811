import { useContext, useEffect, useEffectEvent } from "react";
import { TabShown } from "../kit/TabShown.ts";

const SOON_MS = 5000;
const LATER_MS = 30_000;
/** What takes longer than this will not end within the next seconds either. */
const IMPATIENT_MS = 300_000;

/** Asks again and again while work is going on elsewhere and somebody looks. */
export function usePolling(isWorking: boolean, ask: () => void) {
  const isShown = useContext(TabShown);
  const tick = useEffectEvent(() => {
    if (isShown) ask();
  });

  useEffect(() => {
    if (!isWorking) return;
    const begin = Date.now();
    let timer = setTimeout(function next() {
      tick();
      timer = setTimeout(next, Date.now() - begin < IMPATIENT_MS ? SOON_MS : LATER_MS);
    }, SOON_MS);
    return () => clearTimeout(timer);
  }, [isWorking]);
}
