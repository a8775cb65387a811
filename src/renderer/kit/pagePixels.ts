/**
 * Pointer positions and client rectangles are pixels of the window; `left`, `top` and sizes in styles are pixels of the
 * page, which the text size scales as a whole. Every position that is measured and then set passes through here.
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
