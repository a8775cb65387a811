import type { MenuItem, MenuRole } from "./DesktopShell.ts";
import type { MenuEntry } from "./page/messages.ts";

type Action = Exclude<MenuItem, { type: "separator" } | { items: MenuItem[] }>;

/** The label shows the letter; `keys` are places on the keyboard, so they work in every layout. */
const SHORTCUTS: Record<MenuRole, { label: string; keys: string[] }> = {
  quit: { label: "Ctrl+Q", keys: ["Ctrl+KeyQ"] },
  // The page itself edits its texts.
  undo: { label: "Ctrl+Z", keys: [] },
  redo: { label: "Ctrl+Shift+Z", keys: [] },
  cut: { label: "Ctrl+X", keys: [] },
  copy: { label: "Ctrl+C", keys: [] },
  paste: { label: "Ctrl+V", keys: [] },
  "select-all": { label: "Ctrl+A", keys: [] },
  reload: { label: "Ctrl+R", keys: ["Ctrl+KeyR", "F5"] },
  "reload-without-cache": { label: "Ctrl+Shift+R", keys: ["Ctrl+Shift+KeyR", "Ctrl+F5", "Shift+F5"] },
  "zoom-reset": { label: "Ctrl+0", keys: ["Ctrl+Digit0", "Ctrl+Numpad0"] },
  "zoom-in": { label: "Ctrl++", keys: ["Ctrl+Equal", "Ctrl+Shift+Equal", "Ctrl+NumpadAdd"] },
  "zoom-out": { label: "Ctrl+-", keys: ["Ctrl+Minus", "Ctrl+NumpadSubtract"] },
  "full-screen": { label: "F11", keys: ["F11"] },
};

/** A menu for the page to draw, and what each of its items does; an item's id is its place in `actions`. */
export function menuEntries(items: MenuItem[]) {
  const actions: Action[] = [];
  const describe = (item: MenuItem): MenuEntry | null => {
    if ("type" in item) return null;
    if ("items" in item) return { label: item.label, entries: item.items.map(describe) };
    const { label, keys } = "role" in item ? SHORTCUTS[item.role] : { label: "", keys: [] };
    actions.push(item);
    const id = actions.length - 1;
    return { label: item.label, id, isEnabled: item.isEnabled ?? true, keys, keysLabel: label };
  };
  return { entries: items.map(describe), actions };
}

export type DescribedMenu = ReturnType<typeof menuEntries>;

/** What does no harm when a page has led the user to press it. The browser itself changes the size of a site. */
const SITE_ROLES: MenuRole[] = ["quit", "reload", "reload-without-cache", "full-screen"];

/** The menus of windows for somebody else's pages. */
export const siteMenus = (menus: MenuItem[]) =>
  menus.flatMap((menu) => {
    if (!("items" in menu)) return [];
    const items = menu.items.filter(
      (item) => "run" in item || ("role" in item && SITE_ROLES.includes(item.role)),
    );
    return items.length > 0 ? [{ ...menu, items }] : [];
  });
