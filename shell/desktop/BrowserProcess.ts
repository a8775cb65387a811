import { type ChildProcess, spawn } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import type { BrowserTab, Crash } from "./BrowserTab.ts";
import type { WindowOptions } from "./DesktopShell.ts";
import { DevToolsPipe, type DevToolsSession } from "./DevToolsPipe.ts";

export type BrowserOptions = {
  program: string;
  profileFolder: string;
  isHeadless: boolean;
  /** Pages that are not ours are never asked to open a window for us. */
  showsSites?: boolean;
  /** Of the first window until its page is drawn; without it the system's theme decides. */
  pageColor?: string;
  switches?: readonly string[];
};

type OpenTab = { targetId: string; close: () => void; crash?: (crash: Crash) => void };

/** Without x and y the desktop chooses where. */
export type Place = Omit<WindowOptions, "title">;

/** By this name the desktop finds the application that a window belongs to. */
export const WINDOW_CLASS = "korvan";

const START_LIMIT_MS = 30_000;
const OPEN_LIMIT_MS = 30_000;
/** A page that takes longer to open a window for us is busy or dead. */
const HELP_LIMIT_MS = 2_000;
const CLOSE_LIMIT_MS = 2_000;
/** A window without a request by then shows nothing. */
const REQUEST_LIMIT_MS = 1_000;

const SWITCHES = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--lang=ru",
  // Speech and sounds go on while the window is minimised, and start without a click.
  "--autoplay-policy=no-user-gesture-required",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  // Full screen ends with the key that began it.
  "--disable-features=PressAndHoldEscToExitBrowserFullscreen",
];

/** The one browser process that draws all windows. It ends when this process does, however that ends. */
export class BrowserProcess {
  readonly #options: BrowserOptions;
  readonly #child: ChildProcess;
  readonly pipe: DevToolsPipe;
  version = "";
  /** Resolves with the reason when the process ends, for whatever cause. */
  readonly ended: Promise<string>;
  /** By the mark in its address, or by the window that opens it. */
  readonly #expected = new Map<string, (tab: BrowserTab) => void>();
  /** By the id of their session. */
  readonly #tabs = new Map<string, OpenTab>();
  readonly #windows = new Set<BrowserTab>();
  #firstTab: Promise<BrowserTab> | null = null;
  #lastTab = 0;

  private constructor(options: BrowserOptions) {
    this.#options = options;
    const { program, isHeadless, switches = [] } = options;
    let mode = ["--headless=new", "--no-startup-window"];
    if (!isHeadless) {
      // Opened along with the browser, the first window comes much sooner than one that is asked for later.
      const { url, tab } = this.#expectMarked();
      this.#firstTab = tab;
      mode = [`--app=${url}`];
    }
    this.#child = spawn(
      program,
      ["--remote-debugging-pipe", ...this.#sharedSwitches(), ...SWITCHES, ...mode, ...switches],
      {
        stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
        // On Linux this and not the switch chooses the language of the browser's own dialogs.
        env: { ...process.env, LANGUAGE: "ru" },
      },
    );
    this.ended = new Promise((resolve) => {
      this.#child.once("error", (error) => resolve(error.message));
      this.#child.once("exit", (code, signal) => resolve(signal ?? `exit code ${code}`));
    });
    const [, , , input, output] = this.#child.stdio;
    if (!input || !output || !("write" in input) || !("read" in output)) throw new Error("No browser pipe");
    this.pipe = new DevToolsPipe(input, output);
  }

  static async start(options: BrowserOptions) {
    const browser = new BrowserProcess(options);
    const limit = setTimeout(() => browser.#child.kill("SIGKILL"), START_LIMIT_MS);
    try {
      await Promise.race([
        browser.#watchTabs(),
        browser.ended.then((reason) => {
          throw new Error(`${options.program} did not start: ${reason}`);
        }),
      ]);
    } finally {
      clearTimeout(limit);
    }
    return browser;
  }

  /** Opens an empty window. The first one comes where the last one of the run before was. */
  async openWindow(place: Place) {
    const first = this.#firstTab;
    this.#firstTab = null;
    const tab = await Promise.race([
      first ?? this.#openFromWindow(place) ?? this.#openFromProgram(),
      this.ended.then((reason) => {
        throw new Error(`The browser has ended: ${reason}`);
      }),
    ]);
    this.#windows.add(tab);
    // Without these a page neither reports anything nor takes scripts for its next document.
    tab.session.post("Page.enable");
    tab.session.post("Runtime.enable");
    tab.closed.then(() => this.#windows.delete(tab));
    return tab;
  }

  /** Opens a page that no window shows. */
  async openHiddenPage() {
    const { browser } = this.pipe;
    const { url, tab } = this.#expectMarked();
    const { targetId } = await browser.call("Target.createTarget", { url, hidden: true });
    // Unlike windows, a hidden page does not report itself.
    await browser.call("Target.attachToTarget", { targetId, flatten: true });
    return tab;
  }

  /** A browser that takes longer to store everything goes on by itself until it has. */
  async close() {
    this.pipe.browser.post("Browser.close");
    await Promise.race([this.ended, sleep(CLOSE_LIMIT_MS)]);
  }

  /**
   * A window opened by a script of another one comes ten times faster than one that the program opens. Null when
   * there is none to ask.
   */
  #openFromWindow(place: Place) {
    const [opener] = this.#windows;
    const { isHeadless, showsSites } = this.#options;
    if (!opener || isHeadless || showsSites || this.#expected.has(opener.targetId)) return null;
    const { session, targetId } = opener;
    return new Promise<BrowserTab>((resolve, reject) => {
      const limit = setTimeout(() => {
        this.#expected.delete(targetId);
        this.#openFromProgram().then(resolve, reject);
      }, HELP_LIMIT_MS);
      this.#expected.set(targetId, (tab) => {
        clearTimeout(limit);
        resolve(tab);
      });
      openByScript(session, targetId, place).catch(() => {});
    });
  }

