import { useContext, useEffect, useEffectEvent, useRef } from "react";
import { TabShown } from "../TabShown.ts";

/** The press that leads back to a window is meant for what stands there now. */
const PRESS_MS = 400;

/** Calls back whenever somebody comes back to the screen, by its tab or from another program. */
export function useReturn(onReturn: () => void) {
  const isShown = useContext(TabShown);
  const wasShown = useRef(false);
  const comeBack = useEffectEvent(onReturn);
  useEffect(() => {
    if (!isShown) return;
    let timer: ReturnType<typeof setTimeout>;
    const comeBackSoon = () => {
      clearTimeout(timer);
      timer = setTimeout(() => comeBack(), PRESS_MS);
    };
    if (wasShown.current) comeBackSoon();
    wasShown.current = true;
    window.addEventListener("focus", comeBackSoon);
    return () => {
      clearTimeout(timer);
      window.removeEventListener("focus", comeBackSoon);
    };
  }, [isShown]);
}
