import { isPushAboutOpenEntity } from "../../domain/utils/isPushAboutOpenEntity.ts";
import type { NotificationPayload } from "../../domain/utils/parsePushPayload.ts";
import { callDomain, shownGroup } from "../lib/desktopBridge.ts";
import type { OpenEntityReport } from "./tabsForPush.ts";

let openEntity: OpenEntityReport | null = null;
let isFocused = true;
let isStarted = false;

/** Keeps the domain layer told whether the user looks at this window, and at what. */
export function startPushUiContext() {
  if (isStarted) return;
  isStarted = true;
  const reportFocus = (focused: boolean) => {
    isFocused = focused;
    report();
  };
  window.addEventListener("focus", () => reportFocus(true));
  window.addEventListener("blur", () => reportFocus(false));
  reportFocus(document.hasFocus());
}

/** What the window shows now; null for nothing that a notification could be about. */
export function setPushUiEntity(kind: OpenEntityReport["kind"] | null, id: string | number | null) {
  openEntity = kind === null || id === null ? null : { kind, id: String(id) };
  report();
}

/** Whether the user has what the notification is about before his eyes. */
export function isLookedAt(payload: NotificationPayload) {
  const isOfOtherGroup = payload.group !== null && payload.group !== shownGroup();
  return isFocused && openEntity !== null && !isOfOtherGroup && isPushAboutOpenEntity(payload, openEntity);
}

function report() {
  const { kind = null, id = null } = openEntity ?? {};
  // Without this report a notification is merely shown once too often.
  callDomain("push.setUiContext", { kind, id, focused: isFocused }).catch(() => {});
}
