import { useContext, useEffect, useEffectEvent, useRef } from "react";
import { RETURN_PRESS_MS } from "../../../domain/utils/returnPressMs.ts";
import { TabShown } from "../TabShown.ts";

/** Calls back whenever somebody comes back to the screen, by its tab or, a moment later, from another program. */
export function useReturn(onReturn: () => void) {
  const isShown = useContext(TabShown);
  const wasShown = useRef(false);
  const comeBack = useEffectEvent(onReturn);
  useEffect(() => {
    if (!isShown) return;
    let timer: ReturnType<typeof setTimeout>;
    const comeBackSoon = () => {
      clearTimeout(timer);
      timer = setTimeout(() => comeBack(), RETURN_PRESS_MS);
    };
    if (wasShown.current) comeBack();
    wasShown.current = true;
    window.addEventListener("focus", comeBackSoon);
    return () => {
      clearTimeout(timer);
      window.removeEventListener("focus", comeBackSoon);
    };
  }, [isShown]);
}
