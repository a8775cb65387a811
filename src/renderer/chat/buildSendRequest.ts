/*
 * Turns a question and the chosen options into the request that is sent, with only the options
 * that count.
 */
import type { ChatSendRequest } from "../../domain/utils/chat.ts";
import type { ChatOptions } from "./chatOptions.ts";

type Question = Pick<ChatSendRequest, "dialogId" | "text">;

/** `tagIds` are the server's ids of the chosen tags. */
export function buildSendRequest(
  question: Question,
  options: ChatOptions,
  tagIds: number[],
): ChatSendRequest {
  const { strategy, useGraphRag, graphMode, multiStage, tagMatchMode } = options;
  if (strategy === "auto") return question;
  const { splitSubtasks, maxChapters, analyzeDocs } = options;
  // Spreading false adds nothing, so without `useGraphRag` the last three fields are absent.
  // Unsplit, a `maxChapters` of 4 is sent as 10.
  return {
    ...question,
    ...{ strategy, useGraphRag, graphMode, multiStage, tagIds, tagMatchMode },
    ...(useGraphRag && {
      splitSubtasks,
      maxChapters: splitSubtasks ? maxChapters : 10,
      analyzeDocIds: analyzeDocs.map(({ id }) => id),
    }),
  };
}
