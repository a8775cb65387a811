import type { NotificationPayload } from "./parsePushPayload.ts";

/** Whether the notification is about what a screen shows, by its id on the server; an empty one means all conferences. */
export function isPushAboutOpenEntity(
  payload: NotificationPayload,
  entity: { kind: string | null; id: string | null },
) {
  const { dialogId, documentId, conferenceId } = payload;
  const id = entity.id ?? "";
  if (entity.kind === "conference") {
    return conferenceId !== null && (id === "" || String(conferenceId) === id);
  }
  const subject = entity.kind === "chat" ? dialogId : entity.kind === "document" ? documentId : null;
  return id !== "" && String(subject) === id;
}
