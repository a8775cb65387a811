/*
 * Turns a stored notification row into what the history needs: an icon with a title, and a link.
 */
import type { NotificationRow } from "../../domain/repositories/NotificationRepository.ts";
import { deeplinkFromPayload } from "../../domain/utils/deeplinkFromPayload.ts";
import { DEFAULT_TITLE } from "../../domain/utils/parsePushPayload.ts";
import type { IconName } from "../kit/Icon.tsx";

type Category = { word: string; icon: IconName };

/**
 * The keys are the category values as stored in the row, in lower case. A null or unknown category
 * finds nothing here and falls back to OTHER.
 */
const CATEGORIES = new Map<string | null, Category>([
  ["chat", { word: "Сообщение", icon: "messageSquare" }],
  ["documents", { word: "Документ", icon: "fileText" }],
  ["conferences", { word: "Видеоконференция", icon: "video" }],
  ["shared_access", { word: "Общий доступ", icon: "users" }],
]);
const OTHER: Category = { word: DEFAULT_TITLE, icon: "bell" };

/** What the history shows of a notification. */
export function describeNotification({ category, title }: Pick<NotificationRow, "category" | "title">) {
  // The default title says nothing specific, so the category's word replaces it, as it does an
  // empty or null title.
  const { word, icon } = CATEGORIES.get(category) ?? OTHER;
  return { icon, title: title && title !== DEFAULT_TITLE ? title : word };
}

/**
 * Only the columns that decide the link, so a caller or test needs no complete row.
 */
type Target = Pick<
  NotificationRow,
  "deeplink" | "dialog_id" | "document_id" | "conference_id" | "group_name"
>;

/** Where a notification leads, always in its own group; null when it only says something. */
export const notificationLink = (row: Target) =>
  deeplinkFromPayload({
    click: row.deeplink,
    dialogId: row.dialog_id,
    documentId: row.document_id,
    conferenceId: row.conference_id,
    group: row.group_name,
  });
