import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { AppWindow, type PageServices } from "./AppWindow.ts";
import { BrowserProcess } from "./BrowserProcess.ts";
import type { DesktopShell, MessageBox, ProcessFacts, ShellEvents } from "./DesktopShell.ts";
import { Events } from "./Events.ts";
import { findBrowser, missingBrowserMessage } from "./findBrowser.ts";
import { findFolder } from "./folders.ts";
import { PageFiles } from "./pageFiles.ts";

export type ShellOptions = {
  appName: string;
  appVersion: string;
  isInstalled: boolean;
  applicationFolder: string;
  resourcesFolder: string;
  /** Holds the built page `index.html` and its files. */
  pagesFolder: string;
  contentSecurityPolicy: string;
  /** A function expression for the page: given its `PageTransport`, it answers the object `desktop`. */
  bridgeScript: () => string;
};

type Handler = (payload: unknown, pageId: number) => unknown;

export function createDesktopShell(options: ShellOptions): DesktopShell {
  const { appName, pagesFolder, contentSecurityPolicy, bridgeScript } = options;
  const facts: ProcessFacts = {
    commandLine: process.argv,
    appVersion: options.appVersion,
    isInstalled: options.isInstalled,
    platform: process.platform,
    executable: process.execPath,
    applicationFolder: options.applicationFolder,
    resourcesFolder: options.resourcesFolder,
    versions: { node: process.versions.node },
  };
  const events = new Events<ShellEvents>();
  const switches: string[] = [];
  const handlers = new Map<string, Handler>();
  const messageListeners = new Map<string, Handler[]>();
  let browser: BrowserProcess | null = null;
  let windows: AppWindow[] = [];
  let lastWindowId = 0;
  const folder: DesktopShell["folder"] = (name) => findFolder(name, appName);

  const services: PageServices = {
    files: new PageFiles(pagesFolder, contentSecurityPolicy),
    bridgeScript,
    async onPageMessage(message, pageId, answer) {
      const { channel, payload } = message;
      if (message.kind === "send") {
        for (const listener of messageListeners.get(channel) ?? []) listener(payload, pageId);
        return;
      }
      const { id } = message;
      try {
        const handler = handlers.get(channel);
        if (!handler) throw new Error("no handler");
        answer({ kind: "reply", id, payload: await handler(payload, pageId) });
      } catch (error) {
        answer({ kind: "failure", id, message: `Error invoking remote method '${channel}': ${error}` });
      }
    },
  };

  async function startBrowser() {
    const program = findBrowser(process.env, process.platform);
    if (!program) {
      console.error(missingBrowserMessage(process.platform));
      process.exit(1);
    }
    const isHeadless = process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;
    if (isHeadless) console.log("No display found: the application runs without visible windows");
    const profileFolder = join(folder("userData"), "browser");
    mkdirSync(profileFolder, { recursive: true, mode: 0o700 });
    browser = await BrowserProcess.start({
      program,
      profileFolder,
      isHeadless,
      switches: [...switches, ...(process.env.KORVAN_BROWSER_SWITCHES?.split(" ") ?? [])],
      onEnd(reason) {
        events.emit("browser-lost", { reason });
        for (const window of [...windows]) forget(window);
      },
    });
    const { pipe } = browser;
    const sessions = new Map<string, AppWindow>();
    pipe.browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const id = Number(/#window-(\d+)$/.exec(targetInfo.url)?.[1]);
      const window = windows.find((other) => other.id === id);
      if (!window) {
        pipe.browser.post("Target.closeTarget", { targetId: targetInfo.targetId });
        return;
      }
      sessions.set(sessionId, window);
      window.attach(pipe.session(sessionId), targetInfo.targetId).catch(() => {});
    });
    pipe.browser.on("Target.detachedFromTarget", ({ sessionId }) => {
      pipe.endSession(sessionId);
      const window = sessions.get(sessionId);
      sessions.delete(sessionId);
      if (window) forget(window);
    });
    await pipe.browser.call("Target.setAutoAttach", {
      autoAttach: true,
      flatten: true,
      waitForDebuggerOnStart: false,
      filter: [{ type: "page" }, { exclude: true }],
    });
  }

  function forget(window: AppWindow) {
    if (!windows.includes(window)) return;
    windows = windows.filter((other) => other !== window);
    window.detach();
    if (windows.length === 0) events.emit("all-windows-closed", undefined);
  }

  let starting: Promise<void> | undefined;

  return {
    process: facts,
    encryption: {
      isAvailable: () => false,
      encrypt: () => new Uint8Array(),
      decrypt: () => "",
    },
    clipboard: { writeText: async () => {}, readText: async () => "" },
    loginItem: null,
    folder,
    appendSwitch: (name, value) => switches.push(`--${name}=${value}`),
    setUserModelId() {},
    requestSingleInstanceLock: () => true,
    releaseSingleInstanceLock() {},
    registerUrlScheme() {},
    whenReady() {
      starting ??= startBrowser();
      return starting;
    },
    on: (name, listener) => events.on(name, listener),

    async quit() {
      if (!events.permits("quit-started", (prevent) => ({ prevent }))) return;
      for (const window of windows) window.close();
      if (windows.length > 0) await new Promise<void>((resolve) => events.on("all-windows-closed", resolve));
      events.emit("quit-ended", undefined);
      await browser?.close();
      process.exit(0);
    },
    exit: (code) => process.exit(code),

    createWindow(windowOptions) {
      if (!browser) throw new Error("Windows can be created once the desktop is ready");
      lastWindowId += 1;
      const window = new AppWindow(lastWindowId, windowOptions, browser, services);
      window.on("focused", () => events.emit("window-focused", window));
      windows.push(window);
      const title = encodeURIComponent(
        `<title>${appName}</title><meta name=color-scheme content="light dark">`,
      );
      browser.openWindow(`data:text/html;charset=utf-8,${title}#window-${window.id}`);
      return window;
    },
    windows: () => [...windows],

    handle: (channel, handler) => handlers.set(channel, handler),
    onMessage(channel, listener) {
      messageListeners.set(channel, [...(messageListeners.get(channel) ?? []), listener]);
    },

    setApplicationMenu() {},
    showBlockingMessageBox(box: MessageBox) {
      console.log(`${box.title}: ${box.message} ${box.detail}`);
    },
    async showMessageBox() {},
    showOpenFileDialog: async () => ({ cancelled: true, paths: [] }),
    async openExternal() {},
    cursorPosition: () => ({ x: 0, y: 0 }),
    primaryDisplay: () => ({ workArea: { x: 0, y: 0, width: 1280, height: 800 }, scaleFactor: 1 }),
    setBadge: () => false,
    writeShortcutFile() {
      throw new Error("Shortcut files exist only on Windows");
    },
  };
}
