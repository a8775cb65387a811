import { type RefObject, useLayoutEffect } from "react";

/** What stands in the element takes no input for a while. A focus that was in it comes back, unless it is needed elsewhere. */
export function useInert(ref: RefObject<HTMLElement | null>, isInert: boolean) {
  useLayoutEffect(() => {
    const element = ref.current;
    if (!isInert || !element) return;
    const focused = document.activeElement;
    // Not as an attribute in the markup: the focus is lost with it, and nothing could tell where it was.
    element.inert = true;
    return () => {
      element.inert = false;
      // A click meanwhile gives it to whatever lies around the element.
      const isLost = document.activeElement?.contains(element);
      if (isLost && focused instanceof HTMLElement && element.contains(focused)) focused.focus();
    };
  }, [ref, isInert]);
}
