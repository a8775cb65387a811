import { afterPage } from "./page/afterPage.ts";
import { installBridge } from "./page/installBridge.ts";
import { makeCover } from "./page/makeCover.ts";
import { makeMenus } from "./page/makeMenus.ts";
import { makeWire } from "./page/makeWire.ts";
import { watchPage } from "./page/watchPage.ts";
import { watchWindow } from "./page/watchWindow.ts";

/** Only scripts of this world see the bindings to the main process. */
export const SHELL_WORLD = "korvan-shell";
export const PAGE_BINDING = "korvanPage";
export const WINDOW_BINDING = "korvanWindow";

const PORT_EVENT = JSON.stringify("korvan-port");

/** What runs before the scripts of every page that a window shows, and at once in the blank one that it opens with. */
export const windowScript = (fixedTitle: string | null) => ({
  source: `(${watchWindow})(${WINDOW_BINDING}, ${afterPage}, ${JSON.stringify(fixedTitle)});`,
  worldName: SHELL_WORLD,
  runImmediately: true,
});

/** Makes the browser ask whenever a page is to go, whatever the page itself wants. */
export const unloadScript = {
  source: `if (window === top) addEventListener("beforeunload", (event) => event.preventDefault());`,
  worldName: SHELL_WORLD,
};

/**
 * What runs before the scripts of the application's own pages, on pages of `origin` only: first the part that page
 * scripts share their world with, then the part that they cannot reach.
 */
export function pageScripts(origin: string, bridgeScript: string) {
  const whenOwnPage = (script: string) =>
    `if (window === top && location.origin === ${JSON.stringify(origin)}) ${script};`;
  return [
    { source: whenOwnPage(`(${installBridge})(${makeWire}, ${bridgeScript}, ${PORT_EVENT})`) },
    {
      source: whenOwnPage(
        `(${watchPage})(${PAGE_BINDING}, ${afterPage}, ${makeMenus}, ${makeCover}, ${PORT_EVENT})`,
      ),
      worldName: SHELL_WORLD,
    },
  ];
}
