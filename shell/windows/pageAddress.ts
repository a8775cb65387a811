import type { ProcessFacts } from "../desktop/DesktopShell.ts";
import { PAGE_ORIGIN } from "../desktop/pageFiles.ts";

/**
 * The development server of the window UI, when there is one. An installed application has none, whatever its
 * environment says: that page gets the whole bridge.
 */
export function developmentAddress({ isInstalled }: ProcessFacts) {
  return isInstalled ? undefined : process.env.KORVAN_DEV_SERVER || undefined;
}

/** Whether an address is the application's own page, with any fragment. */
export function isOwnPage(url: string, development: string | undefined) {
  const target = URL.parse(url);
  if (!target) return false;
  if (development && target.origin === URL.parse(development)?.origin) return true;
  target.hash = "";
  return target.href === `${PAGE_ORIGIN}/`;
}
