import type { SiteQuestion } from "./DesktopShell.ts";
import { afterPage } from "./page/afterPage.ts";
import { askOverPage } from "./page/askOverPage.ts";
import { installBridge } from "./page/installBridge.ts";
import { keepFrame } from "./page/keepFrame.ts";
import { makeMenus } from "./page/makeMenus.ts";
import { makeWire } from "./page/makeWire.ts";
import type { MenuEntry } from "./page/messages.ts";
import { openSurface } from "./page/openSurface.ts";
import { PAGE_TOOLS, type PageTools } from "./page/pageTools.ts";
import { watchPage } from "./page/watchPage.ts";
import { watchSite } from "./page/watchSite.ts";
import { watchWindow } from "./page/watchWindow.ts";

/** Only scripts of this world see the bindings to the main process. */
export const SHELL_WORLD = "korvan-shell";
export const PAGE_BINDING = "korvanPage";
export const WINDOW_BINDING = "korvanWindow";

const asText = (tools: Partial<PageTools>) =>
  `{ ${Object.entries(tools).map(([name, tool]) => `${name}: ${tool}`)} }`;

const PORT_EVENT = JSON.stringify("korvan-port");

/** What runs before the scripts of every page that a window shows, and at once in the blank one that it opens with. */
export const windowScript = (fixedTitle: string | null) => ({
  source: `(${watchWindow})(${WINDOW_BINDING}, ${asText({ afterPage })}, ${JSON.stringify(fixedTitle)});`,
  worldName: SHELL_WORLD,
  runImmediately: true,
});

/**
 * Nothing that a site says of its own elements reaches what lies over it: colours of the application count for none, and
 * what is not said here begins anew.
 */
const SITE_SURFACE = `:host { all: initial !important; color-scheme: dark !important; ${[
  "accent",
  "accent-soft",
  "font-ui",
  "ink",
  "line",
  "panel",
  "shadow-2",
]
  .map((name) => `--${name}: initial !important;`)
  .join(" ")} }`;

const SITE_TOOLS = `{ afterPage: ${afterPage}, makeMenus: ${makeMenus},
  openSurface: (name, style, ...content) => (${openSurface})(name, ${JSON.stringify(SITE_SURFACE)} + style, ...content) }`;

/** For somebody else's pages, whose windows close only when the main process agrees. */
export const siteScript = (menus: (MenuEntry | null)[]) => ({
  source: `(${watchSite})(${PAGE_BINDING}, ${SITE_TOOLS}, ${JSON.stringify(menus)});`,
  worldName: SHELL_WORLD,
});

/** For every frame of somebody else's page, also one that is there already. */
export const FRAME_SCRIPT = { source: `(${keepFrame})();`, worldName: SHELL_WORLD, runImmediately: true };

export const questionScript = (question: SiteQuestion) =>
  `(${askOverPage})(${JSON.stringify(question)}, ${SITE_TOOLS})`;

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
      source: whenOwnPage(`(${watchPage})(${PAGE_BINDING}, ${asText(PAGE_TOOLS)}, ${PORT_EVENT})`),
      worldName: SHELL_WORLD,
    },
  ];
}
