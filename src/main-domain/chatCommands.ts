import type { DialogViewer, FoundUser } from "../domain/services/client/dialogs.ts";
import type {
  AnalyzedDocument,
  AnswerWithSources,
  DialogAccess,
  DialogRow,
  MessageRow,
  OpenedDialog,
} from "../domain/utils/chat.ts";
import type { ListPart, PartOfList } from "../domain/utils/listPart.ts";
import { comesLater } from "./comesLater.ts";
import { chatFlow, savrionClient } from "./services.ts";

type Dialog = { dialogId: number };
type Nothing = Record<never, never>;

export const CHAT_COMMANDS = {
  "chat.send": chatFlow.send,
  "chat.stop": chatFlow.stop,
  "chat.resumePaused": chatFlow.resumePaused,
  "chat.cancelPaused": chatFlow.cancelPaused,
  "chat.resumeActiveJob": chatFlow.resumeActiveJob,
  "chat.isBusy": chatFlow.isBusy,
  "chat.getDialogs": comesLater<
    { search?: string; refresh?: boolean; userAction?: boolean; part?: ListPart },
    DialogRow[] | PartOfList<DialogRow>
  >(),
  "chat.dialogsSyncedState": comesLater<Nothing, boolean>(),
  "chat.startupPull": comesLater<Nothing, { ok: true }>(),
  "chat.currentUserId": comesLater<Nothing, number | null>(),
  "chat.getMessages": comesLater<Dialog, OpenedDialog>(),
  "chat.createDialog": comesLater<Nothing, number>(),
  "chat.deleteDialog": comesLater<Dialog, { deleted: true }>(),
  "chat.suggestDocuments": comesLater<{ query: string }, AnalyzedDocument[]>(),
  /** By their local ids. */
  "chat.searchTags": comesLater<{ query: string }, { id: number; name: string }[]>(),
  "chat.resolveTags": comesLater<{ ids: number[] }, { serverTagIds: number[]; unsyncedNames: string[] }>(),
  "chat.getFragments": comesLater<Dialog, AnswerWithSources | null>(),
  "chat.getDocumentChunks": chatGetDocumentChunks,
  "chat.updateAccessLevel": comesLater<
    Dialog & { accessLevel: DialogAccess },
    { accessLevel: DialogAccess }
  >(),
  "chat.generateShareLink": comesLater<Dialog, { shareHash: string | null }>(),
  "chat.buildShareUrl": comesLater<{ hash: string | null }, string | null>(),
  "chat.dialogViewers": comesLater<Dialog, DialogViewer[]>(),
  "chat.addDialogViewer": comesLater<Dialog & { userId: number }, DialogViewer>(),
  "chat.removeDialogViewer": comesLater<Dialog & { userId: number }, { removed: true }>(),
  "chat.searchUsers": comesLater<{ q?: string; limit?: number }, FoundUser[]>(),
  "chat.editMessage": comesLater<
    Dialog & { messageId: number; content: string },
    { ok: true; message?: MessageRow; server: unknown }
  >(),
  "chat.getTrace": comesLater<{ traceId: string }, unknown>(),
};

/** The fragments into which the server has cut a document, by its server id. */
export async function chatGetDocumentChunks({ documentId }: { documentId: number }) {
  return savrionClient.getDocumentChunks(documentId);
}
