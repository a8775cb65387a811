import type { DialogRepository } from "../../repositories/DialogRepository.ts";
import type { MessageRepository } from "../../repositories/MessageRepository.ts";
import type { ChatEvents, Emit } from "../../utils/bridgeEvents.ts";
import { createQueue, createQueues } from "../../utils/createQueue.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { currentWindowGroup } from "../groups/WindowGroupContext.ts";
import type { ActiveJobStore } from "./ActiveJobStore.ts";
import type { Answer } from "./Answer.ts";
import type { GraphRagClient } from "./GraphRagClient.ts";
import type { OrphanWatcher } from "./OrphanWatcher.ts";

export type ChatFlowNeeds = {
  client: SavrionClient;
  graphRag: GraphRagClient;
  dialogs: DialogRepository;
  messages: MessageRepository;
  activeJobs: ActiveJobStore;
  orphanWatcher: OrphanWatcher;
  emit: Emit<ChatEvents>;
};

/**
 * The answers that are on their way, whichever groups they are for. A question stops all that are being written, so there
 * are several only when some are paused, or had been cut off and were found again.
 */
export class AnswersInFlight {
  readonly #running = new Map<string, Answer>();
  /**
   * For what ends an answer and what begins the next: the windows hear of them in this order. Nothing in here waits
   * for a server.
   */
  readonly inTurn = createQueue();
  readonly #onServer = createQueues();
  /** The last one of each dialog that is over. */
  readonly #ended = new Map<string, Answer>();
  readonly #activeJobs: ActiveJobStore;
  readonly #orphanWatcher: OrphanWatcher;

  constructor({ activeJobs, orphanWatcher }: ChatFlowNeeds) {
    this.#activeJobs = activeJobs;
    this.#orphanWatcher = orphanWatcher;
  }

  add(answer: Answer) {
    this.#running.set(keyOf(answer), answer);
  }

  all() {
    return [...this.#running.values()];
  }

  /** The one that a dialog of the calling group waits for. */
  find(dialogId: number) {
    return this.#running.get(keyOf({ group: currentWindowGroup(), dialogId }));
  }

  /**
   * Whether a dialog of the calling group waits for an answer, or for its question to be sent: that is done also when
   * the answer has been stopped.
   */
  isBusyWith(dialogId: number) {
    const ended = this.#ended.get(keyOf({ group: currentWindowGroup(), dialogId }));
    return this.find(dialogId) !== undefined || ended?.isCommandRunning === true;
  }

  /** Whether an answer is on its way to a dialog of the calling group, and not paused. */
  isWritingIn(dialogId: number) {
    const answer = this.find(dialogId);
    return answer !== undefined && !answer.pause;
  }

  /**
   * For what changes a dialog on the server. An answer is cancelled there before the next question comes, and a
   * question that was still being sent when the user stopped is sent first.
   */
  onServer(answer: Answer, task: () => Promise<void>) {
    return this.#onServer(keyOf(answer), () => answer.run(task));
  }

  /** The answer is over from this moment on, however long it takes to store it and to tell the server. */
  end(answer: Answer) {
    answer.close();
    if (this.#running.get(keyOf(answer)) === answer) this.#running.delete(keyOf(answer));
    this.#ended.set(keyOf(answer), answer);
    this.#orphanWatcher.noteEnd(answer);
    answer.run(() => this.#activeJobs.clearActiveJob(answer.dialogServerId));
  }

  /** Stores what is left of an answer and tells the windows of its end, in the group of the answer. */
  conclude(answer: Answer, task: () => Promise<void>) {
    return this.inTurn(() => answer.run(task));
  }

  /** Clears up after the server, which may still write something of a stopped answer into the dialog. */
  watchOver(answer: Answer) {
    if (!answer.dialogServerId) return;
    const key = keyOf(answer);
    const getLast = () => (this.#running.has(key) ? undefined : this.#ended.get(key));
    answer.run(() => this.#orphanWatcher.start(answer, getLast));
  }
}

export const keyOf = ({ group, dialogId }: Pick<Answer, "group" | "dialogId">) => `${group} ${dialogId}`;
