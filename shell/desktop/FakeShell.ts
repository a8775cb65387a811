/*
 * Keeps a whole desktop in memory: what the application asks for lands in public fields that a
 * test reads, and other fields hold the answers that it sets beforehand. Events of an application
 * window climb to the shell, which keeps its list of open windows by them. Whatever a listener may
 * refuse, a quit, a close or a navigation, is asked through `permits` of `Events`. Messages of
 * pages run through the real `Channels`, so handlers and listeners are found as they are there.
 */
import { join } from "node:path";
import { Channels } from "./Channels.ts";
import type { EventChannel } from "./channelNames.ts";
import type {
  AppPage,
  AppPageEvents,
  Bounds,
  DesktopShell,
  DesktopWindow,
  FolderName,
  MenuItem,
  MessageBox,
  OpenFileOptions,
  Point,
  ProcessFacts,
  ShellEvents,
  SitePage,
  SitePageEvents,
  SiteQuestion,
  SiteWindowOptions,
  SystemCard,
  WindowEvents,
  WindowOptions,
} from "./DesktopShell.ts";
import { Events } from "./Events.ts";

/**
 * A desktop in memory for unit tests: it keeps what the application asked for, and the test plays the user, the
 * pages and the system. Windows close at once unless `refusesToClose` is set.
 */
export class FakeShell implements DesktopShell {
  readonly process: ProcessFacts;
  readonly #folderRoot: string;
  readonly #events = new Events<ShellEvents>();
  readonly #channels = new Channels();
  /**
   * Only open windows of the application; `createWindow` adds them, and their "closed" event takes
   * them out.
   */
  #windows: FakeWindow[] = [];
  readonly siteWindows: FakeWindow<FakeSitePage>[] = [];
  /**
   * Counts windows of both kinds, so no two of them share an id.
   */
  #lastId = 0;

  /** What the next requests will find. */
  isLockFree = true;
  otherSession: string | null = null;
  openExternalError: Error | null = null;
  /** There is no browser for sites. */
  siteError: Error | null = null;
  captureSources: DesktopShell["captureSources"] = null;
  cursor: Point = { x: 0, y: 0 };
  clipboardText = "";

  /** What the application asked for. */
  readonly urlSchemes: Record<string, { executable: string; args: string[] }> = {};
  readonly messageBoxes: (MessageBox & { button?: string })[] = [];
  readonly openedUrls: string[] = [];
  readonly openedFiles: string[] = [];
  readonly shownFiles: string[] = [];
  readonly shortcutFiles: Record<string, { target: string; description: string }> = {};
  /** Cards that are still to be seen; `close` plays the user. */
  cards: (SystemCard & { close: (isClicked: boolean) => void })[] = [];
  applicationMenu: MenuItem[] = [];
  badge: { count: number; overlayDataUrl: string | null; description: string } | null = null;
  exitCode: number | null = null;

  /** All folders lie under `folder`, each with its own name. */
  constructor({ folder, ...facts }: { folder: string } & Partial<ProcessFacts>) {
    this.#folderRoot = folder;
    // `facts` is spread last, so that whatever a test gives replaces the default.
    this.process = {
      commandLine: ["korvan"],
      appVersion: "1.0.0",
      isInstalled: false,
      platform: "linux",
      executable: "/opt/korvan/korvan",
      applicationFolder: join(folder, "application"),
      resourcesFolder: join(folder, "application", "resources"),
      versions: {},
      ...facts,
    };
  }

  readonly encryption = {
    isAvailable: () => true,
    // The same XOR undoes itself: 0x41 becomes 0x1b, and 0x1b becomes 0x41 again. Stored bytes
    // thus differ from the text, and a test notices when one is taken for the other.
    encrypt: (text: string) => new Uint8Array(Buffer.from(text).map((byte) => byte ^ 0x5a)),
    decrypt: (bytes: Uint8Array) => Buffer.from(bytes.map((byte) => byte ^ 0x5a)).toString(),
    isOutdated: () => false,
  };

  readonly clipboard = {
    writeText: async (text: string) => {
      this.clipboardText = text;
    },
    readText: async () => this.clipboardText,
  };

  readonly loginItem = null;

