import { homedir } from "node:os";
import { join } from "node:path";
import { BrowserOnDemand } from "./BrowserOnDemand.ts";
import { createBusCards } from "./busCards.ts";
import { Channels } from "./Channels.ts";
import { createClipboard } from "./clipboard.ts";
import type { DesktopShell, Point, ProcessFacts, ShellEvents } from "./DesktopShell.ts";
import { Displays } from "./Displays.ts";
import { Events } from "./Events.ts";
import { hasDisplay } from "./findBrowser.ts";
import { findFolder } from "./folders.ts";
import type { Launch } from "./launch.ts";
import { desktopEntry, openExternal, registerUrlScheme } from "./links.ts";
import { menuEntries, siteMenus } from "./menuEntries.ts";
import { showBlockingMessageBox, showMessageBox } from "./messageBox.ts";
import { OpenWindows } from "./OpenWindows.ts";
import { openPath, showItemInFolder } from "./openFile.ts";
import { createPageCards } from "./pageCards.ts";
import { PAGE_ORIGIN, PageFiles } from "./pageFiles.ts";
import { ShellAppPage } from "./ShellAppPage.ts";
import { ShellSitePage } from "./ShellSitePage.ts";
import { ShellWindow } from "./ShellWindow.ts";
import { createSiteBrowser, createSitePermissions } from "./siteBrowser.ts";
import { keptPageColor, keptProgram, startAppBrowser } from "./startAppBrowser.ts";
import { createStringEncryption } from "./stringEncryption.ts";
import { watchSleep } from "./watchSleep.ts";
import { createLoginItem, writeShortcut } from "./windowsSystem.ts";

export type ShellOptions = Pick<
  ProcessFacts,
  "appVersion" | "isInstalled" | "executable" | "applicationFolder" | "resourcesFolder"
> & {
  appName: string;
  launch: Launch;
  /** Holds the built page `index.html`, the application's `icon.svg` and all other files of the pages. */
  pagesFolder: string;
  contentSecurityPolicy: string;
  /** Of a window for somebody else's page until that is drawn. */
  siteColor?: string;
  /** A function expression for the page: given its `PageTransport`, it answers the object `desktop`. */
  bridgeScript: () => string;
};

/** What the pages of the application may use without a question to the user. */
const PERMISSIONS = ["clipboard-read", "clipboard-write", "microphone", "notifications"];

/** How a browser ends when the user's session does, whether it is asked to or its display goes. */
const TOLD_TO_END = "exit code 0";
/** A browser that is lost more often would only be lost again. */
const LOSSES = { limit: 3, withinMs: 60_000 };