  #openFromProgram() {
    const { url, tab } = this.#expectMarked();
    if (this.#options.isHeadless) {
      this.pipe.browser.post("Target.createTarget", { url, newWindow: true });
      return tab;
    }
    // Started again with the same profile, the program hands over to the running one. Only so a window comes
    // without tabs and address bar.
    const messenger = spawn(this.#options.program, [...this.#sharedSwitches(), `--app=${url}`], {
      stdio: "ignore",
    });
    messenger.on("error", (error) => console.error("[desktop] window not opened:", error.message));
    return tab;
  }

  /** The browser reports a new page with its address, by which the page is known again. */
  #expectMarked() {
    this.#lastTab += 1;
    const mark = `#tab-${this.#lastTab}`;
    const tab = new Promise<BrowserTab>((resolve, reject) => {
      const limit = setTimeout(() => {
        this.#expected.delete(mark);
        reject(new Error("The browser opened no window"));
      }, OPEN_LIMIT_MS);
      this.#expected.set(mark, (opened) => {
        clearTimeout(limit);
        resolve(opened);
      });
    });
    const { pageColor = "Canvas" } = this.#options;
    // What stands behind the question mark does not count for the name under which the browser keeps the place.
    const page = `<!--?--><html style="color-scheme: light dark; background: ${pageColor}"><title>Korvan</title>`;
    return { url: `data:text/html,${encodeURI(page)}${mark}`, tab };
  }

  async #watchTabs() {
    const { browser } = this.pipe;
    browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const { targetId, openerId, url } = targetInfo;
      const key = openerId ?? /#tab-\d+$/.exec(url)?.[0] ?? "";
      const take = this.#expected.get(key);
      const session = this.pipe.session(sessionId);
      if (!take) {
        this.#refuseWindow(session, targetId);
        return;
      }
      this.#expected.delete(key);
      const { promise: closed, resolve: close } = Promise.withResolvers<void>();
      const tab: OpenTab = { targetId, close };
      this.#tabs.set(sessionId, tab);
      const onCrash = (listener: (crash: Crash) => void) => {
        tab.crash = listener;
      };
      take({ session, browser, targetId, closed, onCrash });
    });
    browser.on("Target.targetCrashed", (crash) => {
      for (const tab of this.#tabs.values()) if (tab.targetId === crash.targetId) tab.crash?.(crash);
    });
    browser.on("Target.detachedFromTarget", ({ sessionId }) => {
      this.pipe.endSession(sessionId);
      this.#tabs.get(sessionId)?.close();
      this.#tabs.delete(sessionId);
    });
    this.ended.then(() => {
      for (const tab of this.#tabs.values()) tab.close();
    });
    const filter = [{ type: "page" }, { exclude: true }];
    const [{ product }] = await Promise.all([
      browser.call("Browser.getVersion"),
      browser.call("Target.setDiscoverTargets", { discover: true, filter }),
      browser.call("Target.setAutoAttach", {
        autoAttach: true,
        flatten: true,
        waitForDebuggerOnStart: false,
        filter,
      }),
    ]);
    this.version = product.replace(/^.*\//, "");
  }

  /**
   * No page opens windows of its own. The opener waits until its window may begin, and what the window asks for would
   * still be sent if the window closed first.
   */
  #refuseWindow(session: DevToolsSession, targetId: string) {
    const close = () => this.pipe.browser.post("Target.closeTarget", { targetId });
    session.on("Fetch.requestPaused", ({ requestId }) => {
      session.post("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      close();
    });
    session.post("Fetch.enable");
    session.post("Runtime.runIfWaitingForDebugger");
    setTimeout(close, REQUEST_LIMIT_MS).unref();
  }

  #sharedSwitches() {
    // The browser refuses to run as root with its sandbox.
    const isRoot = process.getuid?.() === 0;
    return [
      `--user-data-dir=${this.#options.profileFolder}`,
      `--class=${WINDOW_CLASS}`,
      // Without the warning bars that a browser under remote control shows.
      "--test-type",
      ...(isRoot ? ["--no-sandbox"] : []),
    ];
  }
}

/** In a world of its own, because the pages' `window.open` does not open windows. */
async function openByScript(session: DevToolsSession, frameId: string, { x, y, width, height }: Place) {
  // Without a name the page would get a further world, which it keeps, for every window that it opens.
  const world = { frameId, worldName: "korvan-opener" };
  const { executionContextId } = await session.call("Page.createIsolatedWorld", world);
  const place = x === undefined || y === undefined ? "" : `,left=${x},top=${y}`;
  await session.call("Runtime.evaluate", {
    expression: `void open("about:blank", "", "popup,noopener,width=${width},height=${height}${place}")`,
    contextId: executionContextId,
    userGesture: true,
  });
}
