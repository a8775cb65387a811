/*
 * Carries out the push commands by passing them on to the stored preferences, the gateway's
 * subscription, the history and the handling of incoming messages. A switch is stored before the
 * gateway hears of it, and the command answers without waiting for the gateway. An incoming
 * message is decided on first; then open dialogs and conferences are brought up to date in the
 * message's own group, in the background. What depends on a group takes it from the window that
 * called, or from the message.
 */
import type { PushMessage } from "../domain/repositories/NotificationRepository.ts";
import { currentWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import type { NotificationPayload } from "../domain/utils/parsePushPayload.ts";
import { inGroupOfCall } from "./callGroup.ts";
import { bringConference } from "./conferenceCommands.ts";
import type { Caller } from "./dispatch.ts";
import { orEmpty } from "./orEmpty.ts";
import { chatFlow, dialogs, incomingPushes, notifications, preferences, push } from "./services.ts";
import { emitChatEvent } from "./sinks.ts";

/** Notifications of all connected groups, their history and what the user wants to hear of. */
export const PUSH_COMMANDS = {
  "push.start": pushStart,
  "push.stop": pushStop,
  "push.syncNow": pushSyncNow,
  "push.status": pushStatus,
  "push.setEnabled": orEmpty(pushSetEnabled),
  "push.setCategory": orEmpty(pushSetCategory),
  "push.setSimpleSound": orEmpty(pushSetSimpleSound),
  "push.notificationsList": orEmpty(pushNotificationsList),
  "push.notificationsUnread": pushNotificationsUnread,
  "push.notificationMarkRead": orEmpty(pushNotificationMarkRead),
  "push.notificationsMarkAllRead": pushNotificationsMarkAllRead,
  "push.setVoiceEnabled": orEmpty(pushSetVoiceEnabled),
  "push.setVoicePart": orEmpty(pushSetVoicePart),
  "push.setVoiceId": orEmpty(pushSetVoiceId),
  "push.setUiContext": orEmpty(pushSetUiContext),
  "push.handleIncoming": orEmpty(pushHandleIncoming),
  "push.rememberMsgId": orEmpty(pushRememberMsgId),
};

/** These name rows of one group. */
export const PUSH_GROUP_COMMANDS = {
  "push.getPrefs": pushGetPrefs,
  "push.setConferenceSelfPush": orEmpty(pushSetConferenceSelfPush),
  "push.watchDocument": orEmpty(pushWatchDocument),
};

/**
 * Comes unchecked from a window, so the handlers compare with a literal: `enabled: 1` turns a
 * category off, but leaves the simple sound on.
 */
type Switch = { enabled?: unknown };

export async function pushStart() {
  return push.ensureStarted();
}

/**
 * Writes no preference itself, unlike `pushSetEnabled` with false, which stores the choice as
 * well.
 */
export async function pushStop() {
  await push.shutdown();
  return { ok: true };
}

/**
 * Unlike the switches below, this waits for the gateway, and `ok` is the outcome of the sync.
 */
export async function pushSyncNow() {
  return { ok: await push.syncSubscription() };
}

export async function pushStatus() {
  return push.getStatus();
}

/** The settings answer as soon as a switch is stored; the gateway may take its time to hear of it. */
export async function pushSetEnabled({ enabled }: Switch) {
  // If storing fails, the command fails here and the subscription is left alone.
  await preferences.setPushNotificationsEnabled(enabled === true);
  void (enabled === true ? push.syncSubscription() : push.shutdown());
  return { ok: true };
}

export async function pushSetCategory({ category = "", enabled }: Switch & { category?: string }) {
  await preferences.setPushCategory(category, enabled === true);
  // With notifications off as a whole the choice is just stored; `pushSetEnabled` syncs when they
  // are turned on again.
  if (await preferences.getPushNotificationsEnabled()) void push.syncSubscription();
  return { ok: true };
}

export async function pushSetSimpleSound({ enabled }: Switch) {
  // On unless it is exactly false: an empty request means on here, and off in `pushSetEnabled`.
  await preferences.setPushSimpleSound(enabled !== false);
  return { ok: true };
}

export async function pushNotificationsList({ limit }: { limit?: number }) {
  // "20" becomes 20; a missing limit, 0 or text that is no number becomes undefined, which leaves
  // the length to the repository.
  return { items: await notifications.list(Number(limit) || undefined) };
}

export async function pushNotificationsUnread() {
  return { count: await notifications.unreadCount() };
}

export async function pushNotificationMarkRead({ id }: { id?: number | null }) {
  // Without an id, or with 0, nothing is marked and the answer is still ok.
  if (id) await notifications.markRead(id);
  return { ok: true };
}

export async function pushNotificationsMarkAllRead() {
  await notifications.markAllRead();
  return { ok: true };
}

export async function pushSetVoiceEnabled({ enabled }: Switch) {
  await preferences.setPushVoiceEnabled(enabled === true);
  return { ok: true };
}

export async function pushSetVoicePart({ part = "", enabled }: Switch & { part?: string }) {
  await preferences.setPushVoicePart(part, enabled === true);
  return { ok: true };
}

export async function pushSetVoiceId({ voiceId = null }: { voiceId?: string | null }) {
  await preferences.setPushVoiceId(voiceId);
  return { ok: true };
}

type UiContext = { kind?: unknown; id?: number | string | null; focused?: boolean };

export async function pushSetUiContext(
  { kind, id = null, focused }: UiContext,
  { shownGroup, pageId }: Caller,
) {
  // An empty or non-text kind becomes null. Ids become text, 7 as "7" and 0 as "0", because just
  // null and a missing id count as none. A missing `focused` counts as focused, and the window's
  // own group goes before the one that the caller shows.
  incomingPushes.noteUiContext({
    kind: typeof kind === "string" && kind ? kind : null,
    id: id === null ? null : String(id),
    focused: focused !== false,
    group: currentWindowGroup() ?? shownGroup ?? null,
    pageId,
  });
  return { ok: true };
}

export async function pushHandleIncoming(message: PushMessage) {
  const decision = await incomingPushes.handle(message);
  // Both run unawaited with their own catch: the decision goes back at once, and a failure in one
  // stops neither the answer nor the other.
  if (decision.parsed) {
    // Without the news a dialog stays as it is until it is opened again, and a conference until the next list.
    tellOpenDialogs(decision.parsed).catch(() => {});
    refreshNotified(decision.parsed).catch(() => {});
  }
  return decision;
}

/** What the user has before his eyes brings no card, so it must show there. An awaited answer comes by itself. */
async function tellOpenDialogs({ dialogId, group }: NotificationPayload) {
  if (dialogId === null) return;
  await inGroupOfCall(async () => {
    // The message has the server's id and the event needs the local one, so the row is looked up
    // in the message's group. A dialog that isn't stored here yet causes no event.
    const row = await dialogs.getByServerId(Number(dialogId));
    if (row && !chatFlow.isBusyWith(row.id)) emitChatEvent("messages-changed", { dialogId: row.id });
  }, group ?? undefined);
}

/** Whoever looks at the conferences gets no card when one begins, and must see it there. */
async function refreshNotified({ conferenceId, group }: NotificationPayload) {
  if (conferenceId === null) return;
  await inGroupOfCall(() => bringConference(Number(conferenceId)), group ?? undefined);
}

export async function pushRememberMsgId({ id = null }: { id?: string | null }) {
  await preferences.setPushLastMsgId(id);
  return { ok: true };
}

export async function pushGetPrefs() {
  return preferences.getPushSnapshot(currentWindowGroup());
}

export async function pushSetConferenceSelfPush(
  choice: Switch & { level?: "app" | "group" | "conference"; key?: string | number },
) {
  // The group comes after the spread, so the window's group wins over one that the request may
  // bring.
  await preferences.setConferenceSelfPushLevel({ ...choice, group: currentWindowGroup() });
  return pushGetPrefs();
}

export async function pushWatchDocument({ documentId, title }: { documentId?: number; title?: string }) {
  return { ok: await push.watchDocument(documentId, title) };
}
