/**
 * Calls back after the page's own listeners, and only when none of them took the event for itself. Runs in the page
 * as text.
 */
export function afterPage<Name extends keyof WindowEventMap>(
  name: Name,
  react: (event: WindowEventMap[Name]) => void,
) {
  const last = (event: WindowEventMap[Name]) => {
    if (!event.defaultPrevented) react(event);
  };
  addEventListener(
    name,
    () => {
      // Added anew for each event, it stands behind every listener that the page has added meanwhile.
      removeEventListener(name, last);
      addEventListener(name, last, { once: true });
    },
    { capture: true },
  );
}
