import { afterPage } from "./afterPage.ts";
import { makeCover } from "./makeCover.ts";
import { makeMenus } from "./makeMenus.ts";
import { openSurface } from "./openSurface.ts";

/** What the scripts of a page call besides their own functions. */
export const PAGE_TOOLS = { afterPage, makeCover, makeMenus, openSurface };
export type PageTools = typeof PAGE_TOOLS;
