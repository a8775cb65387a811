import type { MouseEvent } from "react";

/** Where the menu of a button opens: at the pointer, and under the button for a key, which has none. */
export function menuPoint(event: MouseEvent<Element>) {
  if (event.detail > 0) return { x: event.clientX, y: event.clientY };
  const { left, bottom } = event.currentTarget.getBoundingClientRect();
  return { x: left, y: bottom };
}
