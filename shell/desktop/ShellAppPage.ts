import { type BrowserTab, evaluate, isForbidden, navigate } from "./BrowserTab.ts";
import { showBrowserFileDialog } from "./browserFileDialog.ts";
import type { EventChannel } from "./channelNames.ts";
import type {
  AppPage,
  AppPageEvents,
  ContextMenuTarget,
  MenuItem,
  MenuRole,
  OpenFileOptions,
  Point,
} from "./DesktopShell.ts";
import type { DevToolsSession, EventParams } from "./DevToolsPipe.ts";
import { Events } from "./Events.ts";
import type { KeptText } from "./KeptText.ts";
import { type DescribedMenu, menuEntries } from "./menuEntries.ts";
import { type Answer, PageLink } from "./PageLink.ts";
import type { PageMessage, PageNotice } from "./page/messages.ts";
import { PAGE_ORIGIN, type PageFiles } from "./pageFiles.ts";
import { PAGE_BINDING, pageScripts, SHELL_WORLD } from "./pageScripts.ts";
import type { ShellWindow } from "./ShellWindow.ts";
import { showSystemFileDialog } from "./systemFileDialog.ts";

/** What every page of the application needs of the desktop shell around it. */
export type PageServices = {
  files: PageFiles;
  /** A function expression for the page that answers the object `desktop`. */
  bridgeScript: () => string;
  menuBar: () => DescribedMenu;
  onMessage: (message: PageMessage, pageId: number, answer: Answer) => void;
  onPointer: (point: Point) => void;
  pageColor: KeptText;
  hasClipboardText: () => Promise<boolean>;
  quit: () => void;
  /** The browser has told the user by whom. */
  onForbidden: () => void;
};

type Options = {
  id: number;
  window: ShellWindow<ShellAppPage>;
  opening: Promise<BrowserTab>;
  services: PageServices;
};
type LinkedTab = BrowserTab & { link: PageLink };

const ZOOM_STEPS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];

const EDIT_COMMANDS: Partial<Record<MenuRole, string>> = {
  undo: "undo",
  redo: "redo",
  cut: "cut",
  copy: "copy",
  paste: "paste",
  "select-all": "selectAll",
};

/** The application's own page in a window: its bridge to the main process, its menus, zoom and files. */
export class ShellAppPage implements AppPage {
  readonly id: number;
  readonly #window: ShellWindow<ShellAppPage>;
  readonly #services: PageServices;
  readonly #events = new Events<AppPageEvents>();
  #linked: Promise<LinkedTab>;
  /** The page's address without fragment; going there needs no permission. */
  #ownAddress = "";
  #fragment = "";
  /** What the next load shows, and what is shown now, in place of the page. */
  #nextStandIn = "";
  #standIn = "";
  #hasDiedInFocus = false;
  #zoom = 1;
  #contextMenu: DescribedMenu = menuEntries([]);
  #cancelCover = () => {};

  constructor({ id, window, opening, services }: Options) {
    this.id = id;
    this.#window = window;
    this.#services = services;
    this.#linked = opening.then((tab) => this.#link(tab));
    window.on("resized", () => {
      if (this.#zoom !== 1) this.#whenLinked((tab) => this.#scale(tab));
    });
  }

  on<Name extends keyof AppPageEvents>(name: Name, listener: (event: AppPageEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  async load({ fragment, developmentAddress }: { fragment: string; developmentAddress?: string }) {
    this.#ownAddress = new URL(developmentAddress ?? PAGE_ORIGIN).href;
    this.#fragment = fragment && `#${fragment}`;
    await this.#open();
  }

  /** Loads the page anew in another browser; for one whose browser was lost. */
  async reopen(opening: Promise<BrowserTab>) {
    this.#linked = opening.then((tab) => this.#link(tab));
    await this.#open();
    this.#whenLinked((tab) => this.#scale(tab));
  }

  reload({ ignoreCache = false, standIn = "" } = {}) {
    this.#nextStandIn = standIn;
    this.#whenLinked(({ session }) => session.post("Page.reload", { ignoreCache }));
  }

  send<Event>(channel: EventChannel<Event>, event: NoInfer<Event>) {
    this.#whenLinked(({ link }) => link.sendEvent(channel, event));
  }

  setZoom(factor: number) {
    if (factor === this.#zoom) return;
    this.#zoom = factor;
    this.#whenLinked((tab) => this.#scale(tab));
  }

  popUpMenu(items: MenuItem[]) {
    this.#contextMenu = menuEntries(items);
    this.#whenLinked(({ link }) => link.tell("showMenu", this.#contextMenu.entries));
  }

  async openFileDialog(options: OpenFileOptions) {
    const { session, link, closed } = await this.#linked;
    const stop = new AbortController();
    this.#cancelCover = () => stop.abort();
    closed.then(this.#cancelCover);
    const onOpen = () => link.tell("cover", `Выберите файлы в окне «${options.title}»`);
    const paths = await showSystemFileDialog(options, { signal: stop.signal, onOpen }).finally(() =>
      link.tell("cover", null),
    );
    return paths ?? (await showBrowserFileDialog(session, options));
  }

  async #open() {
    const tab = await this.#linked;
    const { origin } = new URL(this.#ownAddress);
    if (origin !== PAGE_ORIGIN) this.#addScripts(tab.session, origin);
    await navigate(tab, this.#ownAddress + this.#fragment).catch((error: Error) => {
      if (isForbidden(error.message)) this.#services.onForbidden();
      throw error;
    });
  }

  #link(tab: BrowserTab): LinkedTab {
    const { session, targetId } = tab;
    const link = new PageLink(session, {
      onMessage: (message, answer) => {
        if (message.kind === "open-window") this.#events.emit("window-requested", { url: message.url });
        else if (message.kind === "close-window") this.#window.close();
        else this.#services.onMessage(message, this.id, answer);
      },
      onNotice: (notice) => this.#notice(notice, session, link),
    });
    tab.onCrash(({ status, errorCode }) => {
      link.forgetPage();
      this.#hasDiedInFocus = this.#window.isFocused();
      this.#events.emit("gone", { reason: status, exitCode: errorCode });
    });
    // Escape stops a page that is still being loaded, and what has come by then would stay: often that is nothing.
    let hasLoaded = true;
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id === targetId) hasLoaded = false;
    });
    session.on("Page.loadEventFired", () => {
      hasLoaded = true;
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === targetId && !hasLoaded) this.reload({ standIn: this.#standIn });
    });
    session.on("Fetch.requestPaused", (request) => this.#answerRequest(session, targetId, request));
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return;
      // Our pages only have such a question when they refuse to go.
      session.post("Page.handleJavaScriptDialog", { accept: false });
      this.#window.stayOpen();
    });
    // Most requests for windows end in the page already.
    session.on("Page.windowOpen", ({ url }) => {
      if (url !== "about:blank") this.#events.emit("window-requested", { url });
    });
    session.post("Runtime.addBinding", { name: PAGE_BINDING, executionContextName: SHELL_WORLD });
    session.post("Fetch.enable", {
      patterns: [{ urlPattern: `${PAGE_ORIGIN}/*` }, { urlPattern: "*", resourceType: "Document" }],
    });
    this.#addScripts(session, PAGE_ORIGIN);
    return { ...tab, link };
  }

