/*
 * Answers a page's request to capture the screen with one source, or with null when there is none.
 * On a Wayland session the user confirms what the system's chooser gave; elsewhere he picks from a
 * list. Both ways wait on a window of the same kind, where a link beginning with share- is the
 * answer and closing means null. One flag per created function, shared by its requests, keeps a
 * second choice from starting.
 */
import type { CaptureSource, DesktopShell, DesktopWindow, SitePageEvents } from "../desktop/DesktopShell.ts";
import { within } from "../desktop/within.ts";
import { pageUrl } from "./roomPages.ts";
import {
  addThumbnails,
  buildShareItems,
  kindLabelOf,
  sharePickerErrorHtml,
  sharePickerHtml,
  sharePickerLoadingHtml,
  waylandConfirmHtml,
} from "./sharePages.ts";

type Answer = SitePageEvents["capture-requested"]["answer"];
type ListSources = NonNullable<DesktopShell["captureSources"]>;

const PICKER = { title: "Что показать?", width: 640, height: 540, minSize: { width: 500, height: 360 } };
const CONFIRMATION = { title: "Проверка перед показом", width: 560, height: 500 };
const PICKER_THUMBNAIL = { width: 384, height: 216 };
const CONFIRMATION_THUMBNAIL = { width: 640, height: 360 };
const LIST_LIMIT_MS = 15_000;

/** Lets whoever is in a room choose what its pages may see of the computer: one choice at a time. */
export function createScreenShare(shell: DesktopShell) {
  let isChoosing = false;

  return async function runShare(requester: DesktopWindow, answer: Answer) {
    const { captureSources } = shell;
    // A request that comes during a choice is refused at once, not queued.
    if (isChoosing || !captureSources) {
      answer(null);
      return;
    }
    isChoosing = true;
    const choose = isWaylandCapture() ? confirmSystemChoice : pickSource;
    // A failure turns into null here, so the flag is cleared and the page gets its answer in
    // either case.
    const source = await choose(shell, requester, captureSources).catch((error: Error) => {
      console.error("[conf-room] share:", error.message);
      return null;
    });
    isChoosing = false;
    answer(source && { video: source });
  };
}

/** There the system has a chooser of its own, and tells only what the user took. */
export function isWaylandCapture(env = process.env, args: readonly string[] = process.argv) {
  const isX11Client = args.some((arg) => arg.startsWith("--ozone-platform=x11"));
  // An application told to run on X11 counts as an X11 one even in a Wayland session, so it gets
  // the picker.
  return process.platform === "linux" && Boolean(env.WAYLAND_DISPLAY) && !isX11Client;
}

async function pickSource(shell: DesktopShell, requester: DesktopWindow, list: ListSources) {
  const picker = openShareWindow(shell, requester, PICKER);
  picker.show(sharePickerLoadingHtml());
  let sources: CaptureSource[] = [];
  // Not awaited, so the user can close the loading page before the list comes or the limit runs
  // out.
  within(LIST_LIMIT_MS, list(PICKER_THUMBNAIL), "система не отдала список экранов и окон").then(
    (found) => {
      sources = found;
      const items = addThumbnails(buildShareItems(sources), sources);
      picker.show(
        items.length > 0 ? sharePickerHtml(items) : sharePickerErrorHtml("источники захвата не найдены"),
      );
    },
    // The page stays until the user has read why he cannot share.
    (error: Error) => {
      const reason = error.message || "ошибка списка источников";
      console.warn("[conf-room] getSources:", reason);
      picker.show(sharePickerErrorHtml(reason));
    },
  );
  const link = await picker.answer;
  picker.close();
  // Only a listed id counts: for screen:0:0 the link must be share-pick:screen%3A0%3A0. A closed
  // window gives null, which matches nothing.
  return sources.find(({ id }) => link === `share-pick:${encodeURIComponent(id)}`) ?? null;
}

async function confirmSystemChoice(shell: DesktopShell, requester: DesktopWindow, list: ListSources) {
  // A retry lists the sources anew; any other answer ends the loop.
  while (!requester.isDestroyed()) {
    const [source] = await list(CONFIRMATION_THUMBNAIL).catch((error: Error) => {
      console.warn("[conf-room] wayland getSources:", error.message);
      return [];
    });
    const [item] = buildShareItems(source ? [source] : []);
    // The requester may have closed while the list was awaited, and a confirmation must not open
    // for it then.
    if (!source || !item || requester.isDestroyed()) return null;
    const confirmation = openShareWindow(shell, requester, CONFIRMATION);
    confirmation.show(waylandConfirmHtml(source.thumbnailUrl, item.full, kindLabelOf(item)));
    const link = await confirmation.answer;
    confirmation.close();
    if (link === "share-ok:1") return source;
    if (link !== "share-retry:1") return null;
  }
  return null;
}

/** A window whose links are answers. It closes with the one that it was opened for. */
function openShareWindow(
  shell: DesktopShell,
  requester: DesktopWindow,
  options: Omit<Parameters<DesktopShell["createSiteWindow"]>[0], "keepsTitle">,
) {
  const { promise: answer, resolve } = Promise.withResolvers<string | null>();
  const window = shell.createSiteWindow({ ...options, keepsTitle: true });
  const stopWaiting = requester.on("closed", () => window.destroy());
  // A promise settles once, so closing after an answer does not replace it with null.
  window.on("closed", () => {
    stopWaiting();
    resolve(null);
  });
  window.page.on("navigation-started", ({ url, prevent }) => {
    // Links here only carry answers, so the window never follows one.
    prevent();
    if (url.startsWith("share-")) resolve(url);
  });
  return {
    answer,
    show(html: string) {
      window.page.load(pageUrl(html)).catch(() => resolve(null));
    },
    close: () => window.destroy(),
  };
}
