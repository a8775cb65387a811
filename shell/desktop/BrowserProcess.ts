import { type ChildProcess, spawn } from "node:child_process";
import { DevToolsPipe } from "./DevToolsPipe.ts";

export type BrowserOptions = {
  program: string;
  profileFolder: string;
  isHeadless: boolean;
  switches: readonly string[];
  onEnd: (reason: string) => void;
};

const START_LIMIT_MS = 30_000;

/** The one browser process that draws all windows. It ends when this process does, however that ends. */
export class BrowserProcess {
  readonly #options: BrowserOptions;
  readonly #child: ChildProcess;
  readonly pipe: DevToolsPipe;

  private constructor(options: BrowserOptions) {
    this.#options = options;
    this.#child = spawn(
      options.program,
      [
        "--remote-debugging-pipe",
        "--no-startup-window",
        ...this.#commonSwitches(),
        "--no-first-run",
        "--no-default-browser-check",
        "--disable-background-networking",
        "--disable-component-update",
        "--disable-sync",
        "--lang=ru",
        ...(options.isHeadless ? ["--headless=new"] : []),
        ...options.switches,
      ],
      { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] },
    );
    const [, , , input, output] = this.#child.stdio;
    if (!input || !output || !("write" in input) || !("read" in output)) throw new Error("No browser pipe");
    this.pipe = new DevToolsPipe(input, output);
  }

  static async start(options: BrowserOptions) {
    const browser = new BrowserProcess(options);
    const child = browser.#child;
    const limit = setTimeout(() => child.kill("SIGKILL"), START_LIMIT_MS);
    try {
      await new Promise((resolve, reject) => {
        child.once("error", reject);
        child.once("exit", (code, signal) => {
          reject(new Error(`The browser ended during its start (${signal ?? code})`));
        });
        browser.pipe.browser.call("Browser.getVersion").then(resolve, reject);
      });
    } finally {
      clearTimeout(limit);
    }
    child.once("exit", (code, signal) => options.onEnd(signal ? `signal ${signal}` : `exit code ${code}`));
    return browser;
  }

  /** Asks for one more window, which reports itself as a new target with this address. */
  openWindow(address: string) {
    const { program, isHeadless } = this.#options;
    if (isHeadless) {
      this.pipe.browser.post("Target.createTarget", { url: address, newWindow: true });
      return;
    }
    // Started again with the same profile, the program hands over to the running one. Only this way a window
    // comes without tabs and address bar.
    const messenger = spawn(program, [...this.#commonSwitches(), `--app=${address}`], { stdio: "ignore" });
    messenger.on("error", (error) => console.error("[desktop] window not opened:", error));
  }

  /** Resolves when the process has ended, and with it everything that pages stored is on the disk. */
  async close() {
    const ended = new Promise((resolve) => this.#child.once("exit", resolve));
    if (this.#child.exitCode !== null || this.#child.signalCode !== null) return;
    this.pipe.browser.post("Browser.close");
    await ended;
  }

  #commonSwitches() {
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
