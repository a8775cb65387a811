import { currentWindowGroup } from "../groups/WindowGroupContext.ts";
import { AnswerInFlight, type ChatFlowNeeds } from "./AnswerInFlight.ts";
import { answerControl } from "./answerControl.ts";
import { answerStreaming } from "./answerStreaming.ts";
import { questionSending } from "./questionSending.ts";

export type ChatFlowService = ReturnType<typeof createChatFlow>;

/**
 * Drives one answer of the assistant at a time, for all windows and groups, from the question to the stored answer.
 * Nothing here fails: whatever happens to an answer is told by events.
 */
export function createChatFlow(needs: ChatFlowNeeds) {
  const flow = new AnswerInFlight(needs);
  const streaming = answerStreaming(flow, needs);
  const { stopAnswer, ...control } = answerControl(flow, streaming, needs);
  return {
    ...questionSending(flow, { streaming, stopAnswer }, needs),
    ...control,
    isBusy: () => flow.current !== null,
    /** Whether the answer that is on its way belongs to this dialog of the calling group. */
    isBusyWith: (dialogId: number) => flow.current?.isIn(currentWindowGroup(), dialogId) ?? false,
  };
}
