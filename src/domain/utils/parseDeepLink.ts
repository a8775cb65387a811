/*
 * Splits a link into its screen and three known parameters, ignoring the others; null when the
 * start or the screen is unknown.
 */
import { DEEPLINK_SCREENS, DEEPLINK_START, type DeepLinkRoute } from "./buildDeeplink.ts";

export function parseDeepLink(link: string | null): DeepLinkRoute | null {
  if (!link?.startsWith(DEEPLINK_START)) return null;
  const [beforeHash = ""] = link.slice(DEEPLINK_START.length).split("#");
  const [path = "", ...query] = beforeHash.split("?");
  // The lookbehind lets a match begin only at the first of several slashes, so a long run isn't
  // tried again from each one.
  const screen = DEEPLINK_SCREENS.find((name) => name === path.replace(/(?<!\/)\/+$/, ""));
  if (!screen) return null;

  const route: DeepLinkRoute = { screen, dialogId: null, id: null, group: null };
  // Only the first "?" and the first "=" divide, so "id=2=?" gives "2=?".
  for (const part of query.join("?").split("&")) {
    const [name = "", ...value] = part.split("=");
    if (name === "dialogId" || name === "id" || name === "group") {
      route[name] = decode(value.join("="));
    }
  }
  return route;
}

function decode(value: string) {
  try {
    // Pluses go first, or an encoded "%2B" would turn into a blank too.
    return decodeURIComponent(value.replaceAll("+", " "));
  } catch {
    return value;
  }
}
