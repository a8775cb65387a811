import type { NotificationPayload } from "../../domain/utils/parsePushPayload.ts";
import type { TabsState } from "../tabs/model.ts";

/** What the screen of a tab shows, by its id on the server; an empty id means the list of conferences. */
export type OpenEntityReport = { kind: "chat" | "document" | "conference"; id: string };

/** The tabs in the background that a notification concerns. */
export function tabsForPush(
  payload: NotificationPayload,
  { tabs, activeTabId }: TabsState,
  openEntities: ReadonlyMap<string, OpenEntityReport>,
) {
  return tabs
    .filter(({ id, view }) => id !== activeTabId && isConcerned(payload, view.name, openEntities.get(id)))
    .map(({ id }) => id);
}

function isConcerned(payload: NotificationPayload, view: string, entity: OpenEntityReport | undefined) {
  const { category, dialogId, documentId, conferenceId } = payload;
  switch (entity?.kind) {
    case "chat":
      return String(dialogId) === entity.id;
    case "document":
      return String(documentId) === entity.id;
    case "conference":
      return entity.id === "" ? category === "conferences" : String(conferenceId) === entity.id;
    default:
      return (
        (category === "chat" && view === "dialogs") || (category === "documents" && view === "documents")
      );
  }
}
