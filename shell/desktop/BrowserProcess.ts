import { type ChildProcess, spawn } from "node:child_process";
import { setTimeout as sleep } from "node:timers/promises";
import type { BrowserTab, Crash } from "./BrowserTab.ts";
import { characterSet } from "./characterSet.ts";
import type { WindowOptions } from "./DesktopShell.ts";
import { DevToolsPipe, type DevToolsSession } from "./DevToolsPipe.ts";
import { variablesForBrowser } from "./systemProxy.ts";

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

/** By this name an X11 desktop finds the application that a window belongs to; some also show it. */
export const WINDOW_CLASS = "korvan";
/** The same under Wayland, where the browser makes it of its first page's address and the profile's name. */
export const WAYLAND_APP_ID = "chrome-_text_html,Korvan-Default";

/** Ends the address of a window that we have opened. */
const MARK = /#tab-\d+$/;
const LAST_WORDS = 2000;
const START_LIMIT_MS = 30_000;
const OPEN_LIMIT_MS = 30_000;
/** A page that takes longer to open a window for us is busy or dead. */
const HELP_LIMIT_MS = 2_000;
const CLOSE_LIMIT_MS = 2_000;
/** A window without a request by then shows nothing. */
const REQUEST_LIMIT_MS = 1_000;

/**
 * Pages come from the main process, so nothing of a browser without foreign sites has to reach any network. Without
 * what it keeps ready for other sites its first window comes sooner, too.
 */
const OFFLINE_SWITCHES = [
  // A proxy that does not exist, also for the addresses of this computer.
  "--proxy-server=http://0.0.0.0:1",
  "--proxy-bypass-list=<-loopback>",
  "--webrtc-ip-handling-policy=disable_non_proxied_udp",
  "--disable-extensions",
  "--disable-component-extensions-with-background-pages",
];

const OFFLINE_FEATURES = ["MediaRouter", "Translate", "OptimizationHints"];

const SWITCHES = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  // What pages store reaches the disk within a second. It would take minutes after much writing, and whoever ends the
  // user's session waits for nobody.
  "--enable-aggressive-domstorage-flushing",
  // A locked or broken keyring of the desktop must not keep the window from opening.
  "--password-store=basic",
  "--lang=ru",
  // Speech and sounds go on while the window is minimised, and start without a click.
  "--autoplay-policy=no-user-gesture-required",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  // For docks such as Plank, which don't find the menu entry by its file name. They split the command line at each blank
  // and read a switch with its value; the browser sees a single switch that it doesn't know.
  `--desktop_file_hint /usr/share/applications/${WINDOW_CLASS}.desktop`,
];

/** Without it full screen ends with the key that began it. */
const SLOW_ESCAPE = "PressAndHoldEscToExitBrowserFullscreen";

/** The one browser process that draws all windows. It ends when this process does, however that ends. */
export class BrowserProcess {
  readonly program: string;
  readonly #options: BrowserOptions;
  readonly #child: ChildProcess;
  readonly pipe: DevToolsPipe;
  version = "";
  /** Resolves with the reason once nothing of the browser runs any more, for whatever cause. */
  readonly ended: Promise<string>;
  #hasEnded = false;
  /** Programs on their way to the browser with the wish for a window. */
  readonly #messengers = new Set<{ program: ChildProcess; ended: Promise<unknown> }>();
  /** By the mark in its address, by the window that opens it, or by its own id. */
  readonly #expected = new Map<string, (tab: BrowserTab) => void>();
  /** By the id of their session. */
  readonly #tabs = new Map<string, OpenTab>();
  readonly #windows = new Set<BrowserTab>();
  #firstTab: Promise<BrowserTab> | null = null;
  #lastTab = 0;
  /** The end of what it printed. */
  #lastWords = "";

