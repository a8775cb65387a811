/** The browser knows only the double clicks of a steady hand. */
const SLIP_PX = 10;
/** So long after the first can a second press still be a slip. */
export const PAUSE_MS = 600;

const CONTROLS = "button, a, select, label:has(input)";

/** Tabs are closed in a row, and the ways back are taken several steps at a time. */
const MEANT_IN_A_ROW = ".tab-close, [data-leads-back]";

/** What these open or switch on would be closed or off again, and the warning of a form answered before it is read. */
const MEANT_ONCE = "select, [aria-expanded], [aria-pressed], [type=submit]";

type Taker = { dialog: Element | null; control: Element | null };

/**
 * Many people double-click everything. The second half never answers what the first has just opened, nor what has come to
 * light or moved under it.
 */
export function keepDoubleClicks() {
  let press: PointerEvent | null = null;
  /** The last click that counted: of presses that come steadily, not all but the first may be lost. */
  let last: { press: PointerEvent; taker: Taker | null } | null = null;
  let firstTaker: Taker | null = null;
  addEventListener(
    "pointerdown",
    (event) => {
      firstTaker = last && isSecondHalf(event, last.press) ? last.taker : null;
      press = event;
    },
    { capture: true },
  );
  const forget = (event: Event) => {
    // A key that is held, as Ctrl for a selection, belongs to both halves.
    if (!(event instanceof KeyboardEvent && event.repeat)) last = null;
  };
  // A text can also be pasted or dictated.
  for (const name of ["keydown", "beforeinput"]) addEventListener(name, forget, { capture: true });

  const keep = (event: MouseEvent) => {
    // By a key, or by a program that clicks for people.
    if (event.detail === 0) return;
    const hit = takerOf(event.target);
    if (firstTaker && !(hit && isMeant(hit, firstTaker))) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.type === "click") last = press && { press, taker: hit };
  };
  // The press would already move the focus, or open a list.
  for (const name of ["mousedown", "click", "dblclick"] as const) {
    addEventListener(name, keep, { capture: true });
  }
}

function isSecondHalf(press: PointerEvent, first: PointerEvent) {
  const slip = Math.hypot(press.screenX - first.screenX, press.screenY - first.screenY);
  return press.button === first.button && slip <= SLIP_PX && press.timeStamp - first.timeStamp <= PAUSE_MS;
}

/** Null where a click only does away with a menu: the next one is meant for what lay under it. */
function takerOf(target: EventTarget | null): Taker | null {
  if (!(target instanceof Element) || target.matches("html, .menu-backdrop")) return null;
  return { dialog: target.closest(".modal-overlay"), control: target.closest(CONTROLS) };
}

function isMeant(hit: Taker, first: Taker) {
  // Whoever has missed a button by a little presses again; but a press beside a dialog may have closed it.
  if (!first.control) return hit.dialog === first.dialog;
  if (hit.control === first.control) return !first.control.matches(MEANT_ONCE);
  return first.control.matches(MEANT_IN_A_ROW) && hit.control?.matches(MEANT_IN_A_ROW) === true;
}
