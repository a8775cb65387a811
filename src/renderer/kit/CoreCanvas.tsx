import { type CSSProperties, useEffect, useRef } from "react";
import { createCore } from "./createCore.ts";
import { canvasRatio } from "./pagePixels.ts";
import { playWhileWatched } from "./playWhileWatched.ts";

type Props = {
  /** Side of the drawing; the box is as large unless `style` says otherwise. */
  size?: number;
  scale?: number;
  intensity?: number;
  /** How long the core takes to light up. */
  rampMs?: number;
  className?: string;
  style?: CSSProperties;
};

/** The living core of the product. */
export function CoreCanvas({ size = 460, scale = 2, intensity = 1, rampMs = 0, className, style }: Props) {
  const canvasRef = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const canvas = canvasRef.current;
    const context = canvas?.getContext("2d");
    if (!canvas || !context) return;
    // More than four device pixels to one of the page cost much and show nothing.
    const ratio = Math.min(canvasRatio(), 2);
    canvas.width = canvas.height = Math.floor(size * ratio);
    const paint = createCore(context, { size, scale, ratio });

    return playWhileWatched(canvas, rampMs, (elapsedMs) => {
      const lit = rampMs > 0 ? 0.5 - 0.5 * Math.cos(Math.PI * Math.min(1, elapsedMs / rampMs)) : 1;
      paint(intensity * lit, elapsedMs / 1000);
    });
  }, [size, scale, intensity, rampMs]);

  return (
    // biome-ignore lint/a11y/noAriaHiddenOnFocusable: a canvas without a tab index takes no focus
    <canvas
      ref={canvasRef}
      className={className}
      style={{ display: "block", width: size, height: size, ...style }}
      aria-hidden="true"
    />
  );
}
