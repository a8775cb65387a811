/** Hears of each click of the user before the page does, as long as it is there. */
export type SiteWorld = { takeClick?: ((click: MouseEvent) => void) | undefined };

/**
 * Makes the browser ask whenever the window is to close, and lets a page go elsewhere without a question, whatever the
 * page itself wants: a question for a page that is being replaced could never be answered. Addresses that a browser
 * hands to other programs are only reported. Runs in the page as text.
 */
export function watchSite(reportAddress: (url: string) => void) {
  // What the menu has for windows of the application, the browser itself does for a site: it loads it anew, changes its
  // size and fills the screen. Neither the site nor the window gets these keys, as long as no question stands there.
  const RELOAD_AND_SIZE =
    /^(Ctrl\+(Shift\+)?(KeyR|F5|Equal)|Ctrl\+(Minus|Digit0|Numpad(Add|Subtract|0))|(Shift\+)?F5|F11)$/;
  addEventListener(
    "keydown",
    (event) => {
      const { ctrlKey, altKey, shiftKey, metaKey, code } = event;
      const keys = (ctrlKey ? "Ctrl+" : "") + (shiftKey ? "Shift+" : "") + code;
      const { takeClick } = globalThis as SiteWorld;
      if (!altKey && !metaKey && !takeClick && RELOAD_AND_SIZE.test(keys)) event.stopImmediatePropagation();
    },
    { capture: true },
  );
  if (window !== top) return;

  let goesElsewhere = false;
  navigation.addEventListener("navigate", (event) => {
    const { url, sameDocument } = event.destination;
    if (!/^(https?|blob|data|about):/i.test(url)) {
      event.preventDefault();
      reportAddress(url);
      return;
    }
    goesElsewhere = !sameDocument;
    // The unloading that this navigation leads to begins at once or never.
    setTimeout(() => {
      goesElsewhere = false;
    });
  });
  addEventListener(
    "click",
    (event) => {
      const { takeClick } = globalThis as SiteWorld;
      if (takeClick) {
        event.stopImmediatePropagation();
        takeClick(event);
        return;
      }
      const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
      // Windows of a page are refused, and one that has an opener waits for that. Any other would ask its server first,
      // and an address that is good for one visit would be used up.
      if (link?.target) link.rel = "opener";
    },
    { capture: true },
  );
  addEventListener(
    "beforeunload",
    (event) => {
      if (goesElsewhere) event.stopImmediatePropagation();
      else event.preventDefault();
    },
    { capture: true },
  );
}
