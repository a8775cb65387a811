import type { AnsweredBy, EventChannel, ReportChannel, Unchecked } from "./channelNames.ts";

/**
 * What the application asks of the desktop. The rest of the main process sees only these types and gets the
 * object as an argument, so that unit tests hand in a fake one.
 *
 * Coordinates are logical pixels of one screen space. Listeners are removed by the function that `on` returns.
 */
export type DesktopShell = {
  readonly process: ProcessFacts;
  readonly encryption: StringEncryption;
  readonly clipboard: Clipboard;

  /** The folders are known before the shell is ready; they are not created. */
  folder(name: FolderName): string;
  /** Answers at once, also before the shell is ready; may be asked again after a refusal. */
  requestSingleInstanceLock(): boolean;
  /** After a refusal: the computer where the application is open in another session of the user; null when it is this one. */
  openInOtherSession(): string | null;
  releaseSingleInstanceLock(): void;
  /** Makes the system start `command` with the link as one more argument; safe to repeat at every start. */
  registerUrlScheme(scheme: string, command: { executable: string; args: string[] }): void;

  /** Starts the browser process; resolves once windows can be created. */
  whenReady(): Promise<void>;
  on<Name extends keyof ShellEvents>(name: Name, listener: (event: ShellEvents[Name]) => void): () => void;

  /** Asks every window to close; any of them, and any listener of "quit-started", may refuse. */
  quit(): void;
  /** Ends the process at once, without asking windows or listeners. */
  exit(code: number): never;

  createWindow(options: WindowOptions): AppWindow;
  /** Every window with a page of the application that is still there, oldest first. */
  windows(): AppWindow[];
  /**
   * A window for somebody else's page. Such pages share a browser of their own, which knows nothing of the
   * application's and forgets everything with its last window.
   */
  createSiteWindow(options: SiteWindowOptions): SiteWindow;

  /**
   * The screens and windows that a site could be shown, with pictures of about that size. Null where the browser asks
   * the user itself what he shares.
   */
  readonly captureSources:
    | ((thumbnail: { width: number; height: number }) => Promise<CaptureSource[]>)
    | null;

  /** One handler per channel. The page id comes from the transport, never from the message. */
  handle<Handler>(channel: string & AnsweredBy<Handler>, handler: NoInfer<Handler>): void;
  /** Reports of the pages, in the order in which each page sent them. */
  onReport<Report>(
    channel: ReportChannel<Report>,
    listener: (report: Unchecked<Report>, pageId: number) => void,
  ): void;

  setApplicationMenu(menus: MenuItem[]): void;
  /** Shows a box with one button and returns when it is closed; works before the shell is ready. */
  showBlockingMessageBox(box: MessageBox): void;
  /** Tells whether the user has pressed the button, and not closed the box in another way. */
  showMessageBox(box: MessageBox & { button: string }): Promise<boolean>;

  /** Hands an http or https address to the system's browser; rejects when the system refuses. */
  openExternal(url: string): Promise<void>;
  /**
   * Opens a file with the program that the system has for its kind; rejects with a reason in Russian. False when the system
   * has not said within a moment whether it does: some answer only when that program ends.
   */
  openPath(path: string): Promise<boolean>;
  /** Shows a file selected in the system's file manager. */
  showItemInFolder(path: string): Promise<void>;
  /** Where the pointer was last seen over a window of the application; (0, 0) before that. */
  cursorPosition(): Point;
  primaryDisplay(): Display;
  /** Tells whether the user has clicked the card, once it is gone. Fails where the system has no cards. */
  showCard(card: SystemCard): Promise<boolean>;
  /** Takes away every card that is still to be seen. */
  clearCards(): void;
  /** Whether the desktop took the number; 0 clears it. */
  setBadge(badge: { count: number; overlayDataUrl: string | null; description: string }): Promise<boolean>;

  /** Windows only; elsewhere null. */
  readonly loginItem: { get(): { openAtLogin: boolean }; set(item: { openAtLogin: boolean }): void } | null;
  /** Writes a Windows shortcut over an existing one; throws when the system refuses. */
  writeShortcutFile(path: string, link: { target: string; description: string }): void;
};

export type ProcessFacts = {
  readonly commandLine: readonly string[];
  readonly appVersion: string;
  readonly isInstalled: boolean;
  readonly platform: NodeJS.Platform;
  readonly executable: string;
  readonly applicationFolder: string;
  readonly resourcesFolder: string;
  /** Version texts by component name; "chromium" is known once the desktop is ready. */
  readonly versions: Readonly<Record<string, string>>;
};

