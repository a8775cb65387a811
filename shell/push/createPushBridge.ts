import { randomUUID } from "node:crypto";
import type { NotificationCard } from "../../src/domain/services/push/IncomingPushes.ts";
import type { PushTransport } from "../../src/domain/services/push/PushSubscriptions.ts";
import { isLinkIntoGroups } from "../../src/domain/utils/deeplinkFromPayload.ts";
import { errorMessage } from "../../src/domain/utils/errorMessage.ts";
import type { dispatch } from "../../src/main-domain/dispatch.ts";
import { CHANNELS } from "../bridge/channels.ts";
import type { DesktopShell } from "../desktop/DesktopShell.ts";
import { showMainWindow } from "../startup/singleInstance.ts";
import type { WindowRegistry } from "../windows/WindowRegistry.ts";
import { type PushServerMessage, PushSocket } from "./PushSocket.ts";

/** Urgent ones pass the system's "do not disturb". */
const URGENT_PRIORITY = 4;

/** Brings the notifications to the domain layer, and what it decides to the user. */
export function createPushBridge(
  shell: DesktopShell,
  windows: WindowRegistry,
  send: typeof dispatch,
  isInConference: () => boolean,
): PushTransport {
  const socket = new PushSocket({
    onPayload: takeMessage,
    // Without it the message merely comes again.
    onMsgId: (id) => void send("push.rememberMsgId", { id }).catch(() => {}),
  });

  async function takeMessage({ text, id, subject }: PushServerMessage) {
    try {
      const decision = await send("push.handleIncoming", { body: text, id, subject });
      // It will come again, and is told of then.
      if (decision.lost) return false;
      if (decision.show && decision.recorded) void showNotification(decision.notification);
      const page = windows.mainWindow?.page;
      page?.send(CHANNELS.pushEvent, {
        kind: "message",
        body: text,
        id,
        subject: subject || null,
        isInConference: isInConference(),
      });
      if (decision.recorded) page?.send(CHANNELS.pushEvent, { kind: "recorded", id });
      return true;
    } catch (error) {
      console.warn("[push] handleIncoming failed:", errorMessage(error));
      return false;
    }
  }

  async function showNotification({ rowId, title, body, priority, silent, deeplinkUrl }: NotificationCard) {
    try {
      const isUrgent = priority >= URGENT_PRIORITY;
      const isClicked = await shell.showCard({ title, body, isUrgent, isSilent: silent });
      if (!isClicked) return;
      // Otherwise it merely goes on counting.
      markRead(rowId).catch(() => {});
      showMainWindow(shell, windows, await keepIntoGroups(deeplinkUrl));
    } catch (error) {
      console.log("[push-bridge] notifications not supported on this platform:", errorMessage(error));
    }
  }

  async function markRead(id: number | null) {
    await send("push.notificationMarkRead", { id });
    windows.mainWindow?.page.send(CHANNELS.pushEvent, { kind: "recorded", id: null });
  }

  /** A group can be forgotten while the card stands. */
  async function keepIntoGroups(link: string | null) {
    if (!link) return null;
    const { groups } = await send("authStatus", {});
    return isLinkIntoGroups(link, groups) ? link : null;
  }

  shell.on("window-focused", (window) => {
    if (window === windows.mainWindow) shell.clearCards();
  });
  shell.on("window-closed", ({ page }) => {
    // A page that goes can no longer say that nobody looks at it.
    send("push.setUiContext", { focused: false }, { pageId: page.id }).catch(() => {});
  });
  shell.on("woken", () => socket.renew());
  shell.on("quit-started", () => {
    socket.pause();
    shell.clearCards();
  });
  shell.on("quit-called-off", () => socket.resume());

  return {
    startService: (topic, wsUrl, sinceId) => socket.start(topic, wsUrl, sinceId),
    catchUp: () => socket.catchUp(),
    stopService() {
      socket.stop();
      shell.clearCards();
    },
    // With an id of its own: the same may happen again.
    tell: (news) => void takeMessage({ text: JSON.stringify(news), id: randomUUID(), subject: "" }),
  };
}
