import { setTimeout as sleep } from "node:timers/promises";
import { type BrowserTab, evaluate, navigate } from "./BrowserTab.ts";
import type { SitePage, SitePageEvents, SiteQuestion } from "./DesktopShell.ts";
import type { DevToolsSession, EventParams } from "./DevToolsPipe.ts";
import { Events } from "./Events.ts";
import { endHangs } from "./endHangs.ts";
import type { DescribedMenu } from "./menuEntries.ts";
import type { SiteNotice } from "./page/watchSite.ts";
import { FRAME_SCRIPT, PAGE_BINDING, questionScript, SHELL_WORLD, siteScript } from "./pageScripts.ts";
import type { ShellWindow } from "./ShellWindow.ts";
import { logIntoProxy } from "./systemProxy.ts";
import { within } from "./within.ts";

type SiteServices = { menuBar: () => DescribedMenu; quit: () => void };

/** A page that takes longer for a simple script hangs. */
const ANSWER_LIMIT_MS = 1000;
/** A page that takes longer to tell whether a question is to be seen hides it. */
const LOOK_LIMIT_MS = 10_000;
/** So often it is looked whether the user can still answer a question. */
const LOOK_MS = 500;
/** Who wants to close the window so long after it has asked him means it. Before that he has only clicked twice. */
const DOUBT_MS = 2000;
/** Nobody wants two windows within this time. */
const PRESS_MS = 250;
const SILENCE = "The page does not answer";
/** Another load has come, or the browser itself asks the user for name and password. */
const GOES_ON = /^net::ERR_(ABORTED|INVALID_AUTH_CREDENTIALS)$/;

/** Somebody else's page in a window. It gets no bridge, and the main process alone decides when its window closes. */
export class ShellSitePage implements SitePage {
  readonly #events = new Events<SitePageEvents>();
  readonly #window: ShellWindow<ShellSitePage>;
  readonly #services: SiteServices;
  readonly opened: Promise<BrowserTab>;
  /** The last press has opened a window. */
  #hasServed = false;
  /** Our question lies over the page. */
  #isAsking = false;
  /** How the server has answered the last request for the page: it may be too busy to say so itself. */
  #status = 0;

  constructor(window: ShellWindow<ShellSitePage>, opening: Promise<BrowserTab>, services: SiteServices) {
    this.#window = window;
    this.#services = services;
    this.opened = opening;
    opening.then(
      (tab) => this.#watch(tab),
      () => {},
    );
  }

  on<Name extends keyof SitePageEvents>(name: Name, listener: (event: SitePageEvents[Name]) => void) {
    return this.#events.on(name, listener);
  }