/** The desktop for real: windows, dialogs and menus of the browser that this computer has. */
export function createDesktopShell(options: ShellOptions): DesktopShell {
  const { appName, appVersion, isInstalled, executable, applicationFolder, resourcesFolder } = options;
  const { lock } = options.launch;
  let launched = options.launch.browser;
  const { platform } = process;
  const isWindows = platform === "win32";
  const app = { name: appName, iconFile: join(options.pagesFolder, "icon.svg"), isInstalled };
  const userDataFolder = findFolder("userData", appName);
  const encryption = createStringEncryption(keyFolder(appName));
  const events = new Events<ShellEvents>();
  const channels = new Channels();
  const versions: Record<string, string> = { node: process.versions.node };
  const displays = new Displays();
  const permitOnSite = createSitePermissions();
  const appBrowser = new BrowserOnDemand(openAppBrowser);
  const clipboard = createClipboard(() => appBrowser.running());
  const cards =
    platform === "linux"
      ? createBusCards({ ...app, entry: desktopEntry(app) })
      : createPageCards(() => appBrowser.running());
  const windows = new OpenWindows(events, async () => {
    await Promise.all([appBrowser.close(), siteBrowser?.close()]);
    process.exit(0);
  });

  let ready: Promise<void> | undefined;
  let siteBrowser: BrowserOnDemand | undefined;
  let hasBrowser = true;
  let losses: number[] = [];
  let lastWindowId = 0;
  let lastPageId = 0;
  let menuBar = menuEntries([]);
  let siteMenuBar = menuEntries([]);
  let pointer: Point = { x: 0, y: 0 };

  const pageServices = {
    files: new PageFiles(options.pagesFolder, options.contentSecurityPolicy),
    bridgeScript: options.bridgeScript,
    menuBar: () => menuBar,
    onMessage: channels.receive,
    pageColor: keptPageColor(userDataFolder),
    onPointer: (point: Point) => {
      pointer = point;
    },
    hasClipboardText: () => clipboard.hasText().catch(() => false),
    quit: () => windows.quit(),
    // The next start looks for a browser that shows our pages.
    onForbidden: () => keptProgram(userDataFolder).keep(""),
  };

  const siteServices = { menuBar: () => siteMenuBar, quit: pageServices.quit };

  async function start() {
    // It also keeps the process from ending by itself without a window and its browser, in the midst of whatever it does.
    watchSleep(() => events.emit("woken", undefined));
    const { program } = await appBrowser.start();
    const isHeadless = !hasDisplay();
    if (isHeadless) console.warn("No display found: the application runs without visible windows");
    const siteOptions = { program, isHeadless, pageColor: options.siteColor };
    siteBrowser = createSiteBrowser(join(userDataFolder, "site-browser"), siteOptions);
  }

  async function openAppBrowser() {
    const starting = launched ?? startAppBrowser(userDataFolder);
    launched = null;
    const browser = await starting.catch((error) => {
      hasBrowser = false;
      throw error;
    });
    versions.chromium = browser.version;
    browser.pipe.browser.post("Browser.setDownloadBehavior", { behavior: "deny" });
    for (const name of PERMISSIONS) {
      const permission = { permission: { name }, setting: "granted" as const, origin: PAGE_ORIGIN };
      browser.pipe.browser.post("Browser.setPermission", permission);
    }
    browser.ended.then((reason) => {
      // One that ends with its last window has done its work. The next window may be on its way already.
      if (!windows.appWindows.some((window) => window.isOpen())) return;
      events.emit("browser-lost", { reason });
      if (reason !== TOLD_TO_END && !windows.isQuitting) reopenWindows();
    });
    return browser;
  }

  /** Windows that are not opened anew close next. */
  function reopenWindows() {
    const now = Date.now();
    losses = [...losses.filter((time) => now - time < LOSSES.withinMs), now];
    if (losses.length > LOSSES.limit) return;
    appBrowser.close();
    for (const window of windows.appWindows.filter((lost) => lost.isOpen())) {
      const opening = appBrowser.openWindow(window.normalBounds());
      // Without a page the window closes, and says why.
      window.page.reopen(opening).catch(() => {});
      window.reopen(opening);
    }
  }

  return {
    process: {
      commandLine: process.argv,
      appVersion,
      isInstalled,
      platform,
      executable,
      applicationFolder,
      resourcesFolder,
      versions,
    },
    encryption,
    clipboard,

    folder: (name) => findFolder(name, appName),
    requestSingleInstanceLock: () => lock.request(),
    openInOtherSession: () => lock.otherHolder(),
    releaseSingleInstanceLock: () => lock.release(),
    registerUrlScheme: (scheme, command) => registerUrlScheme(app, scheme, command),

    whenReady() {
      ready ??= start();
      return ready;
    },
    on(name, listener) {
      const stop = events.on(name, listener);
      if (name === "second-start") lock.listen((commandLine) => events.emit("second-start", commandLine));
      return stop;
    },
    quit: () => windows.quit(),
    exit: (code) => process.exit(code),

    createWindow(windowOptions) {
      lastWindowId += 1;
      const opening = appBrowser.openWindow(windowOptions);
      const window = new ShellWindow<ShellAppPage>({
        ...windowOptions,
        id: lastWindowId,
        displays,
        opening,
        makePage: (owner) => {
          lastPageId += 1;
          return new ShellAppPage({ id: lastPageId, window: owner, opening, services: pageServices });
        },
      });
      windows.addAppWindow(window);
      return window;
    },
    windows: () => windows.appWindows,
    createSiteWindow({ permissions, ...windowOptions }) {
      if (!siteBrowser) throw new Error("The desktop is not ready yet");
      lastWindowId += 1;
      const opening = siteBrowser.openWindow(windowOptions).then((tab) => {
        if (permissions) permitOnSite(tab, permissions);
        return tab;
      });
      const window = new ShellWindow<ShellSitePage>({
        ...windowOptions,
        id: lastWindowId,
        displays,
        opening,
        makePage: (owner) => new ShellSitePage(owner, opening, siteServices),
      });
      windows.addSiteWindow(window);
      return window;
    },

    captureSources: null,

    handle: channels.handle,
    onReport: channels.onReport,

    setApplicationMenu(menus) {
      menuBar = menuEntries(menus);
      siteMenuBar = menuEntries(siteMenus(menus));
    },
    showBlockingMessageBox: (box) => showBlockingMessageBox({ ...box, button: "OK" }, { hasBrowser }),
    showMessageBox: (box) => showMessageBox(appBrowser, box),

    openExternal,
    openPath,
    showItemInFolder,
    cursorPosition: () => pointer,
    primaryDisplay: () => displays.primary(),
    showCard: (card) => cards.show(card),
    clearCards: () => cards.clear(),
    // Other systems show the icon of the browser, which is not ours to change.
    setBadge: async ({ count }) => cards.setCount(count),

    loginItem: isWindows ? createLoginItem(appName, executable) : null,
    writeShortcutFile: writeShortcut,
  };
}

/** For what must not lie beside the data that it protects. */
function keyFolder(appName: string) {
  const { LOCALAPPDATA, XDG_DATA_HOME } = process.env;
  if (process.platform === "win32" && LOCALAPPDATA) return join(LOCALAPPDATA, appName);
  return join(XDG_DATA_HOME || join(homedir(), ".local/share"), appName.toLowerCase());
}
