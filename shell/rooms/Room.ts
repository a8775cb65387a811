import type { DesktopShell, DesktopWindow, SiteWindow } from "../desktop/DesktopShell.ts";
import { raise } from "../windows/WindowRegistry.ts";
import { createScreenShare } from "./createScreenShare.ts";
import { openBreakoutRoom } from "./openBreakoutRoom.ts";
import { openRoomWindow } from "./openRoomWindow.ts";
import { computeRoomBounds, computeRoomFullBounds } from "./roomGeometry.ts";
import {
  DIALOG_ANSWER_JS,
  ENDED_AUTO_MS,
  endedNoticeUrl,
  LEAVE_DIALOG,
  type Notice,
  ROOM_NOTICE_MS,
  roomNoticeUrl,
  UNOPENED_NOTICE_MS,
} from "./roomPages.ts";
import { hostOf, isRoomExitNavigation, isRoomPopupUrl } from "./roomRules.ts";
import { ROOM_LEAVE_SIGNAL, roomLeaveHookJs, roomOverProbeJs } from "./roomScripts.ts";

/** The user left, somebody else ended the meeting, or the application closed the room. */
export type CloseReason = "exit" | "ended" | "closed";

type Options = {
  shell: DesktopShell;
  url: string;
  title: string | null;
  /** Brings the window forward that the room was opened from. */
  showOpener: () => void;
  /** Whether the user works in another meeting; asked while this one has not the focus. */
  isInOtherRoom: () => boolean;
  /**
   * Unless the user `comesBack` from the window, he works elsewhere and is to stay there. The application was told to
   * quit when it was `isQuitting`, and the user agreed to leave for that.
   */
  onClosed: (end: { reason: CloseReason; comesBack: boolean; isQuitting: boolean }) => void;
};

/** After a navigation the page is looked at in quick succession, since it may have led to the end of the meeting. */
const QUICK_PROBES = 6;
const QUICK_PROBE_MS = 700;
const PROBE_MS = 5000;

/**
 * A conference that the user has joined, in a window of its own. The page is that of the conference server and knows
 * nothing of the application, which only sees where the page goes and what it shows.
 */
export class Room {
  readonly #options: Options;
  readonly #window: SiteWindow;
  readonly #roomHost: string | null;
  readonly #runShare: ReturnType<typeof createScreenShare>;
  readonly #breakoutChildren = new Set<DesktopWindow>();
  /** The room is about to close, and nothing is asked any more. */
  #closedNotified = false;
  #closeReason: CloseReason = "closed";
  /** By his own wish, or because the meeting let go of him while he was in it. */
  #hasLeft = false;
  #comesBack: boolean | undefined;
  #leaveAsking = false;
  /** A quit waits for the user to leave … */
  #quitWaits = false;
  /** … and he has agreed to. */
  #isQuitting = false;
  #exitBurst = 0;
  #exitWatchTimer: NodeJS.Timeout | undefined;

