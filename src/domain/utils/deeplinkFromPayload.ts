import { buildDeeplink, type DeepLinkRoute } from "./buildDeeplink.ts";
import { parseConferenceAppLink } from "./conferenceAppLink.ts";
import { parseDeepLink } from "./parseDeepLink.ts";
import type { NotificationPayload } from "./parsePushPayload.ts";

type Target = Pick<NotificationPayload, "click" | "dialogId" | "documentId" | "conferenceId" | "group">;

/**
 * What a click on the notification opens; null when it only shows the application. Whoever sends it may lead to the
 * pages of a group and invite to a conference. Any other address counts as none: one that connects a group would ask
 * for a password.
 */
export function deeplinkFromPayload(payload: Target) {
  const { click, group } = payload;
  if (click && parseConferenceAppLink(click)) return click;
  const route = parseDeepLink(click) ?? routeByIds(payload);
  return route && buildDeeplink({ ...route, group: route.group || group });
}

function routeByIds({ dialogId, documentId, conferenceId }: Target): DeepLinkRoute | null {
  if (dialogId !== null) return { screen: "chat", dialogId };
  if (documentId !== null) return { screen: "documents" };
  return conferenceId === null ? null : { screen: "conference", id: conferenceId };
}

/** Whether the group of a notification's link is among these. In another one its ids would mean something else. */
export function isLinkIntoGroups(link: string, groups: readonly { short_name: string }[]) {
  const group = parseConferenceAppLink(link) ? null : parseDeepLink(link)?.group;
  return !group || groups.some(({ short_name }) => short_name === group);
}
