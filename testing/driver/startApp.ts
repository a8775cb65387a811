import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, readlinkSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright-core";
import { drawLate, LATE_MS } from "../drawLate.ts";
import { startDisplay, type VirtualDisplay } from "./startDisplay.ts";

type Options = {
  /** "virtual" gives real windows on a screen that nobody sees; without it the browser draws none. */
  display?: "none" | "virtual" | VirtualDisplay;
  /** Added to this process's environment; undefined removes a variable. */
  env?: NodeJS.ProcessEnv;
  args?: string[];
  /** The home folder of an application that ran before, to start it again with what it had stored. */
  homeFolder?: string;
  /** Starts another main process than the one of this source tree. */
  command?: readonly [program: string, ...args: string[]];
};

export type RunningApp = AsyncDisposable & {
  /** Everything that the main process printed. */
  output(): string;
  /** What the application wrote into `korvan-main.log`. */
  log(): string;
  readonly mainPage: Page;
  /** The windows of the application, oldest first. */
  pages(): Page[];
  /** The next window that opens after `action`. */
  waitForWindow(action: () => Promise<unknown>): Promise<Page>;
  /** Saves `screenshots/<name>.png`. */
  screenshot(name: string, page?: Page): Promise<void>;
  /** Resolves with the exit code; null after a signal. */
  readonly ended: Promise<number | null>;
  kill(signal: NodeJS.Signals): void;
  /** Ends the application with every process that it started, and removes its folders unless `homeFolder` was given. */
  stop(): Promise<void>;
  readonly process: ChildProcess;
  readonly display: VirtualDisplay | null;
  readonly homeFolder: string;
  readonly userDataFolder: string;
  readonly dataFolder: string;
};

const ROOT = join(import.meta.dirname, "../..");
const START_LIMIT_MS = 40_000;
const END_LIMIT_MS = 10_000;

/**
 * Starts the real application with folders of its own: `await using app = await startApp()`. However the test ends,
 * no process and no folder stays behind.
 */
export async function startApp(options: Options = {}): Promise<RunningApp> {
  const app = await launchApp(options);
  try {
    return await app.connect();
  } catch (error) {
    const output = app.output();
    await app.stop();
    throw new Error(`The application did not open a window. It printed:\n${output}`, { cause: error });
  }
}

/** The same without waiting for a window, for starts that are meant to end by themselves. */
export async function launchApp(options: Options = {}) {
  const { display = "none", env, args = [], homeFolder } = options;
  const [program, ...firstArgs] = options.command ?? [process.execPath, join(ROOT, "shell/start.mjs")];
  const home = homeFolder ?? mkdtempSync(join(tmpdir(), "korvan-app-"));
  const configFolder = join(home, ".config");
  const userDataFolder = join(configFolder, "korvan");
  const profileFolder = join(userDataFolder, "browser");
  // The port of an earlier browser would be taken for that of the new one.
  const portFile = join(profileFolder, "DevToolsActivePort");
  if (existsSync(portFile)) rmSync(portFile);
  const screen = display === "virtual" ? await startDisplay() : display === "none" ? null : display;

  const child = spawn(program, [...firstArgs, ...args], {
    env: {
      ...process.env,
      HOME: home,
      XDG_CONFIG_HOME: configFolder,
      XDG_DATA_HOME: join(home, ".local/share"),
      TMPDIR: home,
      KORVAN_DATA_DIR: undefined,
      KORVAN_BROWSER_SWITCHES: "--remote-debugging-port=0",
      DISPLAY: screen?.name,
      // Nothing may open on the desktop of whoever runs the tests, where nobody answers it.
      WAYLAND_DISPLAY: undefined,
      DBUS_SESSION_BUS_ADDRESS: undefined,
      XDG_RUNTIME_DIR: home,
      ...env,
    },
    stdio: ["ignore", "pipe", "pipe"],
    // A process group of its own can be ended as a whole.
    detached: true,
  });
  let printed = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding("utf8").on("data", (text) => {
      printed += text;
    });
  }
  const ended = new Promise<number | null>((resolve) => child.once("close", resolve));
  // A test run that breaks off takes its applications with it.
  const killGroup = () => {
    try {
      if (child.pid) process.kill(-child.pid, "SIGKILL");
    } catch {
      // They have all ended by themselves.
    }
  };
  process.once("exit", killGroup);
  let browser: Browser | undefined;

  async function stop() {
    await browser?.close();
    killGroup();
    await ended;
    process.off("exit", killGroup);
    if (display === "virtual") await screen?.stop();
    // In a folder that was given, another application may be running by now.
    if (homeFolder) return;
    await waitUntil(() => browserPid(profileFolder) === null, "The browser goes on without the application");
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  }

  async function connect(): Promise<RunningApp> {
    const port = await waitFor(() => readFileSync(portFile, "utf8").split("\n")[0], ended);
    browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    const context = browser.contexts()[0];
    if (!context) throw new Error("The browser has no pages");
    // Without a listener Playwright would let every page close, before the application can say that it stays.
    context.on("dialog", () => {});
    // From the next page on that a window loads.
    if (LATE_MS) await context.addInitScript(drawLate, LATE_MS);
    const pages = () => context.pages().filter((page) => page.url().startsWith("http"));
    const mainPage = await waitFor(() => pages()[0], ended);
    await mainPage.waitForLoadState();

    return {
      ...launched,
      mainPage,
      pages,
      async waitForWindow(action) {
        const before = pages();
        await action();
        const page = await waitFor(() => pages().find((other) => !before.includes(other)), ended);
        await page.waitForLoadState();
        return page;
      },
      async screenshot(name, page = mainPage) {
        mkdirSync(join(ROOT, "screenshots"), { recursive: true });
        await page.screenshot({ path: join(ROOT, "screenshots", `${name}.png`) });
      },
    };
  }

  const launched = {
    process: child,
    display: screen,
    homeFolder: home,
    userDataFolder,
    dataFolder: env?.KORVAN_DATA_DIR ?? userDataFolder,
    ended,
    output: () => printed,
    log: () => readFileSync(join(userDataFolder, "logs/korvan-main.log"), "utf8"),
    kill: (signal: NodeJS.Signals) => void child.kill(signal),
    stop,
    [Symbol.asyncDispose]: stop,
  };
  return { ...launched, connect };
}

/** The browser that uses a profile folder now; null when there is none. */
export function browserPid(profileFolder: string) {
  try {
    const pid = Number(readlinkSync(join(profileFolder, "SingletonLock")).split("-").at(-1));
    process.kill(pid, 0);
    return pid;
  } catch {
    return null;
  }
}

/** Asks until there is an answer; a failing question counts as none. */
async function waitFor<Answer>(ask: () => Answer | undefined, ended: Promise<unknown>) {
  let hasEnded = false;
  ended.then(() => {
    hasEnded = true;
  });
  const limit = Date.now() + START_LIMIT_MS;
  while (Date.now() < limit && !hasEnded) {
    try {
      const answer = ask();
      if (answer) return answer;
    } catch {
      // Not there yet.
    }
    await sleep(20);
  }
  throw new Error(hasEnded ? "The application has ended" : "The application did not answer in time");
}

async function waitUntil(isTrue: () => boolean, complaint: string) {
  const limit = Date.now() + END_LIMIT_MS;
  while (!isTrue()) {
    if (Date.now() > limit) throw new Error(complaint);
    await sleep(20);
  }
}
