import type { PageTools } from "./pageTools.ts";

/** What a window's page tells of its window, whoever made the page. */
export type WindowNotice =
  /** Size, place or state of the window may have changed. */
  { kind: "moved" } | { kind: "focus"; hasFocus: boolean };

/**
 * Makes a page behave as what a program's window shows and not as a website, and reports what happens to the window.
 * Runs in the page as text, in a world that page scripts cannot enter. Its listeners were added first and therefore
 * see each event before the page's. A title that is given stays, whatever the page calls itself.
 */
export function watchWindow(
  postText: (text: string) => void,
  { afterPage }: Pick<PageTools, "afterPage">,
  title: string | null,
) {
  const post = (notice: WindowNotice) => postText(JSON.stringify(notice));

  // What these keys do in a text or a list is meant; all other combinations belong to a browser, not to us.
  const TEXT_KEYS = /^(Key[VZ]|Arrow\w+|Home|End|Page\w+|Backspace|Enter|NumpadEnter)$/;
  const UNSHIFTED_TEXT_KEYS = /^(Key[ABCFIXY]|Delete|Insert|Space)$/;

  const keepFromBrowser = (event: KeyboardEvent) => {
    const isTyped = event.getModifierState("AltGraph") || event.isComposing;
    const opensTaskManager = event.shiftKey && event.key === "Escape";
    const isCombination =
      event.ctrlKey || event.altKey || event.metaKey || /^F\d+$/.test(event.key) || opensTaskManager;
    const isTextKey =
      !event.altKey &&
      (TEXT_KEYS.test(event.code) || (!event.shiftKey && UNSHIFTED_TEXT_KEYS.test(event.code)));
    const closesWindow = event.altKey && event.key === "F4";
    // Many keyboards have no key for it.
    const opensMenu = event.shiftKey && event.key === "F10";
    if (isCombination && !isTyped && !isTextKey && !closesWindow && !opensMenu) event.preventDefault();
  };
  afterPage("keydown", keepFromBrowser);
  // Menus and covers let no event pass on to the page, and so to the end of its way.
  addEventListener(
    "keydown",
    (event) => {
      if (event.target instanceof Element && event.target.localName.startsWith("korvan-"))
        keepFromBrowser(event);
    },
    { capture: true },
  );
  afterPage("contextmenu", (event) => event.preventDefault());

  // The browser would show a dropped file in place of the page.
  const refuseFiles = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes("Files")) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "none";
  };
  afterPage("dragover", refuseFiles);
  afterPage("drop", refuseFiles);

  // The browser would scale all pages by itself and remember it. Two fingers on a touchpad look the same to a page, and
  // may enlarge what one reads. So only Ctrl itself counts; but without the focus a page hears of no key.
  const keepScale = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault();
  };
  const watchWheel = () => addEventListener("wheel", keepScale, { passive: false });
  const leaveWheel = () => removeEventListener("wheel", keepScale);
  if (!document.hasFocus()) watchWheel();
  addEventListener("blur", watchWheel);
  addEventListener("focus", leaveWheel);
  const onControl = (action: () => void) => (event: KeyboardEvent) => {
    if (event.key === "Control") action();
  };
  addEventListener("keydown", onControl(watchWheel), { capture: true });
  addEventListener("keyup", onControl(leaveWheel), { capture: true });
  // Whoever holds it while he clicks into the window has pressed it elsewhere.
  addEventListener("pointerdown", ({ ctrlKey }) => ctrlKey && watchWheel(), { capture: true });

  // All this holds for the frames of a page too, and what follows for the window alone.
  if (window !== top) return;

  // Also while one of the page's frames has it.
  let hasFocus = false;
  const tellFocus = () => {
    hasFocus = document.hasFocus();
    post({ kind: "focus", hasFocus });
  };
  addEventListener("focus", tellFocus);
  addEventListener("blur", tellFocus);
  addEventListener("resize", () => post({ kind: "moved" }));
  tellFocus();

  // No event tells that a window was moved or, while the page is scaled, resized, or that it has lost the focus of a frame.
  let place = "";
  setInterval(() => {
    const now = [screenX, screenY, outerWidth, outerHeight].join();
    if (place && now !== place) post({ kind: "moved" });
    place = now;
    if (document.hasFocus() !== hasFocus) tellFocus();
  }, 400);

  if (title === null) return;
  // The first title in a document counts, wherever it stands. Ours comes before all that the page may put anywhere, so
  // that a lively page need not be watched as a whole.
  let ours: Element | undefined;
  const keepTitle = () => {
    const root = document.documentElement;
    if (!root) return;
    if (!ours || root.firstElementChild !== ours) {
      // Else a page that keeps putting something before it would fill up with titles.
      ours?.remove();
      const language = root instanceof SVGSVGElement ? "2000/svg" : "1999/xhtml";
      ours = document.createElementNS(`http://www.w3.org/${language}`, "title");
      root.prepend(ours);
      observer.observe(root, { childList: true });
      observer.observe(ours, { childList: true, subtree: true, characterData: true });
    }
    if (ours.textContent !== title) ours.textContent = title;
  };
  const observer = new MutationObserver(keepTitle);
  observer.observe(document, { childList: true });
  keepTitle();
}
