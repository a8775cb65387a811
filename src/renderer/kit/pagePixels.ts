/**
 * The text size zooms the whole page, so there are two kinds of pixels:
 * - of the window: `getBoundingClientRect`, `clientX`, `IntersectionObserver`, `Range`;
 * - of the page: styles, `offsetWidth`, `clientWidth`, `scrollTop`, `ResizeObserver`.
 *
 * What is measured in the first and set in the second passes through here. A canvas is sharp when it has
 * `devicePixelRatio` times the zoom as many points as page pixels.
 */
export function toPagePixels(windowPixels: number) {
  return windowPixels / pageScale();
}

/** The window's inner size in page pixels. */
export function pageSize() {
  return { width: toPagePixels(window.innerWidth), height: toPagePixels(window.innerHeight) };
}

function pageScale() {
  return Number(getComputedStyle(document.documentElement).zoom) || 1;
}
