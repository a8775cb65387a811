import { requireWindowGroup, withWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import type { ChatSendRequest } from "../domain/utils/chat.ts";
import { createQueues } from "../domain/utils/createQueue.ts";
import { inGroupOfCall } from "./callGroup.ts";
import { chatGetMessages, chatGetNewestMessages } from "./chatGetMessages.ts";
import { requireServerDialog } from "./requireServerDialog.ts";
import { chatFlow, messages, savrionClient } from "./services.ts";
import { emitChatEvent } from "./sinks.ts";

/** One dialog: its answers and its messages. */
export const CHAT_COMMANDS = {
  "chat.send": chatSend,
  "chat.stop": chatFlow.stop,
  "chat.resumePaused": chatFlow.resumePaused,
  "chat.cancelPaused": chatFlow.cancelPaused,
  "chat.resumeActiveJob": chatFlow.resumeActiveJob,
  "chat.isBusy": chatFlow.isBusy,
  "chat.getMessages": chatGetMessages,
  "chat.getNewestMessages": chatGetNewestMessages,
  "chat.editMessage": chatEditMessage,
  "chat.getFragments": chatGetFragments,
  "chat.getDocumentChunks": chatGetDocumentChunks,
  "chat.getTrace": chatGetTrace,
};

export async function chatSend(request: ChatSendRequest) {
  const { leftGroup } = request;
  const send = () => chatFlow.send(request);
  return leftGroup ? withWindowGroup(leftGroup, () => inGroupOfCall(send)) : send();
}

type EditedMessage = { dialogId: number; messageId: number; content: string };

/** By group and message. */
const inTurn = createQueues();

/** Changes a question that was sent, in every window. The answer stays as it is. */
export async function chatEditMessage({ dialogId, messageId, content }: EditedMessage) {
  const text = typeof content === "string" ? content.trim() : "";
  if (!text) throw new Error("Текст не может быть пустым");
  const dialog = await requireServerDialog(dialogId);
  const message = await messages.getById(messageId);
  if (message?.dialog_id !== dialogId) throw new Error("Сообщение не найдено");
  if (message.role !== "user") throw new Error("Изменить можно только своё сообщение");
  if (!message.server_id) throw new Error("Сообщение ещё не сохранено на сервере — правка недоступна");
  const { server_id: serverId } = message;
  // Of two changes the older could reach the server last, and stay.
  return inTurn(`${requireWindowGroup()}|${messageId}`, async () => {
    const server = await savrionClient.updateDialogMessage(dialog.server_id, serverId, { content: text });
    await messages.editContent(messageId, { content: text });
    const edited = (await messages.getById(messageId)) ?? undefined;
    if (edited) emitChatEvent("edited", { dialogId, message: edited });
    return { ok: true as const, message: edited, server };
  });
}

/** The last answer with its sources; null in a dialog without answers. */
export async function chatGetFragments({ dialogId }: { dialogId: number }) {
  return messages.getLastAssistantWithSources(dialogId);
}

/** The fragments into which the server has cut a document, by its server id. */
export async function chatGetDocumentChunks({ documentId }: { documentId: number }) {
  return savrionClient.getDocumentChunks(documentId);
}

/** How the assistant came to an answer. */
export async function chatGetTrace({ traceId }: { traceId: string }) {
  return savrionClient.getTrace(traceId);
}
