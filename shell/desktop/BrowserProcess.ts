import { type ChildProcess, spawn } from "node:child_process";
import { DevToolsPipe, type DevToolsSession } from "./DevToolsPipe.ts";

export type BrowserOptions = {
  program: string;
  profileFolder: string;
  isHeadless: boolean;
  switches?: readonly string[];
};

/** A page of its own: a window, or a hidden page for work that only pages can do. */
export type BrowserTab = {
  session: DevToolsSession;
  targetId: string;
  closed: Promise<void>;
};

type Crash = { targetId: string; status: string; errorCode: number };

const START_LIMIT_MS = 30_000;
const OPEN_LIMIT_MS = 30_000;
const CLOSE_LIMIT_MS = 2_000;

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
];

/** The one browser process that draws all windows. It ends when this process does, however that ends. */
export class BrowserProcess {
  readonly #options: BrowserOptions;
  readonly #child: ChildProcess;
  readonly pipe: DevToolsPipe;
  /** Resolves with the reason when the process ends, for whatever cause. */
  readonly ended: Promise<string>;
  readonly #expected = new Map<number, (tab: BrowserTab) => void>();
  readonly #closers = new Map<string, () => void>();
  #lastTab = 0;

  private constructor(options: BrowserOptions) {
    this.#options = options;
    const { program, isHeadless, switches = [] } = options;
    const mode = isHeadless ? ["--headless=new"] : [];
    this.#child = spawn(
      program,
      [
        "--remote-debugging-pipe",
        "--no-startup-window",
        ...this.#sharedSwitches(),
        ...SWITCHES,
        ...mode,
        ...switches,
      ],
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
        browser.ended.then((reason) => Promise.reject(new Error(reason))),
      ]);
    } finally {
      clearTimeout(limit);
    }
    return browser;
  }

  /** Opens a page that shows `html` until it is sent elsewhere. */
  openTab(html: string, { isHidden = false } = {}) {
    this.#lastTab += 1;
    const number = this.#lastTab;
    const url = `data:text/html;charset=utf-8,${encodeURIComponent(html)}#tab-${number}`;
    return new Promise<BrowserTab>((resolve, reject) => {
      const limit = setTimeout(() => {
        this.#expected.delete(number);
        reject(new Error("The browser opened no window"));
      }, OPEN_LIMIT_MS);
      this.#expected.set(number, (tab) => {
        clearTimeout(limit);
        resolve(tab);
      });
      if (isHidden) this.#openHidden(url).catch(reject);
      else if (this.#options.isHeadless) {
        this.pipe.browser.call("Target.createTarget", { url, newWindow: true }).catch(reject);
      } else this.#openWindow(url, reject);
    });
  }

  onCrash(listener: (crash: Crash) => void) {
    this.pipe.browser.on("Target.targetCrashed", listener);
  }

  /** Resolves when the process has ended, and with it everything that pages stored is on the disk. */
  async close() {
    this.pipe.browser.post("Browser.close");
    const limit = setTimeout(() => this.#child.kill("SIGKILL"), CLOSE_LIMIT_MS);
    await this.ended;
    clearTimeout(limit);
  }

  async #openHidden(url: string) {
    const { browser } = this.pipe;
    const { targetId } = await browser.call("Target.createTarget", { url, hidden: true });
    // Unlike windows, a hidden page does not report itself.
    await browser.call("Target.attachToTarget", { targetId, flatten: true });
  }

  /** Started again with the same profile, the program hands over to the running one: only so a window comes
   * without tabs and address bar. */
  #openWindow(url: string, onError: (error: Error) => void) {
    const messenger = spawn(this.#options.program, [...this.#sharedSwitches(), `--app=${url}`], {
      stdio: "ignore",
    });
    messenger.on("error", onError);
  }

  async #watchTabs() {
    const { browser } = this.pipe;
    browser.on("Target.attachedToTarget", ({ sessionId, targetInfo: { targetId, url } }) => {
      const number = Number(/#tab-(\d+)$/.exec(url)?.[1]);
      const take = this.#expected.get(number);
      if (!take) {
        // No page opens windows of its own.
        browser.post("Target.closeTarget", { targetId });
        return;
      }
      this.#expected.delete(number);
      const closed = new Promise<void>((resolve) => this.#closers.set(sessionId, resolve));
      take({ session: this.pipe.session(sessionId), targetId, closed });
    });
    browser.on("Target.detachedFromTarget", ({ sessionId }) => {
      this.pipe.endSession(sessionId);
      this.#closers.get(sessionId)?.();
      this.#closers.delete(sessionId);
    });
    this.ended.then(() => {
      for (const close of this.#closers.values()) close();
    });
    const filter = [{ type: "page" }, { exclude: true }];
    await Promise.all([
      browser.call("Target.setDiscoverTargets", { discover: true, filter }),
      browser.call("Target.setAutoAttach", {
        autoAttach: true,
        flatten: true,
        waitForDebuggerOnStart: false,
        filter,
      }),
    ]);
  }

  #sharedSwitches() {
    // The browser refuses to run as root with its sandbox.
    const isRoot = process.getuid?.() === 0;
    return [
      `--user-data-dir=${this.#options.profileFolder}`,
      "--class=korvan",
      // Without the warning bars that a browser under remote control shows.
      "--test-type",
      ...(isRoot ? ["--no-sandbox"] : []),
    ];
  }
}