  private constructor(options: BrowserOptions) {
    this.program = options.program;
    this.#options = options;
    const { program, isHeadless, showsSites, switches = [] } = options;
    const { KORVAN_BROWSER_SWITCHES, KORVAN_DEV_SERVER } = process.env;
    const isOffline = !showsSites && !KORVAN_DEV_SERVER;
    // The usual screen without a display is smaller than a window.
    let mode = ["--headless=new", "--no-startup-window", "--screen-info={1920x1080}"];
    if (!isHeadless) {
      // Opened along with the browser, the first window comes much sooner than one that is asked for later.
      const { url, tab } = this.#expectMarked();
      // Nobody waits for it when the browser does not start.
      tab.catch(() => {});
      this.#firstTab = tab;
      mode = [`--app=${url}`];
    }
    this.#child = spawn(
      program,
      [
        "--remote-debugging-pipe",
        ...this.#sharedSwitches(),
        ...SWITCHES,
        ...(isOffline ? OFFLINE_SWITCHES : []),
        // The browser heeds only the last switch of this name.
        `--disable-features=${[SLOW_ESCAPE, ...(isOffline ? OFFLINE_FEATURES : [])]}`,
        ...mode,
        ...switches,
        ...(KORVAN_BROWSER_SWITCHES?.split(" ") ?? []),
      ],
      {
        stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
        // On Linux this and not the switch chooses the language of the browser's own dialogs.
        env: { ...variablesForBrowser(), ...characterSet(), LANGUAGE: "ru" },
      },
    );
    this.ended = endOf(this.#child).then(async (reason) => {
      this.#hasEnded = true;
      // One that finds no browser becomes one, which nobody would command.
      for (const { program } of this.#messengers) program.kill("SIGKILL");
      await Promise.all([...this.#messengers].map(({ ended }) => ended));
      return reason;
    });
    this.#child.stderr?.setEncoding("utf8").on("data", (text) => {
      this.#lastWords = (this.#lastWords + text).slice(-LAST_WORDS);
      // It would go on without ever answering.
      if (/remote debugging is disallowed/i.test(this.#lastWords)) this.#child.kill("SIGKILL");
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
          throw new Error(reason);
        }),
      ]);
    } catch (error) {
      browser.#child.kill("SIGKILL");
      await browser.ended;
      const { message } = error as Error;
      throw new Error(`${options.program} is of no use: ${message}\n${browser.#lastWords}`.trim());
    } finally {
      clearTimeout(limit);
    }
    return browser;
  }

  /**
   * Opens an empty window. The first one comes where the last one of the run before was. Null when the browser ends
   * meanwhile, as it does with its last window.
   */
  async openWindow(place: Place) {
    const first = this.#firstTab;
    this.#firstTab = null;
    const tab = await Promise.race([
      first ?? this.#openFromWindow(place) ?? this.#openFromProgram(),
      this.ended.then(() => null),
    ]);
    if (!tab) return null;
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
    const { targetId } = await browser.call("Target.createTarget", { url: "about:blank", hidden: true });
    const tab = this.#expect(targetId);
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
    const tab = this.#expect(targetId, HELP_LIMIT_MS);
    openByScript(session, targetId, place).catch(() => {});
    return tab.catch(() => this.#openFromProgram());
  }

  async #openFromProgram() {
    if (this.#hasEnded) return this.ended.then(() => null);
    const { url, tab } = this.#expectMarked();
    if (this.#options.isHeadless) {
      this.pipe.browser.post("Target.createTarget", { url, newWindow: true });
      return tab;
    }
    // Started again with the same profile, the program hands over to the running one. Only so a window comes
    // without tabs and address bar.
    const program = spawn(
      this.#options.program,
      // Should it become a browser, the pipe ends it with this process.
      ["--remote-debugging-pipe", ...this.#sharedSwitches(), `--app=${url}`],
      { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] },
    );
    program.on("error", (error) => console.error("[desktop] window not opened:", error.message));
    const messenger = { program, ended: endOf(program) };
    this.#messengers.add(messenger);
    messenger.ended.then(() => this.#messengers.delete(messenger));
    return tab;
  }

  /** The browser reports a new page with its address, by which the page is known again. */
  #expectMarked() {
    this.#lastTab += 1;
    const mark = `#tab-${this.#lastTab}`;
    const tab = this.#expect(mark);
    const { pageColor = "Canvas" } = this.#options;
    // What stands before the question mark names the window for the desktop, and also the place that the browser keeps
    // for it. Nobody is to read it in the window.
    const look = `color-scheme: light dark; background: ${pageColor}; font-size: 0`;
    const page = `<html style="${look}"><title>Korvan</title>`;
    return { url: `data:text/html,Korvan?${encodeURIComponent(page)}${mark}`, tab };
  }

  #expect(key: string, limitMs = OPEN_LIMIT_MS) {
    return new Promise<BrowserTab>((resolve, reject) => {
      const limit = setTimeout(() => {
        this.#expected.delete(key);
        reject(new Error("The browser opened no window"));
      }, limitMs);
      this.#expected.set(key, (opened) => {
        clearTimeout(limit);
        resolve(opened);
      });
    });
  }

  async #watchTabs() {
    const { browser } = this.pipe;
    browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const { targetId, openerId, url } = targetInfo;
      const key = openerId ?? MARK.exec(url)?.[0] ?? targetId;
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
    if (this.#expected.size > 0) await this.#checkObedience();
  }

  /** A company's rules can forbid all work with pages: the first window is there then, and does not report itself. */
  async #checkObedience() {
    const { targetInfos } = await this.pipe.browser.call("Target.getTargets");
    if (targetInfos.some(({ url, attached }) => MARK.test(url) && !attached))
      throw new Error("it keeps its pages to itself");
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

/** Gives the reason. */
const endOf = (program: ChildProcess) =>
  new Promise<string>((resolve) => {
    program.once("error", (error) => resolve(error.message));
    program.once("exit", (code, signal) => resolve(signal ?? `exit code ${code}`));
  });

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
