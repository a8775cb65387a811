import { comesLater } from "./comesLater.ts";

/** Notifications of all connected groups, their history and what the user wants to hear of. */
export const PUSH_COMMANDS = {
  "push.start": comesLater(),
  "push.stop": comesLater(),
  "push.syncNow": comesLater(),
  "push.status": comesLater(),
  "push.setEnabled": comesLater(),
  "push.setCategory": comesLater(),
  "push.getPrefs": comesLater(),
  "push.setConferenceSelfPush": comesLater(),
  "push.setSimpleSound": comesLater(),
  "push.notificationsList": comesLater(),
  "push.notificationsUnread": comesLater<unknown, { count?: number }>(),
  "push.notificationMarkRead": comesLater(),
  "push.notificationsMarkAllRead": comesLater(),
  "push.setVoiceEnabled": comesLater(),
  "push.setVoicePart": comesLater(),
  "push.setVoiceId": comesLater(),
  "push.setUiContext": comesLater(),
  "push.handleIncoming": comesLater(),
  "push.rememberMsgId": comesLater(),
  "push.watchDocument": comesLater(),
};
