import { type BrowserTab, closeTab } from "./BrowserTab.ts";
import type { Bounds, DesktopWindow, WindowEvents, WindowOptions } from "./DesktopShell.ts";
import type { Params } from "./DevToolsPipe.ts";
import type { Displays } from "./Displays.ts";
import { Events } from "./Events.ts";
import type { WindowNotice } from "./page/watchWindow.ts";
import { SHELL_WORLD, WINDOW_BINDING, windowScript } from "./pageScripts.ts";

type State = "normal" | "maximized" | "fullscreen";
type Placement = { bounds: Bounds; state: State };
type BrowserBounds = Params<"Browser.setWindowBounds">["bounds"];
type Options<Page> = WindowOptions & {
  id: number;
  displays: Displays;
  /** Without a tab, because the browser opened none, the window counts as closed. */
  opening: Promise<BrowserTab>;
  makePage: (window: ShellWindow<Page>) => Page;
  /** Else the page names the window. */
  keepsTitle?: boolean;
};
type ShownTab = BrowserTab & { windowId: number };

/** A page that neither closes nor refuses within this time hangs. */
const CLOSE_LIMIT_MS = 3000;
const DESTROY_AGAIN_MS = 500;
/** Window managers carry out a request late; what they report before is still the old state. */
const SETTLE_MS = 400;

/**
 * A window without what it shows: place, state, focus, title and closing. It can be used at once; what it is asked
 * before the browser shows it happens then, in order.
 */
export class ShellWindow<Page> implements DesktopWindow {
  readonly id: number;
  readonly page: Page;
  readonly #closed = Promise.withResolvers<void>();
  /** Comes after everybody has heard of the closing. */
  readonly closed = this.#closed.promise;
  readonly #displays: Displays;
  readonly #events = new Events<WindowEvents>();
  readonly #title: string;
  readonly #keepsTitle: boolean;
  #opening: Promise<BrowserTab> | undefined;
  #isOpen = false;
  #shown: Promise<ShownTab>;
  #firstPlace: Pick<WindowOptions, "x" | "y" | "width" | "height">;
  readonly #minSize: { width: number; height: number };
  #hasFirstPlace = false;
  #isDestroyed = false;
  /** Of a minimised window what it returns to. */
  #placement: Placement;
  #isMinimized = false;
  #normalBounds: Bounds;
  #hasFocus = false;
  #settling: NodeJS.Timeout | undefined;
  #growing: NodeJS.Timeout | undefined;
  #closing: NodeJS.Timeout | undefined;

  constructor({ id, displays, opening, makePage, title, keepsTitle = false, ...place }: Options<Page>) {
    this.id = id;
    this.#displays = displays;
    this.#title = title;
    this.#keepsTitle = keepsTitle;
    this.#minSize = place.minSize ?? { width: 0, height: 0 };
    const size = this.#grown(place);
    this.#firstPlace = { x: place.x, y: place.y, ...size };
    this.#normalBounds = { x: place.x ?? 0, y: place.y ?? 0, ...size };
    this.#placement = { bounds: this.#normalBounds, state: "normal" };
    // The page's scripts come first, so that its menus see a key before the window takes it from the browser.
    this.page = makePage(this);
    this.#shown = this.#showOpened(opening);
  }

  /** Goes on in a window of another browser, at the same place; for one whose browser was lost. */
  reopen(opening: Promise<BrowserTab>) {
    const { state } = this.#placement;
    this.#firstPlace = this.#normalBounds;
    this.#hasFirstPlace = false;
    this.#isMinimized = false;
    this.#placement = { bounds: this.#normalBounds, state: "normal" };
    this.#shown = this.#showOpened(opening);
    this.#requestState(state);
  }

