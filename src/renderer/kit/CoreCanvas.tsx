import { type CSSProperties, useEffect, useRef } from "react";
import { createCore } from "./createCore.ts";
import { canvasRatio } from "./pagePixels.ts";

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

    const startedAt = performance.now();
    let frame = 0;
    let isOnScreen = true;

    const draw = (now: number) => {
      const elapsedMs = Math.max(0, now - startedAt);
      const lit = rampMs > 0 ? 0.5 - 0.5 * Math.cos(Math.PI * Math.min(1, elapsedMs / rampMs)) : 1;
      paint(intensity * lit, elapsedMs / 1000);
      frame = requestAnimationFrame(draw);
    };
    const drawWhileSeen = () => {
      cancelAnimationFrame(frame);
      if (isOnScreen && !document.hidden) frame = requestAnimationFrame(draw);
    };

    drawWhileSeen();
    document.addEventListener("visibilitychange", drawWhileSeen);
    // A tab in the background keeps its screen; nobody sees the core there.
    const observer = new IntersectionObserver(([entry]) => {
      isOnScreen = entry?.isIntersecting ?? true;
      drawWhileSeen();
    });
    observer.observe(canvas);
    return () => {
      cancelAnimationFrame(frame);
      document.removeEventListener("visibilitychange", drawWhileSeen);
      observer.disconnect();
    };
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
