/*
 * Tracks application and site windows in two lists and carries a quit through its phases. A quit
 * first asks the listeners, then the site windows, and only then closes anything. Each window
 * leaves its list when its `closed` promise resolves, and the last one to go either reports that
 * no window is left or, during a quit, ends the process.
 */
import type { ShellEvents } from "./DesktopShell.ts";
import type { Events } from "./Events.ts";
import type { ShellAppPage } from "./ShellAppPage.ts";
import type { ShellSitePage } from "./ShellSitePage.ts";
import type { ShellWindow } from "./ShellWindow.ts";

/** The windows that are open, and the quit that closes them. */
export class OpenWindows {
  readonly #events: Events<ShellEvents>;
  readonly #end: () => void;
  #appWindows: ShellWindow<ShellAppPage>[] = [];
  #siteWindows: ShellWindow<ShellSitePage>[] = [];
  /**
   * "closing windows" can still fall back to "none"; "ending" is final.
   */
  #quitPhase: "none" | "closing windows" | "ending" = "none";

  /** `end` ends the process; by then all windows are gone. */
  constructor(events: Events<ShellEvents>, end: () => void) {
    this.#events = events;
    this.#end = end;
  }

  /** Windows with pages of the application, oldest first. */
  get appWindows() {
    // A destroyed window stays listed until its `closed` handler has run.
    return this.#appWindows.filter((window) => !window.isDestroyed());
  }

  get isQuitting() {
    return this.#quitPhase !== "none";
  }

  addAppWindow(window: ShellWindow<ShellAppPage>) {
    this.#appWindows.push(window);
    window.on("focused", () => this.#events.emit("window-focused", window));
    window.on("closed", () => this.#events.emit("window-closed", window));
    window.on("close-refused", () => this.#callQuitOff());
    window.closed.then(() => {
      this.#appWindows = this.#appWindows.filter((other) => other !== window);
      this.#whenEmpty();
    });
  }

  addSiteWindow(window: ShellWindow<ShellSitePage>) {
    this.#siteWindows.push(window);
    window.closed.then(() => {
      this.#siteWindows = this.#siteWindows.filter((other) => other !== window);
      this.#whenEmpty();
    });
  }

  quit() {
    if (this.#quitPhase === "ending") return;
    if (!this.#events.permits("quit-started", (prevent) => ({ prevent }))) return;
    // Set before any window is asked, because `#callQuitOff` does nothing in another phase.
    this.#quitPhase = "closing windows";
    // The main process answers for the sites at once. When one of them stays, no other window has closed yet.
    if (!this.#siteWindows.every((window) => window.permitsClose({ isQuit: true }))) {
      this.#callQuitOff();
      return;
    }
    // Site windows have already agreed, so they are destroyed; application windows may still
    // refuse, which arrives later as "close-refused".
    for (const window of this.#siteWindows) window.destroy();
    for (const window of this.#appWindows) window.close();
    // With no window open, no `closed` handler would ever end the quit, so it ends here. Otherwise
    // the lists are still filled and this does nothing.
    this.#whenEmpty();
  }

  #callQuitOff() {
    // When two windows refuse the same quit, only the first refusal is announced.
    if (this.#quitPhase !== "closing windows") return;
    this.#quitPhase = "none";
    this.#events.emit("quit-called-off", undefined);
  }

  #whenEmpty() {
    if (this.#appWindows.length + this.#siteWindows.length > 0) return;
    if (this.#quitPhase === "none") this.#events.emit("all-windows-closed", undefined);
    else if (this.#quitPhase === "closing windows") {
      this.#quitPhase = "ending";
      this.#events.emit("quit-ended", undefined);
      this.#end();
    }
  }
}
