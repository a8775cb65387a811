import type { ChatSendRequest } from "../../domain/utils/chat.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain, onChatEvent } from "../lib/desktopBridge.ts";
import { buildSendRequest } from "./buildSendRequest.ts";
import type { DraftPlace } from "./chatDraft.ts";
import type { ChatOptions } from "./chatOptions.ts";

type Sending = {
  options: ChatOptions;
  tagIds: Promise<number[]>;
  /** Keeps the question until it is known to be sent. */
  place: DraftPlace;
};

export async function sendQuestion(
  question: Pick<ChatSendRequest, "dialogId" | "text">,
  { options, tagIds, place }: Sending,
  changes: Partial<ChatSendRequest> = {},
) {
  const { dialogId, text } = question;
  place.keep("asked-draft", text);
  let isLost = false;
  // The command itself ends well also when the server has not got the question.
  const unsubscribe = onChatEvent(({ kind, payload }) => {
    if (kind === "error" && payload.dialogId === dialogId && payload.question === text) isLost = true;
  });
  try {
    await callDomain("chat.send", { ...buildSendRequest(question, options, await tagIds), ...changes });
  } finally {
    unsubscribe();
  }
  if (!isLost) place.forget("asked-draft", text);
}

/** A question is asked without its tags rather than not at all. `warn` hears which of them the server doesn't know yet. */
export async function findTagIds(
  { strategy, selectedTags }: ChatOptions,
  warn: (unsyncedNames: string[]) => void = () => {},
) {
  if (strategy === "auto" || selectedTags.length === 0) return [];
  try {
    const ids = selectedTags.map(({ id }) => id);
    const { serverTagIds, unsyncedNames } = await callDomain("chat.resolveTags", { ids });
    if (unsyncedNames.length > 0) warn(unsyncedNames);
    return serverTagIds;
  } catch (error) {
    console.warn("[ChatScreen] tag resolve failed:", errorMessage(error));
    return [];
  }
}