  constructor(options: Options) {
    const { shell, url, title } = options;
    this.#options = options;
    this.#roomHost = hostOf(url);
    this.#runShare = createScreenShare(shell);
    const { workArea, scaleFactor } = shell.primaryDisplay();
    const { width, height, minWidth, minHeight } = computeRoomBounds(workArea, scaleFactor);
    this.#window = openRoomWindow(shell, {
      url,
      ...computeRoomFullBounds(workArea, scaleFactor),
      width,
      height,
      minSize: { width: minWidth, height: minHeight },
      title: title ? `Видеоконференция — ${title}` : "Видеоконференция",
      keepsTitle: true,
      onFailure: (notice) => this.#closeUnopened(notice),
    });
    this.#watch(this.#window);
    this.#exitWatchTimer = setTimeout(() => this.#watchRoomOver(), PROBE_MS);
  }

  get window(): DesktopWindow {
    return this.#window;
  }

  /** Fails when there is no browser for the room. */
  get opened() {
    return this.#window.page.opened;
  }

  /** Also false while the window only says that it closes; whoever enters again gets another one. */
  get isLive() {
    return !this.#closedNotified;
  }

  /** Also in a breakout room, which closes with it. */
  hasUser() {
    return [this.#window, ...this.#breakoutChildren].some((window) => window.isFocused());
  }

  /** Closes the room without a question, and says why if there is a reason to tell. */
  close(notice: Notice | null) {
    this.#closedNotified = true;
    if (notice) this.#closeAfter(notice);
    else this.#destroy();
  }

  #watch(window: SiteWindow) {
    const { page } = window;
    window.on("closed", () => this.#tearDown());
    window.on("close-requested", ({ prevent, isQuit }) => {
      if (this.#closedNotified) return;
      prevent();
      if (isQuit) {
        this.#quitWaits = true;
        raise(window);
      }
      this.#askLeaveOnce();
    });
    page.on("window-requested", ({ url }) => {
      if (!this.#openOutside(url) && isRoomPopupUrl(url)) this.#openBreakoutRoom(url);
    });
    page.on("capture-requested", ({ answer }) => this.#runShare(window, answer));
    page.on("navigation-started", ({ url, prevent }) => {
      if (url.startsWith(ROOM_LEAVE_SIGNAL)) this.#askLeaveOnce();
      else if (isRoomExitNavigation(this.#roomHost, url)) {
        prevent();
        this.#closeAsExit();
      }
    });
    page.on("navigated", ({ url, isNewDocument }) => {
      if (isRoomExitNavigation(this.#roomHost, url)) this.#closeAsExit();
      if (this.#closedNotified) return;
      // A question goes with the page that it lies over, and the next one may say only later that the meeting has ended.
      if (isNewDocument) this.#quitWaits = false;
      // Without it the window's own button and the look at the page remain.
      if (isNewDocument) page.run(roomLeaveHookJs()).catch(() => {});
      this.#exitBurst = QUICK_PROBES;
      this.#watchRoomOver();
    });
  }

  async #askLeaveOnce() {
    if (this.#closedNotified || this.#leaveAsking) return;
    this.#leaveAsking = true;
    // Who cannot be asked leaves, as he wanted.
    const answer = await this.#window.page.ask(LEAVE_DIALOG).catch(async () => {
      // The question also goes with a page that leaves because the meeting is over.
      await this.#watchRoomOver();
      return "leave";
    });
    this.#leaveAsking = false;
    if (this.#closedNotified) return;
    this.#hasLeft = answer === "leave";
    this.#isQuitting = this.#hasLeft && this.#quitWaits;
    this.#quitWaits = false;
    if (this.#hasLeft) this.#closeAsExit();
  }

  async #watchRoomOver() {
    if (this.#closedNotified) return;
    const verdict = await this.#window.page.run(roomOverProbeJs()).catch(() => null);
    if (verdict === "exit") this.#closeAsExit();
    if (verdict === "ended") this.#finishEnded();
    if (this.#closedNotified) return;
    clearTimeout(this.#exitWatchTimer);
    this.#exitWatchTimer = setTimeout(
      () => this.#watchRoomOver(),
      this.#exitBurst > 0 ? QUICK_PROBE_MS : PROBE_MS,
    );
    this.#exitBurst = Math.max(0, this.#exitBurst - 1);
  }

  #closeAsExit() {
    if (this.#closedNotified) return;
    this.#closedNotified = true;
    this.#closeReason = "exit";
    if (this.#isQuitting) {
      this.#destroy();
      return;
    }
    this.#hasLeft ||= this.hasUser();
    if (!this.#hasLeft) {
      // The browser brings forward each window whose page it is told to load, so this one is left as it is.
      setTimeout(() => this.#destroy(), ROOM_NOTICE_MS);
      return;
    }
    // As long as the application has the focus through this window, the desktop lets it pass to another one. Who has it
    // elsewhere may be in the next meeting.
    if (this.#window.isFocused()) this.#options.showOpener();
    this.#closeAfter({ title: "Вы вышли из видеоконференции", subtitle: "Возвращаем вас в приложение…" });
  }

  #finishEnded() {
    if (this.#closedNotified) return;
    this.#closedNotified = true;
    this.#closeReason = "ended";
    setTimeout(() => this.#destroy(), ENDED_AUTO_MS);
    // The page itself says that the meeting is over. One of ours would take the keyboard from whoever works elsewhere.
    if (!this.hasUser()) return;
    this.#waitForEndedAnswer().then(
      () => this.#destroy(),
      // Then the time ends it.
      () => {},
    );
  }

  /** The page of the meeting goes, and camera and microphone with it. */
  async #waitForEndedAnswer() {
    const { page } = this.#window;
    await page.load(endedNoticeUrl());
    await page.run(DIALOG_ANSWER_JS, { limitMs: ENDED_AUTO_MS });
  }

  /** A window that only comes and goes would leave the user without a word. */
  #closeUnopened(notice: Notice) {
    if (this.#closedNotified) return;
    this.#closedNotified = true;
    this.#closeAfter(notice, UNOPENED_NOTICE_MS);
  }

  #closeAfter({ title, subtitle }: Notice, noticeMs = ROOM_NOTICE_MS) {
    // A page that hangs keeps the notice away, and its window closes all the same.
    this.#window.page.load(roomNoticeUrl(title, subtitle)).catch(() => {});
    setTimeout(() => this.#destroy(), noticeMs);
  }

  /** Opens a link in the user's own browser when it leads out of the conference; answers whether it does. */
  #openOutside(url: string) {
    const isOutside = isRoomPopupUrl(url) && isRoomExitNavigation(this.#roomHost, url);
    if (isOutside) {
      this.#options.shell
        .openExternal(url)
        .catch((error: Error) => console.error("[conf-room] openExternal:", error.message));
    }
    return isOutside;
  }

  #openBreakoutRoom(url: string) {
    const { shell, title } = this.#options;
    const child = openBreakoutRoom(shell, url, { title: title ?? "Видеоконференция" });
    this.#breakoutChildren.add(child);
    // Breakout rooms have none of their own.
    child.page.on("window-requested", (link) => this.#openOutside(link.url));
    child.on("closed", () => this.#breakoutChildren.delete(child));
    child.page.on("capture-requested", ({ answer }) => this.#runShare(child, answer));
  }

  #destroy() {
    this.#comesBack = this.hasUser() || (this.#hasLeft && !this.#options.isInOtherRoom());
    this.#window.destroy();
  }

  #tearDown() {
    this.#closedNotified = true;
    // The user has closed it himself, or its browser has ended, wherever he was.
    this.#comesBack ??= this.hasUser();
    clearTimeout(this.#exitWatchTimer);
    for (const child of this.#breakoutChildren) child.destroy();
    this.#options.onClosed({
      reason: this.#closeReason,
      comesBack: this.#comesBack,
      isQuitting: this.#isQuitting,
    });
  }
}
