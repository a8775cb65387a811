/** What takes the clicks in it: a menu, a dialog, a sign-in, a screen, else the window around them. */
const PLACES = ".menu-backdrop, .modal-overlay, .form-card, .pane > *, .sign-in, html > *";

type Taker = { place: Element | null; button: Element | null };

/**
 * Many people double-click everything. The second half counts only where the first one did, and never answers what that
 * has just opened or what has come to light under it.
 */
export function keepDoubleClicks() {
  let taker: Taker | null = null;
  let lastTaker: Taker | null = null;
  addEventListener(
    "pointerdown",
    () => {
      lastTaker = taker;
      // A press that only closes a menu may be followed by no click at all.
      taker = null;
    },
    { capture: true },
  );

  const keep = (event: MouseEvent) => {
    // By a key, or by a program that clicks for people.
    if (event.detail === 0) return;
    const hit = takerOf(event.target);
    const isElsewhere = event.detail > 1 && lastTaker !== null && !(hit && isSameKind(hit, lastTaker));
    if (isElsewhere) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
    if (event.type === "click") taker = isElsewhere ? lastTaker : hit;
  };
  // The press would already move the focus, or open a list.
  for (const name of ["mousedown", "click", "dblclick"] as const) {
    addEventListener(name, keep, { capture: true });
  }
}

/** Null where a click only does away with a menu: the next one is meant for what lay under it. */
function takerOf(target: EventTarget | null): Taker | null {
  if (!(target instanceof Element) || target.matches("html, .menu-backdrop")) return null;
  // The ways back stand at the same place on all screens, and are taken several steps at a time.
  const place = target.closest("[data-leads-back]") ? document.body : target.closest(PLACES);
  return { place, button: target.closest("button") };
}

/** Tabs are closed in a row; any other button that has moved under the pointer was not meant. */
function isSameKind(one: Taker, other: Taker) {
  if (one.place !== other.place) return false;
  if (!one.button || !other.button || one.button === other.button) return true;
  return one.button.className === other.button.className;
}
