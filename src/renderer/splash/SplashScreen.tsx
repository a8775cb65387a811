/*
 * Draws the start screen: the orb, the name entering letter by letter, a bar and the current phase
 * as a status text. The class on the root picks between a still picture and the entrance, which
 * begins one frame after mounting.
 */
import { type CSSProperties, useEffect, useState } from "react";
import { BrandEye } from "../kit/BrandEye.tsx";
import { CoreOrb } from "../kit/CoreOrb.tsx";
import { line } from "../lib/desktopBridge.ts";
import { isStaticSplash } from "./isStaticSplash.ts";
import "./SplashScreen.css";

type Props = {
  /** What the start is doing now. */
  phase?: string;
  /** Draws the form that fades out over the next screen. */
  leaving?: boolean;
};

/**
 * Each letter is also its React key, so the letters must stay distinct.
 */
const LETTERS = [..."Korvan"];
const SECONDS_BETWEEN = 0.05;

/** What every window shows first. */
export function SplashScreen({ phase = "Пробуждаем ядро…", leaving = false }: Props) {
  // Decided once on mounting; a later change of the motion setting has no effect.
  const [isStatic] = useState(() =>
    isStaticSplash({ line, reducedMotion: matchMedia("(prefers-reduced-motion: reduce)").matches }),
  );
  const [hasStarted, setHasStarted] = useState(false);

  useEffect(() => {
    const frame = requestAnimationFrame(() => setHasStarted(true));
    return () => cancelAnimationFrame(frame);
  }, []);

  // Leaving stops the entrance but keeps the orb; a static splash has no orb at all.
  const isStill = isStatic || leaving;
  // The first letter waits 0.05 s, the sixth 0.3 s, and the eye follows at 0.35 s.
  const entrance = (index: number): CSSProperties => ({
    animationDelay: `${(index + 1) * SECONDS_BETWEEN}s`,
  });
  return (
    <div className={["splash", isStill ? "still" : hasStarted && "started"].filter(Boolean).join(" ")}>
      {!isStatic && <CoreOrb size={200} rampMs={1200} />}
      <div className="splash-lockup" role="img" aria-label="Korvan">
        {LETTERS.map((letter, index) => (
          <span key={letter} style={entrance(index)}>
            {letter}
          </span>
        ))}
        <span className="splash-eye" style={entrance(LETTERS.length)}>
          <BrandEye width={42} />
        </span>
      </div>
      <div className="splash-bar" aria-hidden="true">
        <span />
      </div>
      <p role="status">{phase}</p>
    </div>
  );
}
