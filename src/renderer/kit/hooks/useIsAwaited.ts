import { useContext, useLayoutEffect, useRef } from "react";
import { isFormOpen, isModalOpen } from "../../lib/isFormOpen.ts";
import { TabShown } from "../TabShown.ts";

/**
 * Gives a function that tells whether the user is still on this screen and has opened nothing over it. What comes late must
 * not take the place of something else.
 */
export function useIsAwaited() {
  const isShown = useContext(TabShown);
  const isOnView = useRef(false);
  useLayoutEffect(() => {
    isOnView.current = isShown;
    return () => {
      isOnView.current = false;
    };
  }, [isShown]);
  return () => isOnView.current && !isFormOpen() && !isModalOpen();
}
