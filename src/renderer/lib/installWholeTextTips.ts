/** Tells in a tip what an ellipsis cuts off, on every element of that class which has no tip of its own. */
export function installWholeTextTips() {
  const given = new WeakSet<Element>();
  let last: Element | null = null;
  // Only when the hand moves: of texts that pass below it while a list scrolls, none is read.
  document.addEventListener("pointermove", ({ target }) => {
    const text = target instanceof Element ? target.closest<HTMLElement>(".ellipsis") : null;
    if (text === last) return;
    last = text;
    if (!text || (text.hasAttribute("title") && !given.has(text))) return;
    given.add(text);
    if (text.scrollWidth > text.clientWidth) text.title = text.textContent;
    else text.removeAttribute("title");
  });
}
