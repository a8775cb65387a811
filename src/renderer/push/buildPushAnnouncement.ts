/*
 * Builds the spoken sentence from the parts that are switched on and present, joined by full
 * stops; a missing or switched-off part is falsy and drops out.
 */
import type { PushPrefsSnapshot } from "../../domain/services/preferences/pushPreferences.ts";
import { DEFAULT_TITLE, type NotificationPayload } from "../../domain/utils/parsePushPayload.ts";

const PUSH_SPOKEN_CATEGORY_WORDS = new Map([
  ["chat", "Запрос"],
  ["documents", "Документ"],
  ["conferences", "Видеоконференция"],
  ["shared_access", "Общий доступ"],
]);

type Parts = Pick<PushPrefsSnapshot, "pushVoiceSayTitle" | "pushVoiceSayType" | "pushVoiceSayGroup">;

/** What is said of a notification. `groupNames` has the names of the groups by their short names. */
export function buildPushAnnouncement(
  { pushVoiceSayTitle, pushVoiceSayType, pushVoiceSayGroup }: Parts,
  { title, message, category, group }: NotificationPayload,
  groupNames: ReadonlyMap<string, string>,
  subject: string,
) {
  // The subject wins over the title, and an empty or default one is passed over. If neither is
  // left, the message serves as the name, and the comparison below keeps it from being said twice.
  const name = [subject, title].find((text) => text && text !== DEFAULT_TITLE) ?? message;
  return [
    "Получено уведомление",
    pushVoiceSayType && PUSH_SPOKEN_CATEGORY_WORDS.get(category ?? ""),
    pushVoiceSayTitle && name,
    message !== name && message,
    pushVoiceSayGroup && group && `Группа ${groupNames.get(group) || group}`,
  ]
    .filter(Boolean)
    .join(". ");
}
