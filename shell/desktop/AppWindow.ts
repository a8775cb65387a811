import type { BrowserProcess } from "./BrowserProcess.ts";
import type { Bounds, DesktopWindow, MenuItem, WindowEvents, WindowOptions } from "./DesktopShell.ts";
import type { DevToolsSession, EventParams } from "./DevToolsPipe.ts";
import { Events } from "./Events.ts";
import { PageLink } from "./PageLink.ts";
import { PAGE_ORIGIN, type PageFiles } from "./pageFiles.ts";
import {
  BINDING,
  bridgeSetup,
  type PageMessage,
  relaySetup,
  SHELL_WORLD,
  type ShellMessage,
} from "./pageScripts.ts";

type Tab = { session: DevToolsSession; targetId: string; windowId: number; link: PageLink };

export type PageServices = {
  files: PageFiles;
  /** A function expression for the page that answers the object `desktop`. */
  bridgeScript: () => string;
  onPageMessage: (message: PageMessage, pageId: number, answer: (message: ShellMessage) => void) => void;
};

/** A window that can be used at once; what it is asked before the browser shows it happens then, in order. */
export class AppWindow implements DesktopWindow {
  readonly id: number;
  readonly pageId: number;
  readonly #browser: BrowserProcess;
  readonly #services: PageServices;
  readonly #events = new Events<WindowEvents>();
  #tab: Tab | null = null;
  #waiting: ((tab: Tab) => void)[] = [];
  #isDestroyed = false;
  #bounds: Bounds;
  #normalBounds: Bounds;
  #state: "normal" | "minimized" | "maximized" | "fullscreen" = "normal";
  #hasFocus = false;
  #scripts: string[] = [];

  constructor(id: number, options: WindowOptions, browser: BrowserProcess, services: PageServices) {
    this.id = id;
    this.pageId = id;
    this.#browser = browser;
    this.#services = services;
    this.#bounds = { x: options.x ?? 0, y: options.y ?? 0, width: options.width, height: options.height };
    this.#normalBounds = this.#bounds;
    const { x: left, y: top, width, height } = options;
    this.#whenOpen(({ windowId }) => {
      const bounds = { width, height, ...(left === undefined || top === undefined ? {} : { left, top }) };
      browser.pipe.browser.post("Browser.setWindowBounds", { windowId, bounds });
    });
  }

  /** The browser shows the window. */
  async attach(session: DevToolsSession, targetId: string) {
    const link = new PageLink(session, (message, answer) =>
      this.#services.onPageMessage(message, this.pageId, answer),
    );
    session.on("Page.loadEventFired", () => {
      // The blank page with which the browser opened the window does not count.
      if (this.#scripts.length > 0) this.#events.emit("page-loaded", undefined);
    });
    session.on("Fetch.requestPaused", (request) => this.#answerRequest(session, targetId, request));
    const [{ windowId }] = await Promise.all([
      this.#browser.pipe.browser.call("Browser.getWindowForTarget", { targetId }),
      session.call("Page.enable"),
      session.call("Runtime.enable"),
      session.call("Runtime.addBinding", { name: BINDING, executionContextName: SHELL_WORLD }),
      session.call("Fetch.enable", {
        patterns: [{ urlPattern: `${PAGE_ORIGIN}/*` }, { urlPattern: "*", resourceType: "Document" }],
      }),
    ]);
    this.#tab = { session, targetId, windowId, link };
    for (const action of this.#waiting.splice(0)) action(this.#tab);
  }

  /** The browser has closed the window, or has ended. */
  detach() {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#tab = null;
    this.#waiting = [];
    this.#events.emit("closed", undefined);
  }

  on<Name extends keyof WindowEvents>(name: Name, listener: (event: WindowEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  isDestroyed() {
    return this.#isDestroyed;
  }

  load({ fragment, developmentAddress }: { fragment: string; developmentAddress?: string }) {
    const address = `${developmentAddress ?? `${PAGE_ORIGIN}/`}${fragment && `#${fragment}`}`;
    return new Promise<void>((resolve, reject) => {
      this.#whenOpen((tab) => this.#navigate(tab, address).then(resolve, reject));
    });
  }

  async #navigate({ session }: Tab, address: string) {
    const { origin } = new URL(address);
    for (const identifier of this.#scripts.splice(0)) {
      session.post("Page.removeScriptToEvaluateOnNewDocument", { identifier });
    }
    const added = await Promise.all([
      session.call("Page.addScriptToEvaluateOnNewDocument", {
        source: bridgeSetup(origin, this.#services.bridgeScript()),
      }),
      session.call("Page.addScriptToEvaluateOnNewDocument", {
        source: relaySetup(origin),
        worldName: SHELL_WORLD,
      }),
    ]);
    this.#scripts = added.map(({ identifier }) => identifier);
    const { errorText } = await session.call("Page.navigate", { url: address });
    if (errorText) throw new Error(`${address}: ${errorText}`);
  }

  reload({ ignoreCache = false } = {}) {
    this.#whenOpen(({ session }) => session.post("Page.reload", { ignoreCache }));
  }

  send(channel: string, payload?: unknown) {
    this.#whenOpen(({ link }) => link.sendEvent(channel, payload));
  }

  bounds() {
    return this.#bounds;
  }

  normalBounds() {
    return this.#normalBounds;
  }

  isMaximized() {
    return this.#state === "maximized";
  }

  isMinimized() {
    return this.#state === "minimized";
  }

  isVisible() {
    return !this.#isDestroyed && this.#state !== "minimized";
  }

  isFocused() {
    return this.#hasFocus;
  }

  isFullScreen() {
    return this.#state === "fullscreen";
  }

  maximize() {
    this.#setState("maximized");
  }

  restore() {
    this.#setState("normal");
  }

  show() {
    this.focus();
  }

  focus() {
    this.#whenOpen(({ targetId }) => this.#browser.pipe.browser.post("Target.activateTarget", { targetId }));
  }

  raise() {
    this.focus();
  }

  setFullScreen(on: boolean) {
    if (on !== this.isFullScreen()) this.#setState(on ? "fullscreen" : "normal");
  }

  setPageZoom(_factor: number) {}

  close() {
    this.#whenOpen(({ session }) => session.post("Page.close"));
  }

  destroy() {
    this.#whenOpen(({ targetId }) => this.#browser.pipe.browser.post("Target.closeTarget", { targetId }));
  }

  popUpMenu(_items: MenuItem[]) {}

  #setState(windowState: "normal" | "maximized" | "fullscreen") {
    this.#state = windowState;
    this.#whenOpen(({ windowId }) => {
      this.#browser.pipe.browser.post("Browser.setWindowBounds", { windowId, bounds: { windowState } });
    });
  }

  #answerRequest(session: DevToolsSession, targetId: string, paused: EventParams<"Fetch.requestPaused">) {
    const { requestId, request, frameId } = paused;
    if (request.url.startsWith(`${PAGE_ORIGIN}/`)) this.#services.files.answer(session, paused);
    else if (frameId !== targetId) session.post("Fetch.continueRequest", { requestId });
    else session.post("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  }

  #whenOpen(action: (tab: Tab) => void) {
    if (this.#tab) action(this.#tab);
    else if (!this.#isDestroyed) this.#waiting.push(action);
  }
}
