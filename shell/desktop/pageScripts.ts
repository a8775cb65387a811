import { installBridge } from "./page/installBridge.ts";
import { makeMenus } from "./page/menus.ts";
import { watchPage } from "./page/watchPage.ts";
import { makeWire } from "./page/wire.ts";

/** Only scripts of this world see the binding to the main process. */
export const SHELL_WORLD = "korvan-shell";
export const BINDING = "korvanPost";

const PORT_EVENT = JSON.stringify("korvan-port");

/**
 * What runs before the page's own scripts at every load, on pages of `origin` only: first the part that page
 * scripts share their world with, then the part that they cannot reach.
 */
export function pageScripts(origin: string, bridgeScript: string) {
  const whenOwnPage = (script: string) =>
    `if (window === top && location.origin === ${JSON.stringify(origin)}) ${script};`;
  return [
    { source: whenOwnPage(`(${installBridge})(${makeWire}, ${bridgeScript}, ${PORT_EVENT})`) },
    {
      source: whenOwnPage(`(${watchPage})(${BINDING}, ${makeMenus}, ${PORT_EVENT})`),
      worldName: SHELL_WORLD,
    },
  ];
}
