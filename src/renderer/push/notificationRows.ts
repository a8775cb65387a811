import type { NotificationRow } from "../../domain/repositories/NotificationRepository.ts";
import type { DeepLinkRoute } from "../../domain/utils/buildDeeplink.ts";
import { DEFAULT_TITLE } from "../../domain/utils/parsePushPayload.ts";
import type { IconName } from "../kit/Icon.tsx";
import { parseDeepLink } from "../lib/parseDeepLink.ts";

type Category = { word: string; icon: IconName };

const CATEGORIES = new Map<string | null, Category>([
  ["chat", { word: "Сообщение", icon: "messageSquare" }],
  ["documents", { word: "Документ", icon: "fileText" }],
  ["conferences", { word: "Видеоконференция", icon: "video" }],
  ["shared_access", { word: "Общий доступ", icon: "users" }],
]);
const OTHER: Category = { word: DEFAULT_TITLE, icon: "bell" };

/** What the history shows of a notification. */
export function describeNotification({ category, title }: Pick<NotificationRow, "category" | "title">) {
  const { word, icon } = CATEGORIES.get(category) ?? OTHER;
  return { icon, title: title && title !== DEFAULT_TITLE ? title : word };
}

type Target = Pick<
  NotificationRow,
  "deeplink" | "dialog_id" | "document_id" | "conference_id" | "group_name"
>;

/** Where a notification leads, always in its own group; null when it only says something. */
export function notificationRoute(row: Target): DeepLinkRoute | null {
  const route = parseDeepLink(row.deeplink) ?? routeByIds(row);
  return route && { ...route, group: route.group || row.group_name };
}

function routeByIds({ dialog_id, document_id, conference_id }: Target): DeepLinkRoute | null {
  if (dialog_id !== null) return { screen: "chat", dialogId: dialog_id };
  if (document_id !== null) return { screen: "documents" };
  return conference_id === null ? null : { screen: "conference", id: conference_id };
}
