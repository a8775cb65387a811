import { type BrowserTab, navigate } from "./BrowserTab.ts";
import type { SitePage, SitePageEvents } from "./DesktopShell.ts";
import { Events } from "./Events.ts";
import { unloadScript } from "./pageScripts.ts";
import type { ShellWindow } from "./ShellWindow.ts";

/** Somebody else's page in a window. It gets no bridge, and the main process alone decides when its window closes. */
export class ShellSitePage implements SitePage {
  readonly #events = new Events<SitePageEvents>();
  readonly #opened: Promise<BrowserTab>;

  constructor(window: ShellWindow<ShellSitePage>, opening: Promise<BrowserTab>) {
    this.#opened = opening;
    opening.then(
      (tab) => this.#watch(tab, window),
      () => {},
    );
  }

  on<Name extends keyof SitePageEvents>(name: Name, listener: (event: SitePageEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  async load(url: string) {
    await navigate(await this.#opened, url);
  }

  #watch({ session, targetId }: BrowserTab, window: ShellWindow<ShellSitePage>) {
    // The browser asks the same question before the window closes and before it leads the page elsewhere by itself,
    // as on the way back in the page's history. Only the latter is announced.
    let isStartedByPage = false;
    let isLeaving = false;
    session.on("Page.frameRequestedNavigation", ({ frameId }) => {
      if (frameId === targetId) isStartedByPage = true;
    });
    session.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      if (frameId !== targetId || /sameDocument/i.test(navigationType)) return;
      isLeaving = !isStartedByPage;
      isStartedByPage = false;
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === targetId) isLeaving = false;
    });
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return;
      const accept = isLeaving || window.permitsClose();
      session.post("Page.handleJavaScriptDialog", { accept });
      if (!accept) window.stayOpen();
    });
    // Until the user has touched a page, the browser does not ask before its window closes.
    session.on("Page.frameNavigated", () => {
      session.post("Runtime.evaluate", { expression: "0", userGesture: true });
    });
    session.on("Page.windowOpen", ({ url }) => this.#events.emit("window-requested", { url }));
    session.post("Page.addScriptToEvaluateOnNewDocument", unloadScript);
  }
}
