import { readFileSync } from "node:fs";
import { flushCompileCache } from "node:module";
import { dirname, join } from "node:path";
import { diagFileLog, setDiagLogFolder } from "../src/domain/services/diagFileLog.ts";
import { bridgeScript } from "./bridge/bridgeScript.ts";
import { createDesktopShell } from "./desktop/createDesktopShell.ts";
import { APP_NAME, launched } from "./launch.ts";
import { installBadgeChannel } from "./native/appBadge.ts";
import { installBrowserChannel } from "./native/browserChannel.ts";
import { installClipboardChannel } from "./native/clipboard.ts";
import { installFilePicker } from "./native/filePicker.ts";
import { installShortPathDlopen } from "./native/shortPathDlopen.ts";
import { ROOM_MAT_COLOR } from "./rooms/roomGeometry.ts";
import { readBuildInfo } from "./startup/buildInfo.ts";
import { extractDeeplink } from "./startup/commandLine.ts";
import { openLinkWhenLoaded, registerDeepLinks } from "./startup/deepLinks.ts";
import { installedProgram } from "./startup/installedProgram.ts";
import { installQuitWatchdog } from "./startup/quitWatchdog.ts";
import { setRuntimeDirs, setRuntimeFacts } from "./startup/runtimeEnvironment.ts";
import { takeSingleInstanceLock, welcomeSecondStarts } from "./startup/singleInstance.ts";
import { startBackgroundSync } from "./sync/backgroundSync.ts";
import { buildAppMenu } from "./windows/appMenu.ts";
import { CONTENT_SECURITY_POLICY } from "./windows/contentSecurityPolicy.ts";
import { createWindow } from "./windows/createWindow.ts";
import { installTabChannels } from "./windows/tabChannels.ts";
import { WindowRegistry } from "./windows/WindowRegistry.ts";

const lifecycleLog = (text: string) => diagFileLog("lifecycle", text);

// What needs no desktop comes first. A second start goes no further than the lock, so nothing here may touch
// databases, ports or state files.

installShortPathDlopen();
const applicationFolder = dirname(import.meta.dirname);
const resourcesFolder = join(applicationFolder, "resources");
const buildInfo = readBuildInfo(resourcesFolder);
// Only packages carry a build number.
const isInstalled = buildInfo.build !== null;
const { version } = JSON.parse(readFileSync(join(applicationFolder, "package.json"), "utf8"));
const { platform } = process;

const shell = createDesktopShell({
  appName: APP_NAME,
  launch: launched,
  appVersion: version,
  isInstalled,
  // A package holds this folder as `resources/app`.
  executable: isInstalled ? installedProgram(join(applicationFolder, "../..")) : process.execPath,
  applicationFolder,
  resourcesFolder,
  pagesFolder: join(applicationFolder, "build", "renderer"),
  contentSecurityPolicy: CONTENT_SECURITY_POLICY,
  siteColor: ROOM_MAT_COLOR,
  bridgeScript: () => bridgeScript({ platform, versions: shell.process.versions, line: buildInfo.line }),
});
setDiagLogFolder(join(shell.folder("userData"), "logs"));

const windows = new WindowRegistry();
const coldDeeplink = extractDeeplink(shell.process.commandLine);

installClipboardChannel(shell);
installBrowserChannel(shell);

lifecycleLog(`startup: v${version} build ${buildInfo.build ?? "?"} (${platform})`);
if (!takeSingleInstanceLock(shell)) shell.exit(0);

registerDeepLinks(shell);
shell.on("all-windows-closed", () => {
  if (platform !== "darwin") shell.quit();
});
shell.on("browser-lost", ({ reason }) => lifecycleLog(`browser lost: ${reason}`));
if (process.env.KORVAN_TEST_STALL_QUIT === "1") {
  lifecycleLog("KORVAN_TEST_STALL_QUIT=1 — выход заблокирован тестом");
  shell.on("quit-started", ({ prevent }) => prevent());
}
installQuitWatchdog({ app: shell, log: lifecycleLog });
welcomeSecondStarts(shell, windows, openApplication().catch(giveUp));

/** Everything that a page relies on stands before the first window opens. */
async function openApplication() {
  setRuntimeDirs(shell);
  // The domain layer reads the folders while it loads, and it loads while the desktop gets ready.
  const [, { connectDomain }] = await Promise.all([shell.whenReady(), import("./connectDomain.ts")]);

  setRuntimeFacts(shell, buildInfo);
  buildAppMenu(shell, buildInfo.build);
  const { dispatch, updaterBridge } = connectDomain(shell, windows);
  installTabChannels(shell, windows);
  installBadgeChannel(shell);
  installFilePicker(shell);

  // From here on people write in the windows: a fault somewhere must not take them all down.
  process.on("uncaughtException", (error) => {
    console.error("[main] uncaught:", error);
    lifecycleLog(`uncaught: ${error?.stack ?? error}`);
  });
  const mainWindow = createWindow(shell, windows);
  // Else only an orderly end would write it, and many applications end with the computer.
  mainWindow.page.on("loaded", () => flushCompileCache());
  if (coldDeeplink) openLinkWhenLoaded(mainWindow, coldDeeplink);
  startBackgroundSync(shell, windows, dispatch);
  shell.on("reopen", () => {
    if (shell.windows().length === 0) createWindow(shell, windows);
  });

  dispatch("push.start").catch((error: Error) => console.warn("[push] start failed:", error.message));
  // The lists show what is stored here until a later refresh succeeds.
  dispatch("chat.startupPull").catch(() => {});
  void updaterBridge.start();
}

/** Without its data folder or its windows the application is of no use to anybody. */
function giveUp(error: Error) {
  lifecycleLog([`startup failed: ${error.message}`, error.cause].filter(Boolean).join("\n"));
  shell.showBlockingMessageBox({
    title: "Korvan",
    message: "Не удалось запустить Korvan.",
    detail: error.message,
  });
  shell.exit(1);
}
