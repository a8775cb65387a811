import type { ListPart, PartOfList } from "../domain/utils/listPart.ts";
import { comesLater } from "./comesLater.ts";

type DocumentRow = {
  id: number;
  server_id: number | string | null;
  title: string | null;
  filename: string | null;
};

/** The group's documents: their list, what one of them says, changing and deleting them. */
export const DOCUMENT_COMMANDS = {
  "docs.list": comesLater<{ part?: ListPart }, { items?: DocumentRow[] } | PartOfList<DocumentRow>>(),
  "docs.tagDocumentIds": comesLater(),
  "docs.suggest": comesLater(),
  "docs.get": comesLater(),
  "docs.trace": comesLater(),
  "docs.update": comesLater(),
  "docs.delete": comesLater(),
  "docs.buildWebUrl": comesLater(),
};

/** The hub counts the documents of all groups at once. */
export const DOCUMENT_COUNT_COMMANDS = {
  "docs.countsByGroup": comesLater<{ groups: string[] }, { counts?: Record<string, number> }>(),
};
