import { type CSSProperties, type PointerEvent, useRef, useState } from "react";
import { readLocalValue, writeLocalValue } from "../lib/localStore.ts";
import { pageSize, toPagePixels } from "./pagePixels.ts";

type Size = { width: number; height: number };
type Box = Size & { left: number; top: number };

export type ModalSizing = ReturnType<typeof useModalSizing>;
export type ModalEdge = "right" | "bottom" | "corner";

const MARGIN = 12;

const WHOLE_WINDOW: CSSProperties = {
  position: "fixed",
  inset: 0,
  width: "100%",
  maxWidth: "none",
  height: "100%",
  maxHeight: "none",
  margin: 0,
  borderRadius: 0,
  transform: "none",
};

/**
 * Lets a modal be drawn larger and smaller by its edges, and made as large as the window. Give the result to `ModalFrame`
 * as `sizing`. With a key, this computer keeps the size for the next time.
 */
export function useModalSizing(least: Size, key?: string) {
  const [box, setBox] = useState<Box | null>(null);
  const [keptSize] = useState(() => readSize(least, key));
  const [isMaximized, setIsMaximized] = useState(false);
  const drag = useRef<{ x: number; y: number; box: Box }>(null);

  const edge = (name: ModalEdge) => ({
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const modal = event.currentTarget.parentElement;
      if (event.button !== 0 || !modal) return;
      // Else the texts beside the edge would be selected.
      event.preventDefault();
      event.currentTarget.setPointerCapture(event.pointerId);
      drag.current = { x: event.clientX, y: event.clientY, box: boxOf(modal) };
    },
    onPointerMove(event: PointerEvent) {
      if (!drag.current) return;
      const { x, y, box } = drag.current;
      const wider = name === "bottom" ? 0 : toPagePixels(event.clientX - x);
      const higher = name === "right" ? 0 : toPagePixels(event.clientY - y);
      setBox(fitBox({ ...box, width: box.width + wider, height: box.height + higher }, least));
    },
    onLostPointerCapture() {
      drag.current = null;
      if (key && box) writeLocalValue(key, JSON.stringify({ w: box.width, h: box.height }));
    },
  });

  const placed: CSSProperties | null = box && {
    position: "fixed",
    ...box,
    maxWidth: `calc(100% - ${2 * MARGIN}px)`,
    maxHeight: `calc(100% - ${2 * MARGIN}px)`,
    margin: 0,
  };
  const usual: CSSProperties | null = keptSize && {
    ...keptSize,
    maxWidth: "95%",
    maxHeight: "calc(var(--window-height) * 0.92)",
  };
  return {
    isMaximized,
    toggleMaximized: () => setIsMaximized(!isMaximized),
    edge,
    style: isMaximized ? WHOLE_WINDOW : (placed ?? usual),
  };
}

function boxOf(modal: HTMLElement): Box {
  const { left, top, width, height } = modal.getBoundingClientRect();
  // A modal that was moved by its header stays moved.
  const moved = new DOMMatrix(getComputedStyle(modal).transform);
  return {
    left: toPagePixels(left) - moved.e,
    top: toPagePixels(top) - moved.f,
    width: toPagePixels(width),
    height: toPagePixels(height),
  };
}

/** What is drawn beyond the edge of the window moves the box the other way. */
function fitBox(wanted: Box, least: Size): Box {
  const page = pageSize();
  const width = Math.round(Math.min(Math.max(wanted.width, least.width), page.width - 2 * MARGIN));
  const height = Math.round(Math.min(Math.max(wanted.height, least.height), page.height - 2 * MARGIN));
  return {
    width,
    height,
    left: Math.min(wanted.left, page.width - MARGIN - width),
    top: Math.min(wanted.top, page.height - MARGIN - height),
  };
}

function readSize(least: Size, key?: string): Size | null {
  try {
    const { w: width, h: height } = JSON.parse((key && readLocalValue(key)) || "{}");
    return width >= least.width && height >= least.height ? { width, height } : null;
  } catch {
    return null;
  }
}
