/*
 * Wires the chat services around one shared client and event channel. Events of the chat flow pass
 * through a wrapper that schedules a title probe when an answer ends, then go on to the caller's
 * emit.
 */
import type { SecureStore } from "../../../platform/SecureStore.ts";
import { ActiveJobStore } from "./ActiveJobStore.ts";
import type { ChatFlowNeeds } from "./AnswersInFlight.ts";
import { createChatFlow } from "./createChatFlow.ts";
import { DialogTitles } from "./DialogTitles.ts";
import { GraphRagClient } from "./GraphRagClient.ts";
import { OrphanWatcher } from "./OrphanWatcher.ts";

type Needs = Pick<ChatFlowNeeds, "client" | "dialogs" | "messages" | "emit"> & { secureStore: SecureStore };

/** The assistant's answers: from the question to what is stored, and what clears up behind them. */
export function createChatServices({ secureStore, ...needs }: Needs) {
  const activeJobs = new ActiveJobStore(secureStore);
  const orphanWatcher = new OrphanWatcher(needs);
  const graphRag = new GraphRagClient(needs.client);
  const dialogTitles = new DialogTitles(needs);
  const emit: ChatFlowNeeds["emit"] = (kind, payload) => {
    const hasEnded = kind === "done" || kind === "stopped";
    // Payloads without a dialog id, or with an empty one, are passed on without a probe.
    if (hasEnded && "dialogId" in payload && payload.dialogId) {
      dialogTitles.scheduleDialogTitleProbe(payload.dialogId);
    }
    needs.emit(kind, payload);
  };
  // The wrapper must follow the spread, or the plain emit would replace it.
  const chatFlow = createChatFlow({ ...needs, emit, graphRag, activeJobs, orphanWatcher });
  return { activeJobs, dialogTitles, chatFlow };
}
