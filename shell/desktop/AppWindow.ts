import type { BrowserProcess, BrowserTab } from "./BrowserProcess.ts";
import type { EventChannel } from "./channelNames.ts";
import type {
  Bounds,
  ContextMenuTarget,
  DesktopWindow,
  MenuItem,
  MenuRole,
  OpenFileOptions,
  Point,
  WindowEvents,
  WindowOptions,
} from "./DesktopShell.ts";
import type { DevToolsSession, EventParams, Params } from "./DevToolsPipe.ts";
import { Events } from "./Events.ts";
import { type DescribedMenu, menuEntries } from "./menuEntries.ts";
import { openFileDialog } from "./openFileDialog.ts";
import type { PageColor } from "./PageColor.ts";
import { type Answer, PageLink } from "./PageLink.ts";
import type { PageMessage, PageNotice } from "./page/messages.ts";
import { PAGE_ORIGIN, type PageFiles } from "./pageFiles.ts";
import { BINDING, pageScripts, SHELL_WORLD } from "./pageScripts.ts";

/** What every window needs of the application around it. */
export type WindowServices = {
  browser: BrowserProcess;
  files: PageFiles;
  /** A function expression for the page that answers the object `desktop`. */
  bridgeScript: () => string;
  menuBar: () => DescribedMenu;
  onMessage: (message: PageMessage, pageId: number, answer: Answer) => void;
  onPointer: (point: Point) => void;
  pageColor: PageColor;
  /** The page refused to let its window close. */
  onStay: () => void;
  hasClipboardText: () => Promise<boolean>;
  quit: () => void;
};

type Tab = {
  session: DevToolsSession;
  targetId: string;
  windowId: number;
  link: PageLink;
  /** A navigation holds back whatever the page has not answered before it. */
  hasAnswered: Promise<unknown>;
};
type State = "normal" | "maximized" | "fullscreen";
type Placement = { bounds: Bounds; state: State };
type WindowBounds = Params<"Browser.setWindowBounds">["bounds"];

/** A page that neither closes nor refuses within this time hangs. */
const CLOSE_LIMIT_MS = 3000;
/** Window managers carry out a request late; what they report before is still the old state. */
const SETTLE_MS = 400;
const ZOOM_STEPS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];

const EDIT_COMMANDS: Partial<Record<MenuRole, string>> = {
  undo: "undo",
  redo: "redo",
  cut: "cut",
  copy: "copy",
  paste: "paste",
  "select-all": "selectAll",
};

/** A window that can be used at once; what it is asked before the browser shows it happens then, in order. */
export class AppWindow implements DesktopWindow {
  readonly id: number;
  readonly pageId: number;
  readonly #services: WindowServices;
  readonly #events = new Events<WindowEvents>();
  #tab: Tab | null = null;
  #waiting: ((tab: Tab) => void)[] = [];
  #isDestroyed = false;
  /** Of a minimised window what it returns to. */
  #placement: Placement;
  #isMinimized = false;
  #normalBounds: Bounds;
  readonly #title: string;
  readonly #firstPlace: WindowBounds;
  #hasFirstPlace = false;
  #hasFocus = false;
  #settling: NodeJS.Timeout | undefined;
  #closing: NodeJS.Timeout | undefined;
  /** The page's address without fragment; going there needs no permission. */
  #ownAddress = "";
  #zoom = 1;
  #contextMenu: DescribedMenu = menuEntries([]);

  constructor(id: number, options: WindowOptions, services: WindowServices) {
    this.id = id;
    this.pageId = id;
    this.#services = services;
    const { x: left, y: top, width, height } = options;
    this.#normalBounds = { x: left ?? 0, y: top ?? 0, width, height };
    this.#placement = { bounds: this.#normalBounds, state: "normal" };
    this.#title = options.title;
    this.#firstPlace = { width, height, ...(left === undefined || top === undefined ? {} : { left, top }) };
  }

