import type { NotificationPayload } from "./parsePushPayload.ts";

/**
 * Tells notifications without an id apart. Stored rows have these keys, so not a bit may change: the product is
 * rounded as doubles are, and one without a group has no place for it.
 */
export function hashPayload(payload: NotificationPayload) {
  const { category, dialogId, documentId, conferenceId, title, message, group } = payload;
  const values = [category, dialogId, documentId, conferenceId, title, message];
  const text = [...values.map((value) => value ?? ""), ...(group ? [group] : [])].join("|");
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) {
    hash = ((hash ^ text.charCodeAt(index)) * 16777619) >>> 0;
  }
  return hash.toString(36);
}