  on<Name extends keyof WindowEvents>(name: Name, listener: (event: WindowEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  isDestroyed() {
    return this.#isDestroyed;
  }

  bounds() {
    return this.#placement.bounds;
  }

  normalBounds() {
    return this.#normalBounds;
  }

  /** Whether the browser has opened it. */
  isOpen() {
    return this.#isOpen;
  }

  isMaximized() {
    return this.#placement.state === "maximized";
  }

  isMinimized() {
    return this.#isMinimized;
  }

  isVisible() {
    return !this.#isDestroyed && !this.#isMinimized;
  }

  isFocused() {
    return this.#hasFocus;
  }

  isFullScreen() {
    return this.#placement.state === "fullscreen";
  }

  setBounds({ x: left, y: top, width, height }: Bounds) {
    this.#whenShown((tab) => this.#setBounds(tab, { left, top, width, height }));
  }

  maximize() {
    this.#requestState("maximized");
  }

  restore() {
    if (this.#isMinimized) {
      this.#isMinimized = false;
      this.#whenShown((tab) => this.#setBounds(tab, { windowState: "normal" }));
    } else this.#requestState("normal");
  }

  show() {
    if (this.#isMinimized) this.restore();
    else this.focus();
  }

  focus() {
    this.#whenShown(({ browser, targetId }) => browser.post("Target.activateTarget", { targetId }));
  }

  raise() {
    this.focus();
  }

  setFullScreen(on: boolean) {
    if (on !== this.isFullScreen()) this.#requestState(on ? "fullscreen" : "normal");
  }

  close() {
    this.#whenShown(({ session }) => {
      session.post("Page.close");
      this.#closing ??= setTimeout(() => this.destroy(), CLOSE_LIMIT_MS);
    });
  }

  /** Whether the main process lets the window close. */
  permitsClose({ isQuit = false } = {}) {
    return this.#events.permits("close-requested", (prevent) => ({ prevent, isQuit }));
  }

  /** The window has been asked to close and does not. */
  stayOpen() {
    clearTimeout(this.#closing);
    this.#closing = undefined;
    this.#events.emit("close-refused", undefined);
  }

  destroy() {
    this.#whenShown((tab) => {
      if (this.#isDestroyed) return;
      closeTab(tab);
      // A page that is just going to another address outlives this.
      clearTimeout(this.#closing);
      this.#closing = setTimeout(() => this.destroy(), DESTROY_AGAIN_MS);
    });
  }

  #showOpened(opening: Promise<BrowserTab>) {
    this.#opening = opening;
    this.#isOpen = false;
    opening
      .then((tab) => {
        this.#isOpen = true;
        return tab.closed;
      })
      .catch((error) => console.error("[desktop] window not opened:", error))
      .then(() => {
        if (opening === this.#opening) this.#end();
      });
    return opening.then((tab) => this.#show(tab));
  }

  async #show(tab: BrowserTab): Promise<ShownTab> {
    const { session, browser, targetId } = tab;
    session.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name === WINDOW_BINDING) this.#whenShown((shown) => this.#notice(JSON.parse(payload), shown));
    });
    session.post("Runtime.addBinding", { name: WINDOW_BINDING, executionContextName: SHELL_WORLD });
    session.post(
      "Page.addScriptToEvaluateOnNewDocument",
      windowScript(this.#keepsTitle ? this.#title : null),
    );
    session.post("Runtime.evaluate", { expression: `document.title = ${JSON.stringify(this.#title)}` });
    const [{ windowId, bounds }] = await Promise.all([
      browser.call("Browser.getWindowForTarget", { targetId }),
      this.#displays.read(session),
    ]);
    const shown = { ...tab, windowId };
    this.#takeFirstPlace(shown, bounds.windowState);
    return shown;
  }

