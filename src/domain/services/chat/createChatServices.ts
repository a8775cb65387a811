import type { SecureStore } from "../../../platform/SecureStore.ts";
import { ActiveJobStore } from "./ActiveJobStore.ts";
import type { ChatFlowNeeds } from "./AnswerInFlight.ts";
import { createChatFlow } from "./createChatFlow.ts";
import { GraphRagClient } from "./GraphRagClient.ts";
import { OrphanWatcher } from "./OrphanWatcher.ts";

type Needs = Pick<ChatFlowNeeds, "client" | "dialogs" | "messages" | "emit"> & { secureStore: SecureStore };

/** The assistant's answers: from the question to what is stored, and what clears up behind them. */
export function createChatServices({ secureStore, ...needs }: Needs) {
  const activeJobs = new ActiveJobStore(secureStore);
  const orphanWatcher = new OrphanWatcher(needs);
  const graphRag = new GraphRagClient(needs.client);
  const chatFlow = createChatFlow({ ...needs, graphRag, activeJobs, orphanWatcher });
  return { activeJobs, orphanWatcher, chatFlow };
}
