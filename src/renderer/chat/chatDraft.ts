import type { OpenedDialog } from "../../domain/utils/chat.ts";
import { onChatEvent } from "../lib/desktopBridge.ts";
import { groupKey } from "../lib/groupValues.ts";
import { readLocalValue, removeLocalValue, writeLocalValue } from "../lib/localStore.ts";

/** What somebody has begun to ask, as it was when he left. */
export const readDraft = (key: string) => readLocalValue(key) ?? "";

export function writeDraft(key: string, text: string) {
  if (text.trim()) writeLocalValue(key, text);
  else removeLocalValue(key);
}

export const dialogDraftKey = (group: string, dialogId: number) =>
  groupKey("chat-draft", group, `d${dialogId}`);

/** For a question that is being sent: its window may be closed before anybody knows whether it arrives. */
export const askedDraftKey = (group: string, dialogId: number) =>
  groupKey("asked-draft", group, `d${dialogId}`);

/** Forgets a question that was being sent, unless another has been asked since. */
export function dropAsked(key: string, question: string) {
  if (readDraft(key) === question) removeLocalValue(key);
}

/**
 * The question that was being sent when its window was closed, if it has not reached the server. Answers it only once:
 * the user may not want to ask it any more.
 */
export function takeUnsent(
  key: string,
  { messages, resumable }: Pick<OpenedDialog, "messages" | "resumable">,
) {
  const question = readDraft(key);
  // It may still be on its way.
  if (!question || resumable) return null;
  removeLocalValue(key);
  const row = messages.findLast(({ role, content }) => role === "user" && content === question);
  return row?.uuid ? null : question;
}

// Whoever has left the dialog meanwhile finds a question there that has not reached the server.
onChatEvent(({ kind, payload }) => {
  if (kind !== "error" || !payload.question || !payload.group) return;
  const { group, dialogId, question } = payload;
  dropAsked(askedDraftKey(group, dialogId), question);
  const key = dialogDraftKey(group, dialogId);
  if (!readDraft(key)) writeDraft(key, question);
});
