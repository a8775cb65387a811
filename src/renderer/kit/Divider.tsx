import { type KeyboardEvent, type PointerEvent, useRef } from "react";
import { toPagePixels } from "./pagePixels.ts";
import "./Divider.css";

type Props = {
  label: string;
  title: string;
  /** What it divides off on its left, in page pixels. */
  width: number;
  min: number;
  max: number;
  /** On every move; the width is whole and within its limits. */
  onMove: (width: number) => void;
  /** The hand has let go: the moment to keep the width. */
  onMoved: (width: number) => void;
  /** After a double click. */
  onReset: () => void;
};

const KEY_STEP = 16;

/** A line that can be drawn to the left and to the right. */
export function Divider({ label, title, width, min, max, onMove, onMoved, onReset }: Props) {
  const drag = useRef<{ fromX: number; fromWidth: number; width: number }>(null);
  const limit = (wanted: number) => Math.min(max, Math.max(min, Math.round(wanted)));

  function begin(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return;
    // Else the texts on both sides would be selected.
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { fromX: event.clientX, fromWidth: width, width };
  }

  function move(event: PointerEvent) {
    if (!drag.current) return;
    const { fromX, fromWidth } = drag.current;
    drag.current.width = limit(fromWidth + toPagePixels(event.clientX - fromX));
    onMove(drag.current.width);
  }

  function end() {
    if (drag.current && drag.current.width !== drag.current.fromWidth) onMoved(drag.current.width);
    drag.current = null;
  }

  function step(event: KeyboardEvent) {
    const steps = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!steps) return;
    event.preventDefault();
    const next = limit(width + steps * KEY_STEP);
    onMove(next);
    onMoved(next);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a line of a text can't be moved
    <div
      className="divider"
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuenow={width}
      aria-valuemin={min}
      aria-valuemax={max}
      title={title}
      tabIndex={0}
      onPointerDown={begin}
      onPointerMove={move}
      onLostPointerCapture={end}
      onDoubleClick={onReset}
      onKeyDown={step}
    />
  );
}