export type FolderName = "userData" | "documents" | "downloads" | "temp" | "desktop" | "appData" | "home";

/** Texts become readable only for this user on this computer. */
export type StringEncryption = {
  isAvailable(): boolean;
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
  /** Whether the text should be encrypted anew, because others may know the key that it has. */
  isOutdated(bytes: Uint8Array): boolean;
};

export type Clipboard = { writeText(text: string): Promise<void>; readText(): Promise<string> };

export type Point = { x: number; y: number };
export type Bounds = { x: number; y: number; width: number; height: number };

/** The work area is the display without panels and docks. */
export type Display = { workArea: Bounds; scaleFactor: number };

/** Calling `prevent` during the event stops what was about to happen. */
export type Preventable = { prevent(): void };

export type ShellEvents = {
  /** Whole command line of a later start of the application. */
  "second-start": readonly string[];
  "all-windows-closed": undefined;
  /** The macOS dock asks for the application again. */
  reopen: undefined;
  /** The computer has slept: connections may be dead, and timers have stood still. */
  woken: undefined;
  "window-focused": AppWindow;
  "window-closed": AppWindow;
  /** Comes for every road to a quit, and can come again after a refusal. */
  "quit-started": Preventable;
  /** A window refused to close, so the application goes on. */
  "quit-called-off": undefined;
  /** All windows are gone; listeners still run to their end. */
  "quit-ended": undefined;
  /**
   * The browser process ended by itself. Its windows open anew; when it keeps ending, or the user's session is over,
   * they close next, so the application quits in order.
   */
  "browser-lost": { reason: string };
};

export type WindowOptions = {
  /** Without a place the desktop chooses one. */
  x?: number;
  y?: number;
  width: number;
  height: number;
  /** A window that its user makes smaller grows back. */
  minSize?: { width: number; height: number };
  title: string;
};

export type SiteWindowOptions = WindowOptions & {
  /** Else the page names the window, as soon as it has a name. */
  keepsTitle: boolean;
  /**
   * While the window is there, pages of exactly this origin may use what the rule allows, without a question to the
   * user. No other page gets any of it.
   */
  permissions?: { origin: string; isAllowed: (name: SitePermission) => boolean };
};

export type SitePermission = "media" | "geolocation" | "notifications" | "midi" | "clipboard-read";

/** A window, whatever it shows. */
export type DesktopWindow = {
  readonly id: number;
  isDestroyed(): boolean;

  /** Outer frame; of a minimised window the bounds that it returns to. */
  bounds(): Bounds;
  /** The bounds that a maximised window returns to. */
  normalBounds(): Bounds;
  isMaximized(): boolean;
  isMinimized(): boolean;
  isVisible(): boolean;
  isFocused(): boolean;
  isFullScreen(): boolean;
  maximize(): void;
  restore(): void;
  show(): void;
  focus(): void;
  /** Brings the window above the others where the desktop allows it. */
  raise(): void;
  setFullScreen(on: boolean): void;
  /** The window may stay: a page of the application is asked first, in other windows the main process. */
  close(): void;
  destroy(): void;

  on<Name extends keyof WindowEvents>(name: Name, listener: (event: WindowEvents[Name]) => void): () => void;
};

export type WindowEvents = {
  resized: undefined;
  moved: undefined;
  maximized: undefined;
  unmaximized: undefined;
  focused: undefined;
  "full-screen-changed": { on: boolean };
  /** Somebody wants to close a window that shows a site. After a refusal nothing is left of a quit. */
  "close-requested": Preventable & { isQuit: boolean };
  "close-refused": undefined;
  /** Once for every way to close; the page is already gone. */
  closed: undefined;
};

export type AppWindow = DesktopWindow & { readonly page: AppPage };

