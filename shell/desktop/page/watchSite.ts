import type { MenuEntry } from "./messages.ts";
import type { PageTools } from "./pageTools.ts";

/**
 * What a site's window tells: where the page is about to go by a link to another program, what the user chose, or whether
 * he is being asked how to print.
 */
export type SiteNotice = { url: string } | { menuItem: number } | { isPrinting: boolean };

/** Hears of each click of the user before the page does, as long as it is there. The keys are kept from the page, too. */
export type SiteWorld = { takeClick?: ((click: MouseEvent) => void) | undefined };

/**
 * Makes the browser ask whenever the window is to close, and lets a page go elsewhere without a question, whatever the
 * page itself wants: a question for a page that is being replaced could never be answered. Addresses that a browser
 * hands to other programs are only reported, and not from the background: what the main process asks then would take
 * the keyboard from another window. Runs in the page as text.
 */
export function watchSite(
  postText: (text: string) => void,
  { afterPage, makeMenus, openSurface }: Pick<PageTools, "afterPage" | "makeMenus" | "openSurface">,
  menuBar: (MenuEntry | null)[],
) {
  const post = (notice: SiteNotice) => postText(JSON.stringify(notice));

  const keepForQuestion = (event: KeyboardEvent) => {
    if (!(globalThis as SiteWorld).takeClick) return;
    // The page could keep the keys from its buttons, and a menu would cover it.
    event.stopImmediatePropagation();
    if (event.key === "Alt") event.preventDefault();
  };
  for (const name of ["keydown", "keypress", "keyup"] as const) {
    addEventListener(name, keepForQuestion, { capture: true });
  }

  // These keys stay with the browser, which loads a site anew, changes its size and fills the screen by itself. Neither
  // the site nor the window hears of them.
  const RELOAD_AND_SIZE =
    /^(Ctrl\+(Shift\+)?(KeyR|F5|Equal)|Ctrl\+(Minus|Digit0|Numpad(Add|Subtract|0))|(Shift\+)?F5|F11)$/;
  addEventListener(
    "keydown",
    (event) => {
      const { ctrlKey, altKey, shiftKey, metaKey, code } = event;
      const keys = (ctrlKey ? "Ctrl+" : "") + (shiftKey ? "Shift+" : "") + code;
      if (!altKey && !metaKey && RELOAD_AND_SIZE.test(keys)) event.stopImmediatePropagation();
    },
    { capture: true },
  );
  // A page stands still also while one of its frames is printed. It can make up such events, but no trusted ones.
  const notePrint = ({ isTrusted, type }: Event) => {
    if (isTrusted) post({ isPrinting: type === "beforeprint" });
  };
  addEventListener("beforeprint", notePrint, { capture: true });
  addEventListener("afterprint", notePrint, { capture: true });
  if (window !== top) return;

  const menus = makeMenus((_menu, id) => post({ menuItem: id }), openSurface);
  menus.setBar(menuBar);
  menus.watchKeys();
  afterPage("keydown", (event) => {
    if (event.isTrusted && menus.press(event)) event.preventDefault();
  });

  let goesElsewhere = false;
  navigation.addEventListener("navigate", (event) => {
    const { url, sameDocument } = event.destination;
    if (!/^(https?|blob|data|about):/i.test(url)) {
      event.preventDefault();
      if (document.hasFocus()) post({ url });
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
