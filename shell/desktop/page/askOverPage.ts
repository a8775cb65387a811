import type { SiteQuestion } from "../DesktopShell.ts";
import type { PageTools } from "./pageTools.ts";
import type { SiteWorld } from "./watchSite.ts";

declare global {
  // Browsers tell with these whether anything covers an element or makes it fade.
  interface IntersectionObserverInit {
    trackVisibility?: boolean;
    delay?: number;
  }
  interface IntersectionObserverEntry {
    readonly isVisible: boolean;
  }
}

/** What the main process can call while a question waits. */
type QuestionWorld = SiteWorld & { canAnswer: () => boolean };

/**
 * Asks the user something above whatever the page shows; Escape gives an empty answer. A page that wants to keep its
 * window may hide the question, cover it or catch the clicks, so `canAnswer` tells whether the user can see and press
 * all buttons. Timers of the page's own world can be stopped by its scripts; it has to be called from outside. Runs in
 * the page as text.
 */
export function askOverPage(
  { style, title, subtitle, buttons }: SiteQuestion,
  { openSurface }: Pick<PageTools, "openSurface">,
) {
  /** In pixels; what is smaller nobody can press. */
  const SMALLEST = 16;
  /** A page may show something in passing. */
  const MAX_HIDDEN_LOOKS = 2;
  /** In a row that find the window elsewhere: so long nobody drags it himself. */
  const MAX_MOVED_LOOKS = 8;
  /** Looks at a page that the user has before him, without the browser having drawn it. */
  const MAX_BLIND_LOOKS = 10;
  const world = globalThis as unknown as QuestionWorld;
  const element = (name: string, ...content: (Node | string)[]) => {
    const made = document.createElement(name);
    made.append(...content);
    return made;
  };
  const row = buttons.map(({ label, primary }) => {
    const button = element("button", label);
    if (primary) button.className = "primary";
    return button;
  });
  const text = [element("h1", title), element("p", subtitle)];
  const dialog = openSurface("question", style, element("main", ...text, element("footer", ...row)));

  const visible = new Map<Element, boolean>();
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isVisible } of entries) visible.set(target, isVisible);
    },
    { trackVisibility: true, delay: 100 },
  );
  for (const button of row) observer.observe(button);

  let heardClick: MouseEvent | null = null;
  /** Whether clicks still come here before the page's own listeners. */
  const hearsFirst = () => {
    const probe = new MouseEvent("click");
    dispatchEvent(probe);
    return heardClick === probe;
  };
  const isPressable = (button: HTMLElement) => {
    const { width, height } = button.getBoundingClientRect();
    return Math.min(width, height) >= SMALLEST && visible.get(button) !== false;
  };
  const isOpenToUser = () =>
    dialog.isConnected && !document.pointerLockElement && hearsFirst() && row.every(isPressable);
  let hiddenLooks = 0;
  let blindLooks = 0;
  let movedLooks = 0;
  let lastPlace = "";
  world.canAnswer = () => {
    hiddenLooks = isOpenToUser() ? 0 : hiddenLooks + 1;
    // A window that is minimised or on another desktop is not drawn either.
    if (visible.size === 0 && document.hasFocus()) blindLooks += 1;
    const place = [screenX, screenY, outerWidth, outerHeight].join();
    movedLooks = place === lastPlace ? 0 : movedLooks + 1;
    lastPlace = place;
    return hiddenLooks < MAX_HIDDEN_LOOKS && blindLooks < MAX_BLIND_LOOKS && movedLooks < MAX_MOVED_LOOKS;
  };

  document.exitPointerLock();
  return new Promise<string>((resolve) => {
    // The page could give the click another target, but not another place.
    world.takeClick = (click) => {
      heardClick = click;
      if (!click.isTrusted) return;
      const isByKey = click.detail === 0;
      const index = row.findIndex((button) => {
        const { left, right, top, bottom } = button.getBoundingClientRect();
        const { clientX: x, clientY: y } = click;
        return isByKey ? button.matches(":focus") : x >= left && x <= right && y >= top && y <= bottom;
      });
      if (index >= 0) dialog.close(buttons[index]?.answer);
    };
    dialog.addEventListener("close", () => {
      observer.disconnect();
      world.takeClick = undefined;
      world.canAnswer = () => true;
      resolve(dialog.returnValue);
    });
  });
}