  async load(url: string) {
    const tab = await this.opened;
    // While the browser asks the user something, the page goes nowhere.
    refuseDialog(tab.session);
    this.#status = 0;
    try {
      await navigate(tab, url);
    } catch (error) {
      if (!GOES_ON.test((error as Error).message)) throw error;
      return;
    }
    if (this.#status >= 500) throw new Error(`The server answers with ${this.#status}`);
  }

  async run(script: string, { limitMs = ANSWER_LIMIT_MS } = {}) {
    const { session } = await this.opened;
    return within(limitMs, evaluate(session, script), SILENCE);
  }

  async ask(question: SiteQuestion) {
    const tab = await this.opened;
    this.#isAsking = true;
    refuseDialog(tab.session);
    // The browser itself may cover the question, as with its choice of a screen, and a page can ask for that for ever.
    const { promise: insisted, reject: insist } = Promise.withResolvers<never>();
    let askedAt = Number.POSITIVE_INFINITY;
    const stopListening = this.#window.on("close-requested", () => {
      if (Date.now() - askedAt >= DOUBT_MS) insist(new Error("The user closes the window all the same"));
    });
    try {
      const contextId = await within(ANSWER_LIMIT_MS, shellWorldOf(tab), SILENCE);
      // One that was minimised comes back without the keys.
      this.#window.show();
      this.#window.focus();
      const answer = Promise.race([evaluate(tab.session, questionScript(question), contextId), insisted]);
      askedAt = Date.now();
      for (;;) {
        const given = await Promise.race([answer, sleep(LOOK_MS, null)]);
        if (given !== null) return String(given);
        const look = evaluate(tab.session, "canAnswer()", contextId);
        if (!(await within(LOOK_LIMIT_MS, look, SILENCE))) throw new Error("The page hides the question");
      }
    } finally {
      stopListening();
      this.#isAsking = false;
    }
  }

  #watch(tab: BrowserTab) {
    const { session, targetId } = tab;
    this.#askBeforeClosing(tab);
    const hangs = endHangs(tab);
    this.#watchFrames(session, tab);
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id === targetId) this.#events.emit("navigated", { url: frame.url, isNewDocument: true });
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === targetId) this.#events.emit("navigated", { url, isNewDocument: false });
    });
    session.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name !== PAGE_BINDING) return;
      const notice = JSON.parse(payload) as SiteNotice;
      if ("url" in notice) this.#permitsGoingTo(notice.url);
      else if ("isPrinting" in notice) hangs.notePrinting(notice.isPrinting);
      else this.#runMenuItem(notice.menuItem, session);
    });
    session.on("Fetch.requestPaused", (request) => this.#answerRequest(tab, request));
    session.post("Runtime.addBinding", { name: PAGE_BINDING, executionContextName: SHELL_WORLD });
    logIntoProxy(session);
    session.post("Fetch.enable", {
      patterns: [
        { urlPattern: "*", resourceType: "Document" },
        { urlPattern: "*", resourceType: "Document", requestStage: "Response" },
      ],
      handleAuthRequests: true,
    });
    session.post("Page.addScriptToEvaluateOnNewDocument", siteScript(this.#services.menuBar().entries));
  }

  #watchFrames(session: DevToolsSession, tab: BrowserTab) {
    session.on("Page.windowOpen", async ({ url, userGesture }) => {
      if (!userGesture || this.#hasServed) return;
      this.#hasServed = true;
      this.#events.emit("window-requested", { url });
      // The processes of a page tell each other late that a press has served, and each would use it again and again.
      await Promise.all([spendPress(tab).catch(() => {}), sleep(PRESS_MS)]);
      this.#hasServed = false;
    });
    session.post("Page.addScriptToEvaluateOnNewDocument", FRAME_SCRIPT);
    // Frames of other sites have processes of their own, and so do the frames in these.
    session.on("Target.attachedToTarget", ({ sessionId }) => {
      const frame = session.attached(sessionId);
      frame.post("Page.enable");
      this.#watchFrames(frame, tab);
    });
    session.post("Target.setAutoAttach", {
      autoAttach: true,
      flatten: true,
      waitForDebuggerOnStart: false,
      filter: [{ type: "iframe" }, { exclude: true }],
    });
  }

  #askBeforeClosing(tab: BrowserTab) {
    const { session, targetId } = tab;
    // The browser asks the same question before the window closes and before it leads the page elsewhere by itself,
    // as on the way back in the page's history. Only the latter is announced.
    let isStartedByPage = false;
    let unloads: "to go elsewhere" | "to load anew" | null = null;
    session.on("Page.frameRequestedNavigation", ({ frameId }) => {
      if (frameId === targetId) isStartedByPage = true;
    });
    session.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
      if (frameId !== targetId || /sameDocument/i.test(navigationType)) return;
      const isReload = navigationType.startsWith("reload");
      unloads = isStartedByPage ? null : isReload ? "to load anew" : "to go elsewhere";
      isStartedByPage = false;
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === targetId) unloads = null;
    });
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      // Whoever has hit F5 by mistake would lose the call and what he was writing: the browser asks him.
      if (type !== "beforeunload" || unloads === "to load anew") {
        unloads = null;
        // It would lie over the question, and the page stands still meanwhile.
        if (this.#isAsking) refuseDialog(session);
        return;
      }
      const accept = unloads !== null || this.#window.permitsClose();
      session.post("Page.handleJavaScriptDialog", { accept });
      if (!accept) this.#window.stayOpen();
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== targetId) return;
      // The old page is gone, and the new one may go on loading for ever.
      unloads = null;
      // Until the user has touched a page, the browser does not ask before its window closes.
      spendPress(tab, { isPretended: true }).catch(() => {});
    });
  }

  #answerRequest({ session, targetId }: BrowserTab, paused: EventParams<"Fetch.requestPaused">) {
    const { requestId, request, frameId, redirectedRequestId, responseStatusCode } = paused;
    if (frameId === targetId && responseStatusCode) this.#status = responseStatusCode;
    const isAnswered = responseStatusCode || paused.responseErrorReason;
    if (isAnswered || frameId !== targetId || redirectedRequestId || this.#permitsGoingTo(request.url))
      session.post("Fetch.continueRequest", { requestId });
    else session.post("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  }

  #runMenuItem(id: number, session: DevToolsSession) {
    const action = this.#services.menuBar().actions[id];
    if (!action) return;
    if ("run" in action) action.run();
    else if (action.role === "quit") this.#services.quit();
    else if (action.role === "full-screen") this.#window.setFullScreen(!this.#window.isFullScreen());
    else session.post("Page.reload", { ignoreCache: action.role === "reload-without-cache" });
  }

  #permitsGoingTo(url: string) {
    return this.#events.permits("navigation-started", (prevent) => ({ url, prevent }));
  }
}

/** Closes the page's own dialog, if there is one, as its user would who chooses nothing. */
function refuseDialog(session: DevToolsSession) {
  session.post("Page.handleJavaScriptDialog", { accept: false });
}

/** Among our own scripts, where the page's changes to what a browser offers have no effect. */
async function shellWorldOf({ session, targetId }: BrowserTab) {
  const world = { frameId: targetId, worldName: SHELL_WORLD };
  return (await session.call("Page.createIsolatedWorld", world)).executionContextId;
}

/**
 * No part of the page can open a window any more with the last press of a key or the mouse. After one that is only
 * pretended the page counts as touched, and has gained nothing else.
 */
async function spendPress(tab: BrowserTab, { isPretended = false } = {}) {
  // Whoever asks for the picker of a field has used up the press, and this field has none to show.
  const expression = 'document.createElement("input").showPicker()';
  const contextId = await shellWorldOf(tab);
  await tab.session.call("Runtime.evaluate", { expression, contextId, userGesture: isPretended });
}
