import type { KeyboardEvent } from "react";

/**
 * Controls side by side are one stop for the Tab key; arrows, Home and End lead along them. Gives the one that has the
 * focus now, and nothing when the key does something else.
 */
export function moveAlong(event: KeyboardEvent, controls: readonly HTMLElement[]) {
  const current = event.target instanceof HTMLElement ? controls.indexOf(event.target) : -1;
  if (current < 0) return undefined;
  const next = {
    ArrowLeft: controls[current - 1],
    ArrowRight: controls[current + 1],
    Home: controls[0],
    End: controls.at(-1),
  }[event.key];
  if (!next) return undefined;
  event.preventDefault();
  next.focus();
  return next;
}
