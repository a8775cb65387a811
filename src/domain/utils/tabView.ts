export type ViewName =
  | "hub"
  | "dialogs"
  | "documents"
  | "document"
  | "mydocuments"
  | "tags"
  | "articles"
  | "feed"
  | "conferences"
  | "conference"
  | "users"
  | "profile";

type EntityId = number | string;

/** What a tab shows. Crosses to the main process and to other windows as JSON. */
export type TabView = {
  name: ViewName;
  dialogId?: EntityId | null;
  prefillQuery?: string;
  prefillDraft?: string;
  documentId?: EntityId | null;
  expandText?: boolean;
  conferenceId?: EntityId | null;
  tagId?: EntityId | null;
  tagName?: string;
  articleId?: EntityId | null;
};

/** A tab as it crosses windows; tab ids never do. */
export type TabRef = { view: TabView; title: string };
