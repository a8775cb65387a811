import type { TabView } from "../../domain/utils/tabView.ts";

const TAB_KEY = "#korvan-tab=";

const POPOUT_VIEWS = [
  "hub",
  "dialogs",
  "document",
  "documents",
  "articles",
  "conferences",
  "conference",
  "tags",
  "users",
  "feed",
];

/** The tab with which a pop-out window starts; null in every other window. */
export function readPopoutView(fragment: string): TabView | null {
  if (!fragment.startsWith(TAB_KEY)) return null;
  const [encoded = ""] = fragment.slice(TAB_KEY.length).split("&");
  try {
    const view = JSON.parse(decodeURIComponent(encoded));
    return hasPopout(view) ? view : null;
  } catch {
    return null;
  }
}

/** The other views belong to the main window: they say who uses it and what lies on this computer. */
export function hasPopout({ name }: TabView) {
  return POPOUT_VIEWS.includes(name);
}

/** What starts the same window with the hub in place of its tab. */
export function fragmentOfHub(fragment: string) {
  const hub = encodeURIComponent(JSON.stringify({ name: "hub" }));
  return readPopoutView(fragment) ? fragment.replace(/korvan-tab=[^&]*/, `korvan-tab=${hub}`) : fragment;
}

/** The group to which a pop-out window is pinned. */
export function readPinnedGroup(fragment: string) {
  return /(?:^#?|&)korvan-group=([\w-]+)/.exec(fragment)?.[1] ?? null;
}
