/** As a `ref`: what has just appeared may stand beyond the edge of what scrolls. */
export function bringIntoSight(element: HTMLElement | null) {
  element?.scrollIntoView({ block: "nearest" });
}
