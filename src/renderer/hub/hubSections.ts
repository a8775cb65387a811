/*
 * Describes the sections as data, from which HubSidebar makes its buttons in the order given. An
 * entry ties a view to the callback that opens it, so adding a section takes an entry here and,
 * for a new action, its name in SectionAction.
 */
import type { ViewName } from "../../domain/utils/tabView.ts";
import type { IconName } from "../kit/Icon.tsx";

/** The hub's action that opens a section. */
export type SectionAction =
  | "onOpenFeed"
  | "onOpenChat"
  | "onOpenDocuments"
  | "onOpenConferences"
  | "onOpenTags"
  | "onOpenArticles"
  | "onOpenUsers";

type HubSection = {
  /**
   * Serves as the React key and as the view opened in a new tab, so no two entries may share one.
   */
  view: ViewName;
  icon: IconName;
  label: string;
  tip: string;
  /**
   * The name of a prop, not a function: the sidebar looks it up with props[action].
   */
  action: SectionAction;
  isMain?: boolean;
  /**
   * Left unset, the section is offered to everybody; set, it needs a user with is_admin.
   */
  isForAdmins?: boolean;
};

/** The sections of a group, in the order of the sidebar. */
export const HUB_SECTIONS: readonly HubSection[] = [
  {
    view: "feed",
    icon: "newspaper",
    label: "Что нового",
    tip: "Свежие события группы: новые документы, статьи и видеоконференции одним списком",
    action: "onOpenFeed",
  },
  {
    view: "dialogs",
    icon: "messageSquare",
    label: "AI-помощник",
    tip: "Диалоги с ИИ: задавайте вопросы по документам группы",
    action: "onOpenChat",
    isMain: true,
  },
  {
    view: "documents",
    icon: "fileText",
    label: "Документы",
    tip: "Все документы группы: поиск, загрузка файлов, история версий",
    action: "onOpenDocuments",
  },
  {
    view: "conferences",
    icon: "video",
    label: "Видеоконференции",
    tip: "Видеоконференции группы: расписание, записи и гостевые ссылки",
    action: "onOpenConferences",
  },
  {
    view: "tags",
    icon: "tag",
    label: "Теги",
    tip: "Метки для документов: объединяют файлы по темам",
    action: "onOpenTags",
  },
  {
    view: "articles",
    icon: "bookOpen",
    label: "Статьи",
    tip: "Статьи и заметки: черновики и опубликованные тексты",
    action: "onOpenArticles",
  },
  {
    view: "users",
    icon: "users",
    label: "Пользователи",
    tip: "Участники группы и их права",
    action: "onOpenUsers",
    isForAdmins: true,
  },
];
