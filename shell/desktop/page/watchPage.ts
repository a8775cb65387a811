import type { MenuEntry, PageNotice } from "./messages.ts";
import type { PageTools } from "./pageTools.ts";

/** What the main process can call in a page. */
export type ShellWorld = {
  /** What is too long for one piece; `receive` brings the rest. */
  receivePart: (part: string) => void;
  receive: (text: string) => void;
  setMenuBar: (menus: (MenuEntry | null)[]) => void;
  showMenu: (entries: (MenuEntry | null)[]) => void;
  cover: (message: string | null) => void;
};

/**
 * The desktop shell's own code in a page of the application: it carries the messages of the bridge, draws the menus
 * and reports what the user does. Runs in the page as text, in a world that page scripts cannot enter.
 */
export function watchPage(
  postText: (text: string) => void,
  { afterPage, makeCover, makeMenus, openSurface }: PageTools,
  portEvent: string,
) {
  const post = (notice: PageNotice) => postText(JSON.stringify(notice));
  const menus = makeMenus((menu, id) => post({ kind: "menu-item", menu, id }), openSurface);
  let pointer = { x: 0, y: 0 };

  const { port1, port2 } = new MessageChannel();
  port1.onmessage = ({ data }) => postText(data);
  dispatchEvent(new MessageEvent(portEvent, { ports: [port2] }));

  let parts = "";
  const world: ShellWorld = {
    receivePart: (part) => {
      parts += part;
    },
    receive: (text) => {
      port1.postMessage(parts + text);
      parts = "";
    },
    setMenuBar: menus.setBar,
    showMenu: (entries) => menus.showAt(entries, pointer),
    cover: makeCover(() => post({ kind: "cover-cancelled" }), openSurface),
  };
  Object.assign(globalThis, world);

  const tellColor = () => {
    post({ kind: "color", color: getComputedStyle(document.body).backgroundColor });
  };
  addEventListener("load", () => {
    post({ kind: "loaded" });
    tellColor();
    // A page that changes its theme says so on its root.
    new MutationObserver(tellColor).observe(document.documentElement, { attributes: true });
  });
  for (const name of ["pointerdown", "pointerup", "dragend"] as const) {
    addEventListener(name, ({ screenX: x, screenY: y }) => post({ kind: "pointer", x, y }), {
      capture: true,
    });
  }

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

  // On Linux its release pastes the text that was selected last, wherever the cursor stands.
  addEventListener(
    "mouseup",
    (event) => {
      const isOverCursor = document.activeElement?.contains(event.target as Node);
      if (event.button === 1 && !isOverCursor) event.preventDefault();
    },
    { capture: true },
  );

  afterPage("contextmenu", (event) => {
    event.preventDefault();
    pointer = { x: event.clientX, y: event.clientY };
    post({ kind: "context-menu", target: describeTarget(event.composedPath()[0]) });
  });

  function describeTarget(element: EventTarget | undefined) {
    const field =
      element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement ? element : null;
    // Fields for numbers and addresses keep their caret to themselves; check boxes and the like have none.
    const isTextField =
      !!field && (field.selectionStart !== null || ["number", "email"].includes(field.type));
    const isEditable =
      (isTextField && !field.readOnly && !field.disabled) ||
      (element instanceof HTMLElement && element.isContentEditable);
    const hasSelection = isTextField
      ? field.type !== "password" && getSelection()?.toString() !== ""
      : !getSelection()?.isCollapsed;
    return {
      isEditable,
      canCut: hasSelection,
      canCopy: hasSelection,
      canPaste: isEditable,
      canSelectAll: true,
    };
  }

  afterPage("keydown", (event) => {
    if (menus.press(event)) event.preventDefault();
  });

  menus.watchKeys();
  post({ kind: "ready" });
}
