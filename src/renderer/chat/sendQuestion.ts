import type { ChatSendRequest } from "../../domain/utils/chat.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { buildSendRequest } from "./buildSendRequest.ts";
import { dropAsked, writeDraft } from "./chatDraft.ts";
import type { ChatOptions } from "./chatOptions.ts";

type Sending = {
  options: ChatOptions;
  tagIds: Promise<number[]>;
  /** Where the question is kept until it is known to be sent. */
  askedKey: string;
};

export async function sendQuestion(
  question: Pick<ChatSendRequest, "dialogId" | "text">,
  { options, tagIds, askedKey }: Sending,
  changes: Partial<ChatSendRequest> = {},
) {
  writeDraft(askedKey, question.text);
  await callDomain("chat.send", { ...buildSendRequest(question, options, await tagIds), ...changes });
  dropAsked(askedKey, question.text);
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
