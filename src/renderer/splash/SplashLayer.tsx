import { useEffect, useState } from "react";
import { SplashScreen } from "./SplashScreen.tsx";

const FADE_MS = 420;

/** The splash over the whole window. It fades away over the first screen. */
export function SplashLayer({ phase, leaving }: { phase: string; leaving: boolean }) {
  const [isGone, setIsGone] = useState(false);
  useEffect(() => {
    if (!leaving) return;
    const timer = setTimeout(() => setIsGone(true), FADE_MS);
    return () => clearTimeout(timer);
  }, [leaving]);

  if (isGone) return null;
  return (
    // One element from first to last, so that the core goes on living while it fades.
    <div className={leaving ? "splash-layer leaving" : "splash-layer"}>
      <SplashScreen phase={phase} leaving={leaving} />
    </div>
  );
}
