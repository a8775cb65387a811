import type { TabView, ViewName } from "../../domain/utils/tabView.ts";
import type { IconName } from "../kit/Icon.tsx";
import type { TabRecord } from "./model.ts";

const VIEW_LABELS: Partial<Record<ViewName, string>> = {
  hub: "Главная",
  dialogs: "Чаты",
  documents: "Документы",
  document: "Документ",
  articles: "Статьи",
  conferences: "Видеоконференции",
  conference: "Видеоконференция",
  tags: "Теги",
  users: "Пользователи",
  feed: "Что нового",
};

const VIEW_ICONS: Partial<Record<ViewName, IconName>> = {
  dialogs: "messagesSquare",
  documents: "folderOpen",
  document: "fileText",
  conferences: "video",
  conference: "presentation",
  articles: "newspaper",
  users: "users",
  feed: "newspaper",
  tags: "layers",
};

const GROUP_COLOURS = [
  "#E91E63",
  "#9C27B0",
  "#673AB7",
  "#3F51B5",
  "#009688",
  "#4CAF50",
  "#FF9800",
  "#7C3AED",
] as const;

export function viewLabel(name: ViewName) {
  return VIEW_LABELS[name];
}

export function viewIcon(view: TabView) {
  const isOneDialog = view.name === "dialogs" && (view.dialogId ?? null) !== null;
  return isOneDialog ? "messageSquare" : VIEW_ICONS[view.name];
}

/** What the tab is called in the bar and in the window's title. */
export function tabLabel({ kind, title, view }: TabRecord) {
  if (kind === "hub") return viewLabel(view.name) ?? "Главная";
  return title || (viewLabel(view.name) ?? "Вкладка");
}

/** The tab's accessible name; empty when there is nothing to say. */
export function fullTabLabel({ kind, title, view }: TabRecord, groupLabel: string | null) {
  const ownTitle = kind === "hub" ? null : title;
  return [viewLabel(view.name), ownTitle, groupLabel].filter(Boolean).join(" · ");
}

/** A group keeps its colour on every computer, so this number must come out the same everywhere. */
export function groupColour(shortName: string) {
  if (!shortName) return "#94a3b8";
  let hash = 0;
  for (let index = 0; index < shortName.length; index++) {
    // Only the product wraps at 32 bits; the sum is exact and may lie beyond them.
    hash = shortName.charCodeAt(index) + (((hash | 0) * 32) | 0) - hash;
  }
  return GROUP_COLOURS[Math.abs(hash) % 8];
}
