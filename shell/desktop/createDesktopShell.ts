import { homedir } from "node:os";
import { join } from "node:path";
import { AppWindow, type WindowServices } from "./AppWindow.ts";
import { BrowserProcess, type BrowserTab } from "./BrowserProcess.ts";
import { Channels } from "./Channels.ts";
import { createClipboard } from "./clipboard.ts";
import type { DesktopShell, Display, Point, ProcessFacts, ShellEvents } from "./DesktopShell.ts";
import { Events } from "./Events.ts";
import { findBrowser, hasDisplay, missingBrowserMessage } from "./findBrowser.ts";
import { findFolder } from "./folders.ts";
import { openExternal, registerUrlScheme } from "./links.ts";
import { menuEntries } from "./menuEntries.ts";
import { showBlockingMessageBox, showMessageBox } from "./messageBox.ts";
import { PageColor } from "./PageColor.ts";
import { PAGE_ORIGIN, PageFiles } from "./pageFiles.ts";
import { freeProfileFolder, makeProfileFolder } from "./profileFolder.ts";
import { createSingleInstanceLock } from "./singleInstance.ts";
import { createStringEncryption } from "./stringEncryption.ts";
import { createLoginItem, writeShortcut } from "./windowsSystem.ts";

export type ShellOptions = Pick<
  ProcessFacts,
  "appVersion" | "isInstalled" | "applicationFolder" | "resourcesFolder"
> & {
  appName: string;
  /** Holds the built page `index.html`, the application's `icon.svg` and all other files of the pages. */
  pagesFolder: string;
  contentSecurityPolicy: string;
  /** A function expression for the page: given its `PageTransport`, it answers the object `desktop`. */
  bridgeScript: () => string;
};

/** What the pages of the application may use without a question to the user. */
const PERMISSIONS = ["clipboard-read", "clipboard-write", "microphone"];

