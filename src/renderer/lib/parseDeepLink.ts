/**
 * Turns a link into a route by cutting it at the hash, the question mark, `&` and `=` in turn;
 * null when the scheme or the screen is unknown.
 */
const SCHEME = "korvan://";
const SCREENS = ["chat", "documents", "conference", "notifications"] as const;

/** What a link of the application's own scheme leads to. Without a group it means the one that is shown. */
export type DeepLinkRoute = {
  screen: (typeof SCREENS)[number];
  dialogId?: string | number | null;
  id?: string | number | null;
  group?: string | null;
};

export function parseDeepLink(link: string): DeepLinkRoute | null {
  if (!link.startsWith(SCHEME)) return null;
  const [beforeHash = ""] = link.slice(SCHEME.length).split("#");
  const [path = "", ...query] = beforeHash.split("?");
  const screen = SCREENS.find((name) => name === path.replace(/\/+$/, ""));
  if (!screen) return null;

  const route: DeepLinkRoute = { screen, dialogId: null, id: null, group: null };
  for (const part of query.join("?").split("&")) {
    const [name = "", ...value] = part.split("=");
    if (name === "dialogId" || name === "id" || name === "group") {
      // A value keeps equals signs of its own, and of a repeated name the last one wins.
      route[name] = decode(value.join("="));
    }
  }
  return route;
}

function decode(value: string) {
  try {
    // The plus goes first: after decoding, a `%2B` would turn into a blank as well.
    return decodeURIComponent(value.replaceAll("+", " "));
  } catch {
    return value;
  }
}
