import type { ServiceMessage } from "../client/dialogs.ts";
import { AnswersInFlight, type ChatFlowNeeds } from "./AnswersInFlight.ts";
import { answerControl } from "./answerControl.ts";
import { answerStreaming } from "./answerStreaming.ts";
import { questionSending } from "./questionSending.ts";

export type ChatFlowService = ReturnType<typeof createChatFlow>;

/**
 * Drives the answers of the assistant, for all windows and groups, from the question to the stored answer.
 * Nothing here fails: whatever happens to an answer is told by events.
 */
export function createChatFlow(needs: ChatFlowNeeds) {
  const flow = new AnswersInFlight(needs);
  const streaming = answerStreaming(flow, needs);
  const { stopAnswer, ...control } = answerControl(flow, streaming, needs);
  return {
    ...questionSending(flow, { streaming, stopAnswer }, needs),
    ...control,
    lookAfterSleep: () => flow.all().forEach(streaming.lookAfterSleep),
    /** Ends the answer that a dialog of the calling group waits for if it is among what has just been read there. */
    async lookThrough(dialogId: number, stored: ServiceMessage[]) {
      const answer = flow.find(dialogId);
      if (answer) await streaming.lookThrough(answer, stored);
    },
    /** For a group that is forgotten or gets another user. The server finishes the answers for whoever has asked. */
    leaveGroup(group: string) {
      for (const answer of flow.all()) if (answer.group === group) flow.end(answer);
    },
    isBusy: () => flow.all().length > 0,
    isBusyWith: (dialogId: number) => flow.isBusyWith(dialogId),
    isWritingIn: (dialogId: number) => flow.isWritingIn(dialogId),
  };
}