/** The desktop for real: windows, dialogs and menus of the browser that this computer has. */
export function createDesktopShell(options: ShellOptions): DesktopShell {
  const { appName, appVersion, isInstalled, applicationFolder, resourcesFolder } = options;
  const { platform, execPath: executable } = process;
  const isWindows = platform === "win32";
  const iconFile = join(options.pagesFolder, "icon.svg");
  const userDataFolder = findFolder("userData", appName);
  const encryption = createStringEncryption(keyFolder(appName));
  const events = new Events<ShellEvents>();
  const channels = new Channels();
  const switches: string[] = [];
  const versions: Record<string, string> = { node: process.versions.node };
  const lock = createSingleInstanceLock({
    userDataFolder,
    onSecondStart: (commandLine) => events.emit("second-start", commandLine),
  });

  let ready: Promise<void> | undefined;
  let running: { browser: BrowserProcess; services: WindowServices } | undefined;
  let windows: AppWindow[] = [];
  let lastWindowId = 0;
  let menuBar = menuEntries([]);
  let pointer: Point = { x: 0, y: 0 };
  let display: Display = { workArea: { x: 0, y: 0, width: 0, height: 0 }, scaleFactor: 1 };
  let quitPhase: "none" | "closing windows" | "ending" = "none";

  const whenRunning = () => {
    if (!running) throw new Error("The desktop is not ready yet");
    return running;
  };
  const clipboard = createClipboard(() => whenRunning().browser);

  async function start() {
    const program = findBrowser(process.env, platform);
    if (!program) {
      console.error(missingBrowserMessage(platform));
      process.exit(1);
    }
    const isHeadless = !hasDisplay();
    if (isHeadless) console.log("No display found: the application runs without visible windows");
    const profileFolder = makeProfileFolder(join(userDataFolder, "browser"));
    const freed = freeProfileFolder(profileFolder);
    if (freed) await freed;
    const pageColor = new PageColor(profileFolder);
    const browser = await BrowserProcess.start({
      program,
      profileFolder,
      isHeadless,
      pageColor: pageColor.get(),
      switches: [...switches, ...(process.env.KORVAN_BROWSER_SWITCHES?.split(" ") ?? [])],
    });
    versions.chromium = browser.version;
    browser.onCrash((crash) => {
      for (const window of windows) window.pageCrashed(crash);
    });
    browser.ended.then(loseBrowser);
    for (const name of PERMISSIONS) {
      const permission = { permission: { name }, setting: "granted" as const, origin: PAGE_ORIGIN };
      browser.pipe.browser.post("Browser.setPermission", permission);
    }
    running = {
      browser,
      services: {
        browser,
        files: new PageFiles(options.pagesFolder, options.contentSecurityPolicy),
        bridgeScript: options.bridgeScript,
        menuBar: () => menuBar,
        onMessage: (message, pageId, answer) => channels.receive(message, pageId, answer),
        pageColor,
        onPointer: (point) => {
          pointer = point;
        },
        onStay: callQuitOff,
        hasClipboardText: () =>
          clipboard.readText().then(
            (text) => text !== "",
            () => false,
          ),
        quit,
      },
    };
  }

  async function readDisplay({ session }: BrowserTab) {
    const { screenInfos } = await session.call("Emulation.getScreenInfos");
    const primary = screenInfos.find((screen) => screen.isPrimary) ?? screenInfos[0];
    if (!primary) return;
    const { availLeft: x, availTop: y, availWidth: width, availHeight: height, devicePixelRatio } = primary;
    display = { workArea: { x, y, width, height }, scaleFactor: devicePixelRatio };
  }

  function loseBrowser(reason: string) {
    if (quitPhase === "ending") return;
    events.emit("browser-lost", { reason });
    if (windows.length === 0) events.emit("all-windows-closed", undefined);
    for (const window of windows) forget(window);
  }

  function forget(window: AppWindow) {
    if (!windows.includes(window)) return;
    windows = windows.filter((other) => other !== window);
    window.detach();
    if (windows.length > 0) return;
    if (quitPhase === "closing windows") endQuit();
    else events.emit("all-windows-closed", undefined);
  }

  function quit() {
    if (quitPhase === "ending") return;
    if (!events.permits("quit-started", (prevent) => ({ prevent }))) return;
    quitPhase = "closing windows";
    if (windows.length === 0) endQuit();
    for (const window of windows) window.close();
  }

  function callQuitOff() {
    if (quitPhase !== "closing windows") return;
    quitPhase = "none";
    events.emit("quit-called-off", undefined);
  }

  async function endQuit() {
    quitPhase = "ending";
    events.emit("quit-ended", undefined);
    await running?.browser.close();
    process.exit(0);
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
    appendSwitch: (name, value) => switches.push(`--${name}=${value}`),
    // Only notifications carry the identity.
    setUserModelId() {},
    requestSingleInstanceLock: () => lock.request(),
    releaseSingleInstanceLock: () => lock.release(),
    registerUrlScheme: (scheme, command) => registerUrlScheme({ name: appName, iconFile }, scheme, command),

    whenReady() {
      ready ??= start();
      return ready;
    },
    on(name, listener) {
      const stop = events.on(name, listener);
      if (name === "second-start") lock.listen();
      return stop;
    },
    quit,
    exit: (code) => process.exit(code),

    createWindow(windowOptions) {
      const { browser, services } = whenRunning();
      lastWindowId += 1;
      const window = new AppWindow(lastWindowId, windowOptions, services);
      windows.push(window);
      browser
        .openWindow(windowOptions)
        .then((tab) => {
          tab.closed.then(() => forget(window));
          readDisplay(tab).catch((error) => console.error("[desktop] size of the display unknown:", error));
          return window.attach(tab);
        })
        .catch((error) => {
          console.error("[desktop] window not opened:", error);
          forget(window);
        });
      return window;
    },
    windows: () => [...windows],

    handle: channels.handle,
    onReport: channels.onReport,

    setApplicationMenu(menus) {
      menuBar = menuEntries(menus);
    },
    showBlockingMessageBox: (box) => showBlockingMessageBox({ ...box, button: "OK" }),
    showMessageBox: async (box) => showMessageBox(whenRunning().browser, box),
    async showOpenFileDialog(parent, dialogOptions) {
      const window = windows.find((other) => other === parent) ?? windows[0];
      if (!window) throw new Error("No window is open for the dialog");
      return window.openFileDialog(dialogOptions);
    },

    openExternal,
    cursorPosition: () => pointer,
    primaryDisplay: () => display,
    // Launchers that show numbers are served together with the notifications.
    setBadge: () => false,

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
