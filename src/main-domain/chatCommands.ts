import type { ListPart, PartOfList } from "../domain/utils/listPart.ts";
import { comesLater } from "./comesLater.ts";
import { savrionClient } from "./services.ts";

type DialogRow = { id: number; server_id: number | string | null };

export const CHAT_COMMANDS = {
  "chat.send": comesLater(),
  "chat.stop": comesLater(),
  "chat.resumePaused": comesLater(),
  "chat.cancelPaused": comesLater(),
  "chat.resumeActiveJob": comesLater(),
  "chat.isBusy": comesLater(),
  "chat.getDialogs": comesLater<{ part?: ListPart }, DialogRow[] | PartOfList<DialogRow>>(),
  "chat.dialogsSyncedState": comesLater(),
  "chat.startupPull": comesLater(),
  "chat.currentUserId": comesLater(),
  "chat.getMessages": comesLater(),
  "chat.createDialog": comesLater<unknown, number>(),
  "chat.deleteDialog": comesLater(),
  "chat.suggestDocuments": comesLater(),
  "chat.searchTags": comesLater(),
  "chat.resolveTags": comesLater(),
  "chat.getFragments": comesLater(),
  "chat.getDocumentChunks": chatGetDocumentChunks,
  "chat.updateAccessLevel": comesLater(),
  "chat.generateShareLink": comesLater(),
  "chat.buildShareUrl": comesLater(),
  "chat.dialogViewers": comesLater(),
  "chat.addDialogViewer": comesLater(),
  "chat.removeDialogViewer": comesLater(),
  "chat.searchUsers": comesLater(),
  "chat.editMessage": comesLater(),
  "chat.getTrace": comesLater(),
};

/** The fragments into which the server has cut a document, by its server id. */
export async function chatGetDocumentChunks({ documentId }: { documentId: number }) {
  return savrionClient.getDocumentChunks(documentId);
}