/** The application's own page in a window. */
export type AppPage = {
  /** Survives reloads and is unique over all pages of the application. */
  readonly id: number;
  /**
   * Loads the window UI with a fragment ("" for none), or a development address instead of the built page. Once in
   * the life of a window.
   */
  load(page: { fragment: string; developmentAddress?: string }): Promise<void>;
  /** With a stand-in, that file of the pages is shown until the next reload, and does not count as loaded. */
  reload(options?: { ignoreCache?: boolean; standIn?: string }): void;
  /** Keeps the order of each channel; a page that is gone is passed over in silence. */
  send<Event>(channel: EventChannel<Event>, event: NoInfer<Event>): void;
  /** 1 is 100 %. */
  setZoom(factor: number): void;
  /** Opens a menu at the pointer. */
  popUpMenu(items: MenuItem[]): void;
  /** The window waits until the user has chosen; no path means that he chose none. */
  openFileDialog(options: OpenFileOptions): Promise<string[]>;

  on<Name extends keyof AppPageEvents>(
    name: Name,
    listener: (event: AppPageEvents[Name]) => void,
  ): () => void;
};

export type AppPageEvents = {
  loaded: undefined;
  gone: { reason: string; exitCode: number };
  /** The page, not the main process, is about to go to another address. */
  "navigation-started": Preventable & { url: string };
  /** The page asked for another window; it never gets one. */
  "window-requested": { url: string };
  "context-menu": ContextMenuTarget;
};

export type SiteWindow = DesktopWindow & { readonly page: SitePage };

/** Somebody else's page. It has no way to the main process. */
export type SitePage = {
  /** Fails when no browser can show the page. */
  readonly opened: Promise<unknown>;
  /**
   * Fails also for a file, which the browser saves without showing it (a "FileAddress"), and when the server answers that
   * it is out of order. A load that another one replaces is no failure, nor is one that waits for the user's password.
   */
  load(url: string): Promise<void>;
  /** The value of a script among those of the page. Fails when the page does not answer in time. */
  run(script: string, options?: { limitMs?: number }): Promise<unknown>;
  /**
   * Lays a question over the page, where it is out of its reach, and gives the answer; an empty one when the user
   * chooses none. Fails when the question cannot be shown, or goes together with the page, and when somebody wants to
   * close the window two seconds after it has come or later.
   */
  ask(question: SiteQuestion): Promise<string>;

  on<Name extends keyof SitePageEvents>(
    name: Name,
    listener: (event: SitePageEvents[Name]) => void,
  ): () => void;
};

export type SitePageEvents = {
  /**
   * The user has pressed a key or the mouse, and the page asked for another window within some seconds. It never gets one
   * of its own making.
   */
  "window-requested": { url: string };
  /**
   * The page is about to go to another address. Where its server sends it on from there shows only when it has
   * arrived. Addresses for other programs lead nowhere, prevented or not, and are told only while the window has the
   * focus.
   */
  "navigation-started": Preventable & { url: string };
  /** Also comes when only the address has changed, and not the document. */
  navigated: { url: string; isNewDocument: boolean };
  /** The page wants to see a screen or a window; only where `captureSources` can list them. */
  "capture-requested": { answer: (granted: { video: CaptureSource } | null) => void };
};

/** The id tells the kind: "screen:" or "window:" and what the desktop calls it. The picture is a PNG, or empty. */
export type CaptureSource = { id: string; name: string; thumbnailUrl: string };

/** Texts and how they look: `style` is for an element `main` with `h1`, `p` and the buttons in a `footer`. */
export type SiteQuestion = {
  style: string;
  title: string;
  subtitle: string;
  buttons: { label: string; answer: string; primary?: boolean }[];
};

export type ContextMenuTarget = {
  isEditable: boolean;
  canCut: boolean;
  canCopy: boolean;
  canPaste: boolean;
  canSelectAll: boolean;
};

/** A standard action of the focused page or window, with the system's own shortcut. */
export type MenuRole =
  | "quit"
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "select-all"
  | "reload"
  | "reload-without-cache"
  | "zoom-reset"
  | "zoom-in"
  | "zoom-out"
  | "full-screen";

export type MenuItem =
  | { type: "separator" }
  | { label: string; items: MenuItem[] }
  | { label: string; role: MenuRole; isEnabled?: boolean }
  | { label: string; run: () => void; isEnabled?: boolean };

/** A notification in a corner of the screen, in plain text. */
export type SystemCard = { title: string; body: string; isUrgent: boolean; isSilent: boolean };

export type MessageBox = {
  title: string;
  message: string;
  detail: string;
  /** The user may be typing as it comes, and the next blank must not press its button. */
  isUnasked?: boolean;
};

export type OpenFileOptions = {
  title: string;
  folder?: string;
  /** The first filter is selected at the start. */
  filters: { name: string; extensions: string[] }[];
};