  #addScripts(session: DevToolsSession, origin: string) {
    for (const script of pageScripts(origin, this.#services.bridgeScript())) {
      session.post("Page.addScriptToEvaluateOnNewDocument", script);
    }
  }

  #notice(notice: PageNotice, session: DevToolsSession, link: PageLink) {
    switch (notice.kind) {
      case "ready":
        link.tell("setMenuBar", this.#services.menuBar().entries);
        break;
      case "loaded":
        // Until the user has touched a page, the browser does not ask it whether its window may close.
        session.post("Runtime.evaluate", { expression: "0", userGesture: true });
        // What the browser shows in place of a dead page takes the keys, and keeps them.
        if (this.#hasDiedInFocus) session.post("Page.bringToFront");
        this.#hasDiedInFocus = false;
        // There is no way back to the blank page that the browser opened first.
        session.post("Page.resetNavigationHistory");
        if (!this.#standIn) this.#events.emit("loaded", undefined);
        break;
      case "color":
        this.#services.pageColor.keep(notice.color);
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
        this.#runMenuItem(notice.menu, notice.id, session);
        break;
      case "cover-cancelled":
        this.#cancelCover();
        break;
    }
  }

  async #offerMenu(target: ContextMenuTarget) {
    const canPaste = target.canPaste && (await this.#services.hasClipboardText());
    this.#events.emit("context-menu", { ...target, canPaste });
  }

  #runMenuItem(menu: "bar" | "context", id: number, session: DevToolsSession) {
    const { actions } = menu === "bar" ? this.#services.menuBar() : this.#contextMenu;
    const action = actions[id];
    if (!action) return;
    if ("run" in action) action.run();
    else this.#perform(action.role, session);
  }

  #perform(role: MenuRole, session: DevToolsSession) {
    const command = EDIT_COMMANDS[role];
    if (command) {
      // As a key press, the command raises the page's own copy, cut and paste events.
      session.post("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
    } else if (role === "quit") this.#services.quit();
    else if (role === "reload") this.reload();
    else if (role === "reload-without-cache") this.reload({ ignoreCache: true });
    else if (role === "full-screen") this.#window.setFullScreen(!this.#window.isFullScreen());
    else if (role === "zoom-reset") this.setZoom(1);
    else if (role === "zoom-in") this.setZoom(ZOOM_STEPS.find((step) => step > this.#zoom) ?? this.#zoom);
    else if (role === "zoom-out") {
      this.setZoom(ZOOM_STEPS.findLast((step) => step < this.#zoom) ?? this.#zoom);
    }
  }

  /**
   * The page lays itself out for a smaller or larger window, which is then drawn at the size of the real one. The
   * browser's own zoom would be remembered and multiply the text size at the next start.
   */
  async #scale({ session }: BrowserTab) {
    const zoom = this.#zoom;
    try {
      await session.call("Emulation.clearDeviceMetricsOverride");
      if (zoom === 1) return;
      const measures = await evaluate(session, "[innerWidth, innerHeight, devicePixelRatio]");
      const [width, height, pixelRatio] = measures as [number, number, number];
      session.post("Emulation.setDeviceMetricsOverride", {
        width: Math.ceil(width / zoom),
        height: Math.ceil(height / zoom),
        deviceScaleFactor: pixelRatio * zoom,
        scale: zoom,
        mobile: false,
        // Else the page would be drawn in a part of the window as small as that.
        dontSetVisibleSize: true,
      });
    } catch {
      // The page has gone meanwhile.
    }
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
    if (isPage) {
      this.#standIn = this.#nextStandIn;
      this.#nextStandIn = "";
    }
    if (isPage && this.#standIn) this.#services.files.answer(session, paused, `/${this.#standIn}`);
    else if (url.startsWith(`${PAGE_ORIGIN}/`)) this.#services.files.answer(session, paused);
    else session.post("Fetch.continueRequest", { requestId });
  }

  #whenLinked(action: (tab: LinkedTab) => void) {
    this.#linked.then(action, () => {});
  }
}
