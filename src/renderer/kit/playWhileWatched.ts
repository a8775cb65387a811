/** With the rhythm of the screen this makes 20 to 24 pictures a second, enough for a slow play of light. */
const PAUSE_MS = 40;
const REST_AFTER_MS = 30_000;
const SIGNS_OF_USE = ["focus", "pointermove", "pointerdown", "wheel", "keydown"];

/**
 * Paints a moving picture again and again, with the time since its start. It rests, and costs nothing, while the element
 * is out of sight, while the window has no focus and after half a minute without use, but not before it is `fullMs` old.
 * Returns the function that ends it.
 */
export function playWhileWatched(element: Element, fullMs: number, paint: (elapsedMs: number) => void) {
  const startedAt = performance.now();
  let usedAt = startedAt;
  let isInSight = true;
  let isPlaying = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let frame = 0;

  function paintNext() {
    frame = requestAnimationFrame((now) => {
      const elapsedMs = Math.max(0, now - startedAt);
      paint(elapsedMs);
      const isWatched = document.hasFocus() && now - usedAt < REST_AFTER_MS;
      isPlaying = isWatched || elapsedMs < fullMs;
      if (isPlaying) timer = setTimeout(paintNext, PAUSE_MS);
    });
  }

  function rest() {
    isPlaying = false;
    clearTimeout(timer);
    cancelAnimationFrame(frame);
  }

  function goOn() {
    if (!isInSight || document.hidden) return rest();
    if (isPlaying) return;
    isPlaying = true;
    paintNext();
  }

  function noteUse() {
    usedAt = performance.now();
    // The pointer may only pass over a window in the background.
    if (document.hasFocus()) goOn();
  }

  goOn();
  document.addEventListener("visibilitychange", goOn);
  for (const sign of SIGNS_OF_USE) window.addEventListener(sign, noteUse, { capture: true, passive: true });
  // A tab in the background keeps its screen; nobody sees the picture there.
  const observer = new IntersectionObserver(([entry]) => {
    isInSight = entry?.isIntersecting ?? true;
    goOn();
  });
  observer.observe(element);

  return () => {
    rest();
    document.removeEventListener("visibilitychange", goOn);
    for (const sign of SIGNS_OF_USE) window.removeEventListener(sign, noteUse, { capture: true });
    observer.disconnect();
  };
}