  folder(name: FolderName) {
    return join(this.#folderRoot, name);
  }

  requestSingleInstanceLock() {
    return this.isLockFree;
  }

  openInOtherSession() {
    return this.otherSession;
  }

  releaseSingleInstanceLock() {}

  registerUrlScheme(scheme: string, command: { executable: string; args: string[] }) {
    this.urlSchemes[scheme] = command;
  }

  async whenReady() {}

  on<Name extends keyof ShellEvents>(name: Name, listener: (event: ShellEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  emit<Name extends keyof ShellEvents>(name: Name, event: ShellEvents[Name]) {
    this.#events.emit(name, event);
  }

  quit() {
    // A refusal here ends the attempt before any window is asked, and without "quit-called-off".
    if (!this.#events.permits("quit-started", (prevent) => ({ prevent }))) return;
    // `siteWindows` also keeps the closed ones, which must not be asked.
    const sites = this.siteWindows.filter((site) => !site.isDestroyed());
    // Sites are asked before anything closes, so a refusal leaves all windows in place. The first
    // refusal ends the round.
    if (!sites.every((site) => site.permitsClose({ isQuit: true }))) {
      this.emit("quit-called-off", undefined);
      return;
    }
    // `close` asks the listeners of each site once more, this time with `isQuit` false.
    for (const window of [...sites, ...this.windows()]) window.close();
    // Windows close synchronously, so whatever is left in the list has refused. When the last one
    // goes, "all-windows-closed" comes before "quit-ended".
    if (this.#windows.length > 0) this.emit("quit-called-off", undefined);
    else this.emit("quit-ended", undefined);
  }

  /** Comes back to the caller, unlike a real exit. */
  exit(code: number) {
    this.exitCode = code;
    // The cast satisfies the type `never`; code after the call does run here.
    return undefined as never;
  }

  createWindow(options: WindowOptions) {
    this.#lastId += 1;
    // Unlike the window's own, so that mixing the two ids up shows.
    const window = new FakeWindow(this.#lastId, options, new FakeAppPage(this.#lastId + 100));
    window.on("focused", () => this.emit("window-focused", window));
    // Added before the listener that shortens the list, so whoever hears "window-closed" still
    // finds the window in `windows()`. "all-windows-closed" follows after that.
    window.on("closed", () => this.emit("window-closed", window));
    window.on("closed", () => {
      this.#windows = this.#windows.filter((other) => other !== window);
      if (this.#windows.length === 0) this.emit("all-windows-closed", undefined);
    });
    this.#windows.push(window);
    return window;
  }

  windows() {
    // A copy, so that the caller's list stays as it was when windows open or close.
    return [...this.#windows];
  }

  /** Stays in `siteWindows` when it has closed. */
  createSiteWindow(options: SiteWindowOptions) {
    this.#lastId += 1;
    // The page takes `siteError` as it is now; setting it later affects only windows created
    // afterwards.
    const window = new FakeWindow(this.#lastId, options, new FakeSitePage(options, this.siteError));
    this.siteWindows.push(window);
    // Runs only after the caller has the window, who can therefore still listen for "closed". It
    // also keeps the rejection from counting as unhandled when nobody else looks at `opened`.
    window.page.opened.catch(() => window.destroy());
    return window;
  }

  /**
   * Arrow functions bound to `#channels`, which must therefore be initialised above this line.
   */
  readonly handle = this.#channels.handle;
  readonly onReport = this.#channels.onReport;

  /** A page's request. */
  invoke(channel: string, payload: unknown, pageId: number) {
    // Every call brings its own `answer`, so the same id 0 does for all of them. A channel without
    // a handler rejects with the message that `receive` composes.
    return new Promise<unknown>((resolve, reject) => {
      this.#channels.receive({ kind: "invoke", id: 0, channel, payload }, pageId, (answer) => {
        if (answer.kind === "reply") resolve(answer.payload);
        else if (answer.kind === "failure") reject(new Error(answer.message));
      });
    });
  }

  /** A page's report. */
  report(channel: string, payload: unknown, pageId: number) {
    // `receive` awaits nothing for a report, so the listeners have run when this returns.
    this.#channels.receive({ kind: "send", channel, payload }, pageId, () => {});
  }

  setApplicationMenu(menus: MenuItem[]) {
    this.applicationMenu = menus;
  }

  showBlockingMessageBox(box: MessageBox) {
    this.messageBoxes.push(box);
  }

  async showMessageBox(box: MessageBox & { button: string }) {
    // Shares the list with the blocking boxes; `button` tells the two apart.
    this.messageBoxes.push(box);
    return true;
  }

  async openExternal(url: string) {
    // A refused address is not recorded in `openedUrls`.
    if (this.openExternalError) throw this.openExternalError;
    this.openedUrls.push(url);
  }

  async openPath(path: string) {
    this.openedFiles.push(path);
    return true;
  }

  async showItemInFolder(path: string) {
    this.shownFiles.push(path);
  }

  cursorPosition() {
    return this.cursor;
  }

  primaryDisplay() {
    return { workArea: { x: 0, y: 0, width: 1920, height: 1080 }, scaleFactor: 1 };
  }

  showCard(card: SystemCard) {
    // Stays pending until the test calls the card's `close` or the application clears the cards.
    return new Promise<boolean>((resolve) => {
      const close = (isClicked: boolean) => {
        // Found by its `close` function, which is unique to each card, so two cards with equal
        // texts stay apart.
        this.cards = this.cards.filter((other) => other.close !== close);
        resolve(isClicked);
      };
      this.cards.push({ ...card, close });
    });
  }

  clearCards() {
    // Each `close` puts a new array in place of `cards`, so this loop goes on undisturbed over the
    // old one.
    for (const { close } of this.cards) close(false);
  }

  async setBadge(badge: { count: number; overlayDataUrl: string | null; description: string }) {
    this.badge = badge;
    return true;
  }

  writeShortcutFile(path: string, link: { target: string; description: string }) {
    this.shortcutFiles[path] = link;
  }
}

type WindowState = "normal" | "maximized" | "minimized";

export class FakeWindow<Page = FakeAppPage> implements DesktopWindow {
  readonly id: number;
  readonly options: WindowOptions;
  readonly page: Page;
  readonly #events = new Events<WindowEvents>();
  #isDestroyed = false;
  #isFullScreen = false;

  /** What the user and the window manager did. */
  frame: Bounds;
  state: WindowState = "normal";
  isShown = true;
  hasFocus = false;
  refusesToClose = false;

  constructor(id: number, options: WindowOptions, page: Page) {
    this.id = id;
    this.options = options;
    this.page = page;
    // A window without a place starts at (0, 0), where no desktop would choose for it.
    this.frame = { x: options.x ?? 0, y: options.y ?? 0, width: options.width, height: options.height };
  }

  on<Name extends keyof WindowEvents>(name: Name, listener: (event: WindowEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  emit<Name extends keyof WindowEvents>(name: Name, event: WindowEvents[Name]) {
    this.#events.emit(name, event);
  }

  isDestroyed() {
    return this.#isDestroyed;
  }

  bounds() {
    return this.frame;
  }

  normalBounds() {
    // The same as `bounds`, because maximising changes only `state` and leaves the frame alone.
    return this.frame;
  }

  isMaximized() {
    return this.state === "maximized";
  }

  isMinimized() {
    return this.state === "minimized";
  }

  isVisible() {
    return this.isShown;
  }

  isFocused() {
    return this.hasFocus;
  }

  isFullScreen() {
    return this.#isFullScreen;
  }

  maximize() {
    this.state = "maximized";
    this.emit("maximized", undefined);
  }

  restore() {
    // Emits nothing; a test that needs "unmaximized" emits it itself.
    this.state = "normal";
  }

  show() {
    this.isShown = true;
  }

  focus() {
    // Other windows keep their `hasFocus`.
    this.hasFocus = true;
    this.emit("focused", undefined);
  }

  raise() {}

  setFullScreen(on: boolean) {
    // Only a real change is told, so a repeated call brings no second event.
    if (on === this.#isFullScreen) return;
    this.#isFullScreen = on;
    this.emit("full-screen-changed", { on });
  }

  permitsClose({ isQuit = false } = {}) {
    return this.#events.permits("close-requested", (prevent) => ({ prevent, isQuit }));
  }

  close() {
    // The listeners are asked first, so they hear of the attempt even when `refusesToClose` then
    // keeps the window.
    if (this.permitsClose() && !this.refusesToClose) this.destroy();
  }

  destroy() {
    if (this.#isDestroyed) return;
    // Set before the event, so that listeners see the window as destroyed, and one that calls
    // `destroy` again causes no second "closed".
    this.#isDestroyed = true;
    this.emit("closed", undefined);
  }
}

export class FakeAppPage implements AppPage {
  readonly id: number;
  readonly #events = new Events<AppPageEvents>();

  /** What its user will choose. */
  chosenFiles: string[] | Error = [];

  /** What the application asked for. */
  readonly loads: { fragment: string; developmentAddress?: string }[] = [];
  readonly sent: { channel: string; payload: unknown }[] = [];
  readonly menus: MenuItem[][] = [];
  readonly fileDialogs: OpenFileOptions[] = [];
  reloads = 0;
  standIn = "";
  zoom = 1;

  constructor(id: number) {
    this.id = id;
  }

  on<Name extends keyof AppPageEvents>(name: Name, listener: (event: AppPageEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  emit<Name extends keyof AppPageEvents>(name: Name, event: AppPageEvents[Name]) {
    this.#events.emit(name, event);
  }

  /** The page starts to go to another address; answers whether it may. */
  navigate(url: string) {
    return this.#events.permits("navigation-started", (prevent) => ({ url, prevent }));
  }

  async load(page: { fragment: string; developmentAddress?: string }) {
    this.loads.push(page);
    // Comes before the promise of `load` resolves; listeners must be there before the call.
    this.emit("loaded", undefined);
  }

  reload({ standIn = "" } = {}) {
    this.standIn = standIn;
    if (standIn) return;
    this.reloads += 1;
    this.emit("loaded", undefined);
  }

  send<Event>(channel: EventChannel<Event>, event: NoInfer<Event>) {
    // Keeps the very object that was sent, so a later change to it shows here too.
    this.sent.push({ channel, payload: event });
  }

  setZoom(factor: number) {
    this.zoom = factor;
  }

  popUpMenu(items: MenuItem[]) {
    this.menus.push(items);
  }

  async openFileDialog(options: OpenFileOptions) {
    this.fileDialogs.push(options);
    // An Error in `chosenFiles` plays a dialog that fails; the request has been recorded by then.
    if (this.chosenFiles instanceof Error) throw this.chosenFiles;
    return this.chosenFiles;
  }
}

export class FakeSitePage implements SitePage {
  readonly #events = new Events<SitePageEvents>();
  readonly loads: string[] = [];
  /**
   * Only kept, never consulted here; a test calls `isAllowed` itself.
   */
  readonly permissions: SiteWindowOptions["permissions"];
  /** Plays the page to every script; it hangs when this throws. */
  evaluate: (script: string) => unknown = () => null;
  /** The question that waits; the test plays the user. */
  question: (SiteQuestion & PromiseWithResolvers<string>) | null = null;

  readonly opened: Promise<void>;

  constructor({ permissions }: SiteWindowOptions, error: Error | null) {
    this.permissions = permissions;
    // A rejected promise needs somebody to catch it within the same turn, which `createSiteWindow`
    // does. A test that builds the page by itself with an error has to do so too.
    this.opened = error ? Promise.reject(error) : Promise.resolve();
  }

  on<Name extends keyof SitePageEvents>(name: Name, listener: (event: SitePageEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  emit<Name extends keyof SitePageEvents>(name: Name, event: SitePageEvents[Name]) {
    this.#events.emit(name, event);
  }

  /** The page starts to go to another address; answers whether it may. */
  navigate(url: string) {
    return this.#events.permits("navigation-started", (prevent) => ({ url, prevent }));
  }

  async load(url: string) {
    // Where no browser can show the page, `load` fails with the same error and records nothing.
    // Otherwise the address appears only after this wait, so tests must await it.
    await this.opened;
    this.loads.push(url);
  }

  async run(script: string) {
    return this.evaluate(script);
  }

  async ask(question: SiteQuestion) {
    // Lets a page that hangs fail the question too, before `question` is set.
    this.evaluate("");
    // Puts `resolve` and `reject` beside the texts, so a test answers with
    // `question.resolve(...)`. The question stays here after its answer, until the next one
    // replaces it.
    this.question = { ...question, ...Promise.withResolvers<string>() };
    return this.question.promise;
  }
}
