/*
 * Turns a press on a modal's header into an offset from the place where the modal would stand by
 * itself. The press records the pointer, the offset so far and the limits; listeners on the window
 * then set the offset until the pointer is released or cancelled. `modalDragStyle` makes a CSS
 * transform of it. `ref` must be on the box that moves, since the limits are measured from it.
 */
import { type CSSProperties, type PointerEvent, useEffect, useRef, useState } from "react";
import { pageSize, toPagePixels } from "./pagePixels.ts";

type Offset = { x: number; y: number };

export type ModalDrag = ReturnType<typeof useModalDrag>;

const MARGIN = 8;

/** Makes a modal movable by its header. Give the result to `ModalFrame` as `drag`. */
export function useModalDrag() {
  const ref = useRef<HTMLDivElement>(null);
  const [offset, setOffset] = useState<Offset | null>(null);
  const [dragging, setDragging] = useState(false);
  const endDrag = useRef<() => void>(undefined);
  // A modal that goes away in the middle of a drag would otherwise leave its three listeners on
  // the window.
  useEffect(() => () => endDrag.current?.(), []);

  function onHeaderPointerDown(event: PointerEvent<HTMLElement>) {
    const box = ref.current;
    if (!box || event.button !== 0) return;
    if ((event.target as Element).closest("button, a, input, textarea, select")) return;
    event.preventDefault();

    const start = offset ?? { x: 0, y: 0 };
    const from = { x: event.clientX, y: event.clientY };
    const limits = dragLimits(box.getBoundingClientRect(), start);
    const move = (to: globalThis.PointerEvent) =>
      setOffset({
        x: clamp(start.x + toPagePixels(to.clientX - from.x), limits.x),
        y: clamp(start.y + toPagePixels(to.clientY - from.y), limits.y),
      });
    const end = () => {
      window.removeEventListener("pointermove", move);
      window.removeEventListener("pointerup", end);
      window.removeEventListener("pointercancel", end);
      setDragging(false);
    };
    // A second press may come before the first has ended; its listeners go first, or two drags
    // would set one offset.
    endDrag.current?.();
    endDrag.current = end;
    window.addEventListener("pointermove", move);
    window.addEventListener("pointerup", end);
    window.addEventListener("pointercancel", end);
    setDragging(true);
  }

  return { ref, offset, dragging, moved: offset !== null, onHeaderPointerDown };
}

export function modalDragStyle(offset: Offset | null, style?: CSSProperties): CSSProperties | undefined {
  if (!offset) return style;
  return { ...style, transform: `translate(${Math.round(offset.x)}px, ${Math.round(offset.y)}px)` };
}

/** How far the box may go: whole inside the window, or, when it is too large for that, still within reach. */
function dragLimits(box: DOMRect, start: Offset) {
  const page = pageSize();
  const [left, top, width, height] = [box.left, box.top, box.width, box.height].map(toPagePixels) as [
    number,
    number,
    number,
    number,
  ];
  // On a page 1000 wide, a box of 400 may have its left edge from 8 to 592; one of 1200 from -1140
  // to 940, so 60 pixels stay in sight.
  const [minLeft, maxLeft] =
    width <= page.width - 2 * MARGIN ? [MARGIN, page.width - MARGIN - width] : [60 - width, page.width - 60];
  const [minTop, maxTop] =
    height <= page.height - 2 * MARGIN ? [MARGIN, page.height - MARGIN - height] : [0, page.height - 40];
  // The measured box already includes the old offset. With left 350 and offset 50 it rests at 300,
  // so edges from 8 to 592 become offsets from -292 to 292.
  const restLeft = left - start.x;
  const restTop = top - start.y;
  return {
    x: [minLeft - restLeft, maxLeft - restLeft] as const,
    y: [minTop - restTop, maxTop - restTop] as const,
  };
}

function clamp(value: number, [min, max]: readonly [number, number]) {
  return Math.max(min, Math.min(value, max));
}