  #end() {
    this.#isDestroyed = true;
    clearTimeout(this.#closing);
    clearTimeout(this.#settling);
    clearTimeout(this.#growing);
    this.#events.emit("closed", undefined);
    this.#closed.resolve();
  }

  #notice(notice: WindowNotice, tab: ShownTab) {
    if (notice.kind === "focus") {
      const isNew = notice.hasFocus && !this.#hasFocus;
      this.#hasFocus = notice.hasFocus;
      if (isNew) this.#events.emit("focused", undefined);
    }
    // A minimised window tells only by its focus that it went or came back.
    this.#readPlacement(tab);
  }

  #requestState(state: State) {
    if (state === this.#placement.state) return;
    this.#setPlacement({ bounds: this.#placement.bounds, state });
    this.#whenShown((tab) => this.#setBounds(tab, { windowState: state }));
  }

  /** The browser opens a window in the state of the one closed last, and only a normal one takes a size. */
  #takeFirstPlace(tab: ShownTab, state?: string) {
    if (state === "normal") {
      this.#hasFirstPlace = true;
      const { x, y, ...size } = this.#firstPlace;
      // One that the user then makes smaller gets a size from the browser that fits.
      if (!this.#displays.haveRoomFor(size)) this.#requestState("maximized");
      else if (x === undefined || y === undefined) this.#setBounds(tab, size);
      else {
        const { x: left, y: top } = this.#displays.bringBack({ x, y, ...size });
        this.#setBounds(tab, { left, top, ...size });
      }
    } else if (this.#placement.state === "normal") this.#setBounds(tab, { windowState: "normal" });
  }

  #setBounds(tab: ShownTab, bounds: BrowserBounds) {
    tab.browser.post("Browser.setWindowBounds", { windowId: tab.windowId, bounds });
    clearTimeout(this.#settling);
    this.#settling = setTimeout(() => {
      this.#settling = undefined;
      this.#readPlacement(tab);
    }, SETTLE_MS);
  }

  async #readPlacement(tab: ShownTab) {
    if (this.#settling) return;
    try {
      const { bounds } = await tab.browser.call("Browser.getWindowBounds", { windowId: tab.windowId });
      if (this.#settling || this.#isDestroyed) return;
      const { left: x = 0, top: y = 0, width = 0, height = 0, windowState: state = "normal" } = bounds;
      this.#isMinimized = state === "minimized";
      if (state === "minimized") return;
      if (state === "normal" && !this.#hasFirstPlace) this.#takeFirstPlace(tab, state);
      else this.#setPlacement({ bounds: { x, y, width, height }, state });
    } catch {
      // The window has gone meanwhile.
    }
  }

  #setPlacement(now: Placement) {
    const before = this.#placement;
    this.#placement = now;
    if (now.state === "normal") this.#normalBounds = now.bounds;
    const hasMoved = now.bounds.x !== before.bounds.x || now.bounds.y !== before.bounds.y;
    const hasNewSize = now.bounds.width !== before.bounds.width || now.bounds.height !== before.bounds.height;
    const changed = (state: State) => (now.state === state) !== (before.state === state);

    if (hasNewSize) this.#growSoon();
    if (hasNewSize) this.#events.emit("resized", undefined);
    if (hasMoved) this.#events.emit("moved", undefined);
    if (changed("maximized")) this.#events.emit(this.isMaximized() ? "maximized" : "unmaximized", undefined);
    if (changed("fullscreen")) this.#events.emit("full-screen-changed", { on: this.isFullScreen() });
  }

  /** Not while the user still pulls at the window, and only once: a desktop that lays out windows itself goes first. */
  #growSoon() {
    clearTimeout(this.#growing);
    const { bounds, state } = this.#placement;
    const size = this.#grown(bounds);
    if (state !== "normal" || (size.width === bounds.width && size.height === bounds.height)) return;
    this.#growing = setTimeout(() => this.#whenShown((tab) => this.#setBounds(tab, size)), SETTLE_MS);
  }

  #grown({ width, height }: { width: number; height: number }) {
    return { width: Math.max(width, this.#minSize.width), height: Math.max(height, this.#minSize.height) };
  }

  #whenShown(action: (tab: ShownTab) => void) {
    // `closed` tells when there is none.
    this.#shown.then(action, () => {});
  }
}
