import { useEffect, useRef } from "react";

/** Gives a function that tells whether the screen is still there: what comes later has to be told elsewhere. */
export function useIsHere() {
  const isHere = useRef(true);
  useEffect(
    () => () => {
      isHere.current = false;
    },
    [],
  );
  return () => isHere.current;
}