  /** The browser shows the window. */
  async attach({ session, targetId }: BrowserTab) {
    const { browser, onMessage } = this.#services;
    const link = new PageLink(session, {
      onMessage: (message, answer) => {
        if (message.kind === "open-window") this.#events.emit("window-requested", { url: message.url });
        else if (message.kind === "close-window") this.close();
        else onMessage(message, this.pageId, answer);
      },
      onNotice: (notice) => this.#notice(notice),
    });
    session.on("Fetch.requestPaused", (request) => this.#answerRequest(session, targetId, request));
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type === "beforeunload") this.#stay(session);
    });
    // Most requests for windows end in the page already; the browser closes the window of any other at once.
    session.on("Page.windowOpen", ({ url }) => {
      if (url !== "about:blank") this.#events.emit("window-requested", { url });
    });
    session.post("Runtime.evaluate", { expression: `document.title = ${JSON.stringify(this.#title)}` });
    session.post("Page.enable");
    session.post("Runtime.enable");
    session.post("Runtime.addBinding", { name: BINDING, executionContextName: SHELL_WORLD });
    session.post("Fetch.enable", {
      patterns: [{ urlPattern: `${PAGE_ORIGIN}/*` }, { urlPattern: "*", resourceType: "Document" }],
    });
    const hasAnswered = this.#addScripts(session, PAGE_ORIGIN);
    const { windowId, bounds } = await browser.pipe.browser.call("Browser.getWindowForTarget", { targetId });
    this.#tab = { session, targetId, windowId, link, hasAnswered };
    this.#takeFirstPlace(this.#tab, bounds.windowState);
    for (const action of this.#waiting.splice(0)) action(this.#tab);
  }

  /** The browser has closed the window, or has ended itself. */
  detach() {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#tab = null;
    this.#waiting = [];
    clearTimeout(this.#closing);
    clearTimeout(this.#settling);
    this.#events.emit("closed", undefined);
  }

  /** Every crash of a page is reported to every window. */
  pageCrashed(crash: { targetId: string; status: string; errorCode: number }) {
    if (crash.targetId !== this.#tab?.targetId) return;
    this.#tab.link.forgetPage();
    this.#events.emit("page-gone", { reason: crash.status, exitCode: crash.errorCode });
  }

  openFileDialog(options: OpenFileOptions) {
    return new Promise<{ cancelled: boolean; paths: string[] }>((resolve, reject) => {
      this.#whenOpen(({ session }) => openFileDialog(session, options).then(resolve, reject));
    });
  }

  on<Name extends keyof WindowEvents>(name: Name, listener: (event: WindowEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  isDestroyed() {
    return this.#isDestroyed;
  }

  load({ fragment, developmentAddress }: { fragment: string; developmentAddress?: string }) {
    this.#ownAddress = new URL(developmentAddress ?? PAGE_ORIGIN).href;
    const address = fragment ? `${this.#ownAddress}#${fragment}` : this.#ownAddress;
    return new Promise<void>((resolve, reject) => {
      this.#whenOpen((tab) => this.#navigate(tab, address).then(resolve, reject));
    });
  }

  reload({ ignoreCache = false } = {}) {
    this.#whenOpen(({ session }) => session.post("Page.reload", { ignoreCache }));
  }

  send<Event>(channel: EventChannel<Event>, event: NoInfer<Event>) {
    this.#whenOpen(({ link }) => link.sendEvent(channel, event));
  }

  bounds() {
    return this.#placement.bounds;
  }

  normalBounds() {
    return this.#normalBounds;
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

  maximize() {
    this.#requestState("maximized");
  }

  restore() {
    if (this.#isMinimized) {
      this.#isMinimized = false;
      this.#whenOpen((tab) => this.#setWindow(tab, { windowState: "normal" }));
    } else this.#requestState("normal");
  }

  show() {
    if (this.#isMinimized) this.restore();
    else this.focus();
  }

  focus() {
    const { pipe } = this.#services.browser;
    this.#whenOpen(({ targetId }) => pipe.browser.post("Target.activateTarget", { targetId }));
  }

  raise() {
    this.focus();
  }

  setFullScreen(on: boolean) {
    if (on !== this.isFullScreen()) this.#requestState(on ? "fullscreen" : "normal");
  }

  setPageZoom(factor: number) {
    if (factor === this.#zoom) return;
    this.#zoom = factor;
    this.#whenOpen((tab) => this.#scalePage(tab));
  }

  close() {
    this.#whenOpen(({ session }) => {
      session.post("Page.close");
      this.#closing ??= setTimeout(() => this.destroy(), CLOSE_LIMIT_MS);
    });
  }

  destroy() {
    const { pipe } = this.#services.browser;
    this.#whenOpen(({ targetId }) => pipe.browser.post("Target.closeTarget", { targetId }));
  }

  popUpMenu(items: MenuItem[]) {
    this.#contextMenu = menuEntries(items);
    this.#tab?.link.tell("showMenu", this.#contextMenu.entries);
  }

  /** Resolves when the page has answered this and all before it. */
  #addScripts(session: DevToolsSession, origin: string) {
    const scripts = pageScripts(origin, this.#services.bridgeScript());
    return Promise.allSettled(
      scripts.map((script) => session.call("Page.addScriptToEvaluateOnNewDocument", script)),
    );
  }

  async #navigate({ session, hasAnswered }: Tab, address: string) {
    const { origin } = new URL(address);
    await (origin === PAGE_ORIGIN ? hasAnswered : this.#addScripts(session, origin));
    const { errorText } = await session.call("Page.navigate", { url: address });
    if (errorText) throw new Error(`${address}: ${errorText}`);
  }

  #notice(notice: PageNotice) {
    const tab = this.#tab;
    if (!tab) return;
    switch (notice.kind) {
      case "ready":
        tab.link.tell("setMenuBar", this.#services.menuBar().entries);
        break;
      case "loaded":
        // Until the user has touched a page, the browser does not ask it whether its window may close.
        tab.session.post("Runtime.evaluate", { expression: "0", userGesture: true });
        // There is no way back to the blank page that the browser opened first.
        tab.session.post("Page.resetNavigationHistory");
        this.#events.emit("page-loaded", undefined);
        break;
      case "color":
        this.#services.pageColor.keep(notice.color);
        break;
      case "moved":
        this.#readPlacement(tab);
        break;
      case "focus":
        this.#setFocus(notice.hasFocus, tab);
        break;
      case "pointer":
        this.#services.onPointer({ x: notice.x, y: notice.y });
        break;
      case "window-requested":
        this.#events.emit("window-requested", { url: notice.url });
        break;
      case "context-menu":
        this.#offerMenu(notice.target);
        break;
      case "menu-item":
        this.#runMenuItem(notice.menu, notice.id);
        break;
    }
  }

  #setFocus(hasFocus: boolean, tab: Tab) {
    const isNew = hasFocus && !this.#hasFocus;
    this.#hasFocus = hasFocus;
    // A minimised window tells only by its focus that it went or came back.
    this.#readPlacement(tab);
    if (isNew) this.#events.emit("focused", undefined);
  }

  async #offerMenu(target: ContextMenuTarget) {
    const canPaste = target.canPaste && (await this.#services.hasClipboardText());
    this.#events.emit("context-menu", { ...target, canPaste });
  }

  #runMenuItem(menu: "bar" | "context", id: number) {
    const { actions } = menu === "bar" ? this.#services.menuBar() : this.#contextMenu;
    const action = actions[id];
    if (!action) return;
    if ("run" in action) action.run();
    else this.#perform(action.role);
  }

  #perform(role: MenuRole) {
    const command = EDIT_COMMANDS[role];
    if (command) {
      // As a key press, the command raises the page's own copy, cut and paste events.
      this.#tab?.session.post("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
    } else if (role === "quit") this.#services.quit();
    else if (role === "reload") this.reload();
    else if (role === "reload-without-cache") this.reload({ ignoreCache: true });
    else if (role === "full-screen") this.setFullScreen(!this.isFullScreen());
    else if (role === "zoom-reset") this.setPageZoom(1);
    else if (role === "zoom-in") this.setPageZoom(ZOOM_STEPS.find((step) => step > this.#zoom) ?? this.#zoom);
    else if (role === "zoom-out") {
      this.setPageZoom(ZOOM_STEPS.findLast((step) => step < this.#zoom) ?? this.#zoom);
    }
  }

  #stay(session: DevToolsSession) {
    session.post("Page.handleJavaScriptDialog", { accept: false });
    clearTimeout(this.#closing);
    this.#closing = undefined;
    this.#services.onStay();
  }

  #requestState(state: State) {
    if (state === this.#placement.state) return;
    this.#setPlacement({ bounds: this.#placement.bounds, state });
    this.#whenOpen((tab) => this.#setWindow(tab, { windowState: state }));
  }

  /** The browser opens a window in the state of the one closed last, and only a normal one takes a size. */
  #takeFirstPlace(tab: Tab, state?: string) {
    if (state === "normal") {
      this.#hasFirstPlace = true;
      this.#setWindow(tab, this.#firstPlace);
    } else if (this.#placement.state === "normal") this.#setWindow(tab, { windowState: "normal" });
  }

  #setWindow(tab: Tab, bounds: WindowBounds) {
    const { pipe } = this.#services.browser;
    pipe.browser.post("Browser.setWindowBounds", { windowId: tab.windowId, bounds });
    clearTimeout(this.#settling);
    this.#settling = setTimeout(() => {
      this.#settling = undefined;
      this.#readPlacement(tab);
    }, SETTLE_MS);
  }

  async #readPlacement(tab: Tab) {
    if (this.#settling) return;
    try {
      const { bounds } = await this.#services.browser.pipe.browser.call("Browser.getWindowBounds", {
        windowId: tab.windowId,
      });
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

    if (hasNewSize && this.#zoom !== 1) this.#whenOpen((tab) => this.#scalePage(tab));
    if (hasNewSize) this.#events.emit("resized", undefined);
    if (hasMoved) this.#events.emit("moved", undefined);
    if (changed("maximized")) this.#events.emit(this.isMaximized() ? "maximized" : "unmaximized", undefined);
    if (changed("fullscreen")) this.#events.emit("full-screen-changed", { on: this.isFullScreen() });
  }

  /**
   * The page lays itself out for a smaller or larger window, which is then drawn at the size of the real one. The
   * browser's own zoom would be remembered and multiply the text size at the next start.
   */
  async #scalePage({ session }: Tab) {
    const zoom = this.#zoom;
    await session.call("Emulation.clearDeviceMetricsOverride");
    if (zoom === 1) return;
    const { result } = await session.call("Runtime.evaluate", {
      expression: "[innerWidth, innerHeight, devicePixelRatio]",
      returnByValue: true,
    });
    const [width, height, pixelRatio] = result.value as [number, number, number];
    session.post("Emulation.setDeviceMetricsOverride", {
      width: Math.ceil(width / zoom),
      height: Math.ceil(height / zoom),
      deviceScaleFactor: pixelRatio * zoom,
      scale: zoom,
      mobile: false,
      // Else the page would be drawn in a part of the window as small as that.
      dontSetVisibleSize: true,
    });
  }

  #answerRequest(session: DevToolsSession, targetId: string, paused: EventParams<"Fetch.requestPaused">) {
    const { requestId, request, frameId, resourceType } = paused;
    const isPage = resourceType === "Document" && frameId === targetId;
    const { url } = request;
    if (isPage && url !== this.#ownAddress) {
      const isAllowed = this.#events.permits("navigation-started", (prevent) => ({ url, prevent }));
      if (!isAllowed) {
        session.post("Fetch.failRequest", { requestId, errorReason: "Aborted" });
        return;
      }
    }
    if (url.startsWith(`${PAGE_ORIGIN}/`)) this.#services.files.answer(session, paused);
    else session.post("Fetch.continueRequest", { requestId });
  }

  #whenOpen(action: (tab: Tab) => void) {
    if (this.#tab) action(this.#tab);
    else if (!this.#isDestroyed) this.#waiting.push(action);
  }
}
