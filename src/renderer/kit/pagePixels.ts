/**
 * The text size zooms the whole page, so there are two kinds of pixels:
 * - of the window: `getBoundingClientRect`, `clientX`, `IntersectionObserver`, `Range`;
 * - of the page: styles, `offsetWidth`, `clientWidth`, `scrollTop`, `ResizeObserver`.
 *
 * What is measured in the first and set in the second passes through here.
 */
export function toPagePixels(windowPixels: number) {
  return windowPixels / pageScale();
}

/** The window's inner size in page pixels. */
export function pageSize() {
  return { width: toPagePixels(window.innerWidth), height: toPagePixels(window.innerHeight) };
}

/** How many points a canvas needs for each page pixel to be sharp. */
export function canvasRatio() {
  return window.devicePixelRatio * pageScale();
}

function pageScale() {
  return Number(getComputedStyle(document.documentElement).zoom) || 1;
}
