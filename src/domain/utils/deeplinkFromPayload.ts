import { buildDeeplink, DEEPLINK_START } from "./buildDeeplink.ts";
import type { NotificationPayload } from "./parsePushPayload.ts";

/** What a click on the notification opens; null when it only shows the application. */
export function deeplinkFromPayload(payload: NotificationPayload) {
  const link = linkWithoutGroup(payload);
  if (link === null || payload.group === null || /[?&]group=/.test(link)) return link;
  return `${link}${link.includes("?") ? "&" : "?"}group=${encodeURIComponent(payload.group)}`;
}

function linkWithoutGroup({ click, dialogId, documentId, conferenceId }: NotificationPayload) {
  if (click?.startsWith(DEEPLINK_START)) return click;
  if (dialogId !== null) return buildDeeplink({ screen: "chat", dialogId });
  if (documentId !== null) return buildDeeplink({ screen: "documents" });
  if (conferenceId !== null) return buildDeeplink({ screen: "conference", id: conferenceId });
  return null;
}
