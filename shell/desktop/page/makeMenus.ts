import type { MenuEntry, MenuName } from "./messages.ts";
import type { OpenSurface } from "./openSurface.ts";

type Entries = (MenuEntry | null)[];

/** Draws the menus of a window over its page, in the page's colours and fonts. Runs in the page as text. */
export function makeMenus(choose: (menu: MenuName, id: number) => void, openSurface: OpenSurface) {
  let bar: Entries = [];
  let surface: HTMLDialogElement | null = null;

  const STYLE = `
    dialog {
      position: fixed; inset: 0; width: 100%; height: 100%; max-width: none; max-height: none;
      margin: 0; padding: 0; border: 0; background: none; overflow: hidden; outline: 0;
      font: 13.5px/1.2 var(--font-ui, system-ui, sans-serif); color: var(--ink, CanvasText);
      user-select: none; -webkit-font-smoothing: antialiased;
    }
    dialog::backdrop { background: none; }
    .bar {
      display: flex; gap: 2px; padding: 4px 8px; background: var(--panel, Canvas);
      border-bottom: 1px solid var(--line, GrayText);
    }
    .panel {
      position: absolute; min-width: 200px; max-width: calc(100% - 8px); padding: 4px; border-radius: 10px;
      background: var(--panel, Canvas); border: 1px solid var(--line, GrayText);
      box-shadow: var(--shadow-2, 0 8px 28px rgb(0 0 0 / 0.2));
      animation: appear 120ms ease-out;
    }
    @keyframes appear { from { opacity: 0; transform: translateY(-4px); } }
    @media (prefers-reduced-motion: reduce) { .panel { animation: none; } }
    button {
      display: flex; align-items: center; gap: 32px; height: 30px; padding: 0 10px; border: 0;
      border-radius: 6px; background: none; color: inherit; font: inherit; text-align: left; white-space: nowrap;
      outline: 0; cursor: default;
    }
    .panel button { width: 100%; }
    button:focus, button[aria-expanded="true"] {
      background: var(--accent-soft, Highlight); color: var(--accent, HighlightText);
    }
    button[aria-disabled="true"] { opacity: 0.45; }
    kbd { margin-left: auto; font: inherit; font-size: 12px; opacity: 0.75; }
    hr { margin: 4px 10px; border: 0; border-top: 1px solid var(--line, GrayText); }
  `;

  function openLayer() {
    surface?.close();
    const dialog = openSurface("menus", STYLE);
    dialog.setAttribute("aria-label", "Меню");
    dialog.addEventListener("close", () => {
      if (surface === dialog) surface = null;
    });
    // A press beside the menu only closes it.
    dialog.addEventListener("pointerdown", (event) => {
      if (event.target === dialog) dialog.close();
    });
    dialog.addEventListener("contextmenu", (event) => event.preventDefault());
    dialog.addEventListener("keydown", (event) => {
      // The key that has opened a menu must not choose its first item, too, when it is held.
      if (event.repeat && event.key === "Enter") event.preventDefault();
      const isTab = event.key === "Tab";
      if (isTab || event.key === "Alt" || event.key === "F10") event.preventDefault();
      if (isTab || event.key === "Escape" || event.key === "Alt" || event.key === "F10") dialog.close();
    });
    addEventListener("blur", () => dialog.close(), { once: true });
    surface = dialog;
    return dialog;
  }

  function makeButton(entry: MenuEntry) {
    const button = document.createElement("button");
    button.type = "button";
    button.setAttribute("role", "menuitem");
    button.append(entry.label);
    // A menu that opens under a resting pointer must not take the focus there.
    button.addEventListener("pointermove", ({ movementX, movementY }) => {
      if (movementX !== 0 || movementY !== 0) button.focus();
    });
    return button;
  }

  function makePanel(menu: MenuName, entries: Entries, label: string) {
    const panel = document.createElement("div");
    panel.className = "panel";
    panel.setAttribute("role", "menu");
    panel.setAttribute("aria-label", label);
    for (const entry of entries) {
      if (!entry) {
        panel.append(document.createElement("hr"));
        continue;
      }
      const button = makeButton(entry);
      if ("id" in entry) {
        button.setAttribute("aria-disabled", String(!entry.isEnabled));
        if (entry.keysLabel) {
          const keys = document.createElement("kbd");
          keys.textContent = entry.keysLabel;
          button.append(keys);
        }
        button.addEventListener("click", () => {
          if (!entry.isEnabled) return;
          surface?.close();
          choose(menu, entry.id);
        });
      }
      panel.append(button);
    }
    panel.addEventListener("keydown", (event) => moveFocus(panel, event, "ArrowUp", "ArrowDown"));
    return panel;
  }

  /** Arrows go round, Home and End to the ends, a letter to the next item that begins with it. */
  function moveFocus(list: Element, event: KeyboardEvent, back: string, forward: string) {
    const buttons = [...list.querySelectorAll("button")];
    const current = buttons.findIndex((button) => button.matches(":focus, [aria-expanded=true]"));
    const after = [...buttons.slice(current + 1), ...buttons.slice(0, current + 1)];
    const startsWithKey = (button: Element) =>
      !!button.textContent?.toLowerCase().startsWith(event.key.toLowerCase());
    let next: HTMLButtonElement | undefined;
    if (event.key === forward) next = after[0];
    else if (event.key === back) next = buttons.at(current <= 0 ? -1 : current - 1);
    else if (event.key === "Home") next = buttons[0];
    else if (event.key === "End") next = buttons.at(-1);
    else if (event.key.length === 1 && event.key !== " ") next = after.find(startsWithKey);
    if (!next) return;
    event.preventDefault();
    next.focus();
  }

  /** Window coordinates; the page may be scaled as a whole. */
  function place(panel: HTMLElement, x: number, y: number) {
    const scale = panel.currentCSSZoom;
    const { width, height } = panel.getBoundingClientRect();
    const left = Math.max(4, Math.min(x, innerWidth - width - 4));
    const top =
      y + height + 4 <= innerHeight ? y : Math.max(4, Math.min(y - height, innerHeight - height - 4));
    panel.style.left = `${left / scale}px`;
    panel.style.top = `${top / scale}px`;
  }

  function showAt(entries: Entries, { x, y }: { x: number; y: number }) {
    const dialog = openLayer();
    const panel = makePanel("context", entries, "Действия");
    dialog.append(panel);
    place(panel, x, y);
    panel.querySelector("button")?.focus();
  }

  function showBar() {
    const dialog = openLayer();
    const strip = document.createElement("div");
    strip.className = "bar";
    strip.setAttribute("role", "menubar");
    let panel: HTMLElement | null = null;

    const open = (button: HTMLButtonElement, entries: Entries) => {
      panel?.remove();
      for (const other of strip.children) other.setAttribute("aria-expanded", String(other === button));
      panel = makePanel("bar", entries, button.textContent ?? "");
      dialog.append(panel);
      const { left, bottom } = button.getBoundingClientRect();
      place(panel, left, bottom + 4);
    };

    for (const menu of bar) {
      if (!menu || !("entries" in menu)) continue;
      const button = makeButton(menu);
      button.setAttribute("aria-haspopup", "menu");
      // Once one menu is open, the others open as the pointer or the arrows reach them.
      button.addEventListener("focus", () => {
        if (panel && button.ariaExpanded !== "true") open(button, menu.entries);
      });
      button.addEventListener("click", ({ detail }) => {
        open(button, menu.entries);
        // A key leads on into the menu; the pointer finds its way by itself.
        if (detail === 0) panel?.querySelector("button")?.focus();
      });
      strip.append(button);
    }
    dialog.addEventListener("keydown", (event) => {
      const isInBar = strip.contains(event.target as Node);
      if (!panel && isWriting(event)) {
        // Alt and Shift change the layout of the keyboard, and some desktops let a page hear only of Alt. The text has
        // the focus again before the letter comes.
        dialog.close();
      } else if (isInBar && event.key === "ArrowDown") {
        event.preventDefault();
        (event.target as HTMLElement).click();
      } else if (isInBar || event.key === "ArrowLeft" || event.key === "ArrowRight") {
        moveFocus(strip, event, "ArrowLeft", "ArrowRight");
        if (!isInBar) panel?.querySelector("button")?.focus();
      }
    });
    dialog.append(strip);
    strip.querySelector("button")?.focus();
  }

  const isWriting = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
    key === "Backspace" || (key.length === 1 && !ctrlKey && !altKey && !metaKey);

  const describeKeys = (event: KeyboardEvent) =>
    (event.ctrlKey ? "Ctrl+" : "") +
    (event.altKey ? "Alt+" : "") +
    (event.shiftKey ? "Shift+" : "") +
    event.code;

  return {
    showAt,
    setBar(menus: Entries) {
      bar = menus;
    },

    /** Runs the item of the menu bar that has these keys; they are the places on the keyboard, not the letters. */
    press(event: KeyboardEvent) {
      const keys = describeKeys(event);
      for (const menu of bar) {
        const entries = menu && "entries" in menu ? menu.entries : [];
        for (const entry of entries) {
          if (!entry || !("id" in entry) || !entry.isEnabled || !entry.keys.includes(keys)) continue;
          choose("bar", entry.id);
          return true;
        }
      }
      return false;
    },

    /** Alt alone, pressed and released, shows the menu bar. */
    watchKeys() {
      let isAltAlone = false;
      const spoil = () => {
        isAltAlone = false;
      };
      addEventListener(
        "keydown",
        (event) => {
          if (event.repeat) return;
          // The one that closes a menu doesn't bring the bar back.
          isAltAlone = event.key === "Alt" && !event.ctrlKey && !event.shiftKey && !surface;
        },
        { capture: true },
      );
      addEventListener("pointerdown", spoil, { capture: true });
      addEventListener("blur", spoil);
      addEventListener(
        "keyup",
        (event) => {
          // A site could play the key.
          if (!event.isTrusted || event.key !== "Alt" || !isAltAlone || surface || bar.length === 0) return;
          event.preventDefault();
          spoil();
          showBar();
        },
        { capture: true },
      );
    },
  };
}
