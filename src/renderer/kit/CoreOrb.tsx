import { useState } from "react";
import { CoreCanvas } from "./CoreCanvas.tsx";
import "./CoreOrb.css";

/** The living core in its own small night, so that it glows on a light ground as well. */
export function CoreOrb({ size, rampMs }: { size: number | "100%"; rampMs?: number }) {
  // Who asked the system for less motion sees the light without its play.
  const [isStill] = useState(() => matchMedia("(prefers-reduced-motion: reduce)").matches);
  return (
    <span className="core-orb" style={{ width: size, height: size }}>
      {!isStill && (
        <CoreCanvas
          size={190}
          scale={0.8}
          intensity={0.95}
          rampMs={rampMs}
          style={{ width: "100%", height: "100%" }}
        />
      )}
    </span>
  );
}
