import { useEffect, useState } from "react";
import type { Phase } from "./workspace.ts";

const FADE_MS = 420;

/** The splash stays over the first screen until it has faded away. */
export function useSplash(phase: Phase) {
  const [isShown, setIsShown] = useState(true);
  useEffect(() => {
    if (phase === "loading" || !isShown) return;
    const timer = setTimeout(() => setIsShown(false), FADE_MS);
    return () => clearTimeout(timer);
  }, [phase, isShown]);
  return isShown;
}
