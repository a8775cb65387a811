import { drawAllIn } from "../kit/hooks/useDrawAll.ts";
import { topModal } from "../lib/isFormOpen.ts";

/** What tabs and rows say. Their buttons go on taking clicks without it. */
const NAMES = ".tab-main > *, .row-main > *";

/**
 * Ctrl+F opens the browser's own search, which finds what is drawn. A list with a search of its own leads there instead.
 * Everything else draws first what it has out of sight, and keeps the search from what would be found before it: a dialog
 * from all that lies behind, what one reads from the names around it.
 */
export function prepareFinding(event: KeyboardEvent) {
  const { code, ctrlKey, metaKey, altKey, shiftKey } = event;
  if (code !== "KeyF" || !(ctrlKey || metaKey) || altKey || shiftKey) return;
  const modal = topModal();
  const place = modal ?? findPlace();
  const ownSearch = place?.querySelector<HTMLInputElement>("[data-of-list]");
  if (ownSearch?.checkVisibility()) {
    event.preventDefault();
    ownSearch.focus();
    ownSearch.select();
    return;
  }
  // Not before the key has opened the search: of a long dialog the first letters would still get into the question.
  if (place) setTimeout(() => drawAllIn(place));
  if (modal) holdBack(partsBeside(modal));
  else if (place) holdBack([...document.querySelectorAll(NAMES)].filter((name) => !place.contains(name)));
}

/** Beside a conversation stands the list of all, which is meant only by those who are in it. */
function findPlace() {
  const pane = document.querySelector(".pane:not([hidden])");
  return document.activeElement?.closest(".dialogs-side") ?? pane?.querySelector(".chat") ?? pane;
}

function partsBeside(modal: Element) {
  const parts: Element[] = [];
  for (let part = modal; part.parentElement && part !== document.body; part = part.parentElement) {
    for (const other of part.parentElement.children) if (other !== part) parts.push(other);
  }
  return parts;
}

/** Until the user is back in the page: what is inert is not found. */
function holdBack(parts: Element[]) {
  const held = parts.filter((part) => part instanceof HTMLElement).filter(({ inert }) => !inert);
  for (const part of held) part.inert = true;
  const back = new AbortController();
  for (const sign of ["focus", "pointerdown", "keydown"]) {
    const letGo = () => {
      back.abort();
      for (const part of held) part.inert = false;
    };
    window.addEventListener(sign, letGo, { capture: true, signal: back.signal });
  }
}
