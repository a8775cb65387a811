import type { makeMenus } from "./menus.ts";
import type { MenuEntry, PageNotice } from "./messages.ts";

/** What the main process can call in a page. */
export type ShellWorld = {
  receive: (text: string) => void;
  setMenuBar: (menus: (MenuEntry | null)[]) => void;
  showMenu: (entries: (MenuEntry | null)[]) => void;
};

/**
 * The desktop shell's own code in a page: it carries the messages of the bridge, reports what the window's user
 * does, and makes the page behave as a program's window and not as a website. Runs in the page as text, in a world
 * that page scripts cannot enter. Its listeners were added first and therefore see each event before the page's.
 */
export function watchPage(postText: (text: string) => void, menuMaker: typeof makeMenus, portEvent: string) {
  const post = (notice: PageNotice) => postText(JSON.stringify(notice));
  const menus = menuMaker((menu, id) => post({ kind: "menu-item", menu, id }));
  let pointer = { x: 0, y: 0 };

  const { port1, port2 } = new MessageChannel();
  port1.onmessage = ({ data }) => postText(data);
  dispatchEvent(new MessageEvent(portEvent, { ports: [port2] }));

  const world: ShellWorld = {
    receive: (text) => port1.postMessage(text),
    setMenuBar: menus.setBar,
    showMenu: (entries) => menus.showAt(entries, pointer),
  };
  Object.assign(globalThis, world);

  /** Calls back after the page's own listeners, and only when none of them took the event for itself. */
  function afterPage<Name extends keyof WindowEventMap>(
    name: Name,
    react: (event: WindowEventMap[Name]) => void,
  ) {
    const last = (event: WindowEventMap[Name]) => {
      if (!event.defaultPrevented) react(event);
    };
    addEventListener(
      name,
      () => {
        // Added anew for each event, it stands behind every listener that the page has added meanwhile.
        removeEventListener(name, last);
        addEventListener(name, last, { once: true });
      },
      { capture: true },
    );
  }

  const tellColor = () => {
    post({ kind: "color", color: getComputedStyle(document.body).backgroundColor });
  };
  addEventListener("load", () => {
    post({ kind: "loaded" });
    tellColor();
    // A page that changes its theme says so on its root.
    new MutationObserver(tellColor).observe(document.documentElement, { attributes: true });
  });
  addEventListener("focus", () => post({ kind: "focus", hasFocus: true }));
  addEventListener("blur", () => post({ kind: "focus", hasFocus: false }));
  addEventListener("resize", () => post({ kind: "moved" }));
  for (const name of ["pointerdown", "pointerup", "dragend"] as const) {
    addEventListener(name, ({ screenX: x, screenY: y }) => post({ kind: "pointer", x, y }), {
      capture: true,
    });
  }

  // No event tells that a window was moved or, while the page is scaled, resized.
  let place = "";
  setInterval(() => {
    const now = [screenX, screenY, outerWidth, outerHeight].join();
    if (place && now !== place) post({ kind: "moved" });
    place = now;
  }, 400);

  // The browser would scale the page by itself and remember it. Listening only while the key is down keeps
  // scrolling smooth.
  const keepScale = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };
  addEventListener("keydown", ({ key }) => {
    if (key === "Control") addEventListener("wheel", keepScale, { passive: false });
  });
  addEventListener("keyup", ({ key }) => {
    if (key === "Control") removeEventListener("wheel", keepScale);
  });

  // Addresses that are no web pages would start other programs.
  navigation.addEventListener("navigate", (event) => {
    const isDownload = event.downloadRequest !== null;
    if (!isDownload && !/^https?:/.test(event.destination.url)) event.preventDefault();
  });

  const requestWindow = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href);
    if (!(link instanceof HTMLAnchorElement)) return;
    const staysHere = ["", "_self", "_top", "_parent"].includes(link.target);
    if (staysHere && event.button === 0 && !event.ctrlKey && !event.shiftKey && !event.metaKey) return;
    event.preventDefault();
    if (event.button < 2) post({ kind: "window-requested", url: link.href });
  };
  afterPage("click", requestWindow);
  afterPage("auxclick", requestWindow);

  // The browser would show a dropped file in place of the page.
  const refuseFiles = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes("Files")) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "none";
  };
  afterPage("dragover", refuseFiles);
  afterPage("drop", refuseFiles);

  afterPage("contextmenu", (event) => {
    event.preventDefault();
    pointer = { x: event.clientX, y: event.clientY };
    post({ kind: "context-menu", target: describeTarget(event.composedPath()[0]) });
  });

  function describeTarget(element: EventTarget | undefined) {
    const field =
      element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement ? element : null;
    // Fields without a caret, such as check boxes, have no selection.
    const isTextField = !!field && (field.selectionStart !== null || field.type === "email");
    const isEditable =
      (isTextField && !field.readOnly && !field.disabled) ||
      (element instanceof HTMLElement && element.isContentEditable);
    const hasSelection = isTextField
      ? field.type !== "password" && field.selectionStart !== field.selectionEnd
      : !getSelection()?.isCollapsed;
    return {
      isEditable,
      canCut: hasSelection,
      canCopy: hasSelection,
      canPaste: isEditable,
      canSelectAll: true,
    };
  }

  // What these keys do in a text or a list is meant; all other combinations belong to a browser, not to us.
  const TEXT_KEYS = /^(Key[VZ]|Arrow\w+|Home|End|Page\w+|Backspace|Enter|NumpadEnter)$/;
  const UNSHIFTED_TEXT_KEYS = /^(Key[ABCIXY]|Delete|Insert|Space)$/;

  afterPage("keydown", (event) => {
    if (menus.press(event)) {
      event.preventDefault();
      return;
    }
    const isTyped = event.getModifierState("AltGraph") || event.isComposing;
    const opensTaskManager = event.shiftKey && event.key === "Escape";
    const isCombination =
      event.ctrlKey || event.altKey || event.metaKey || /^F\d+$/.test(event.key) || opensTaskManager;
    const isTextKey =
      !event.altKey &&
      (TEXT_KEYS.test(event.code) || (!event.shiftKey && UNSHIFTED_TEXT_KEYS.test(event.code)));
    const closesWindow = event.altKey && event.key === "F4";
    if (isCombination && !isTyped && !isTextKey && !closesWindow) event.preventDefault();
  });

  menus.watchKeys();
  post({ kind: "ready" });
  post({ kind: "focus", hasFocus: document.hasFocus() });
}
