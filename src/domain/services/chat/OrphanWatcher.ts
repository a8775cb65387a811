import type { MessageRepository } from "../../repositories/MessageRepository.ts";
import { markStopped } from "../../utils/chat.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { AuthError, statusOf } from "../../utils/serviceErrors.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import type { Answer } from "./Answer.ts";
import { answersTo, findOwn, isLike, openQuestions } from "./answersTo.ts";

type Needs = {
  client: Pick<SavrionClient, "getDialog" | "deleteDialogMessage">;
  messages: Pick<
    MessageRepository,
    "getByServerId" | "refreshFromServer" | "restoreStopped" | "deleteByServerId"
  >;
};

type Watch = {
  answer: Answer;
  /** The answer that its dialog was asked for last; undefined while that is on its way. */
  getLast: () => Answer | undefined;
  startedAtMs: number;
  isPrimed: boolean;
  /** Messages that have been judged. */
  knownIds: Set<number>;
  /** Which message is what the server kept of the stopped answer. */
  baselineId: number | null;
};

const FAST_INTERVAL_MS = 5000;
const FAST_PHASE_MS = 120_000;
const SLOW_INTERVAL_MS = 30_000;
const MAX_LIFETIME_MS = 15 * 60_000;
/** So long can an answer be paused, and go on elsewhere. */
const OPEN_MS = 24 * 60 * 60_000;

/**
 * Removes what the server still writes into a dialog after the user has stopped an answer: it notices late, and stores
 * the rest of the answer or another one. Only what comes behind the stopped question, or beside the answer to the next one
 * from here, is ever touched: somebody may want any other message. Nothing at all is while an earlier question, which
 * nobody has stopped here, can still get its answer there.
 */
export class OrphanWatcher {
  readonly #client: Needs["client"];
  readonly #messages: Needs["messages"];
  /** By group and question. */
  readonly #givenUp = new Map<string, Answer>();
  #watch: Watch | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor({ client, messages }: Needs) {
    this.#client = client;
    this.#messages = messages;
  }

  /** Ends the watch over any other dialog. It stays in the group of this call. */
  start(answer: Answer, getLast: Watch["getLast"]) {
    this.stop();
    const watch: Watch = {
      answer,
      getLast,
      startedAtMs: Date.now(),
      isPrimed: false,
      knownIds: new Set(),
      baselineId: null,
    };
    this.#watch = watch;
    this.giveUp(answer);
    // The first look tries again.
    this.#prime(watch).catch(() => {});
    this.#lookLater(watch);
  }

  stop() {
    clearTimeout(this.#timer);
    this.#watch = null;
  }

  /** Nobody here waits for it any more: it was stopped, or has failed. */
  giveUp(answer: Answer) {
    this.#givenUp.set(keyOf(answer.group, answer.questionId), answer);
  }

  /** The answer to a question of the group, if it was given up. */
  findGivenUp(group: string | null, questionId: number) {
    return this.#givenUp.get(keyOf(group, questionId));
  }

  /** Its question is asked once more, in the same place. */
  waitAgain(answer: Answer) {
    const key = keyOf(answer.group, answer.questionId);
    const { isInWork = false, earlierCount = 0 } = this.#givenUp.get(key) ?? {};
    answer.earlierCount = earlierCount + Number(isInWork);
    this.#givenUp.delete(key);
  }

  /**
   * Hears of each answer that is over. When nobody can say which message the next one of the watched dialog is, what comes
   * there may be that one, and the watch ends.
   */
  noteEnd(next: Answer) {
    const stopped = this.#watch?.answer;
    if (stopped?.dialogId !== next.dialogId || stopped.group !== next.group) return;
    // A question that was lost on its way gets no answer.
    if (next.questionId === null && !next.isInWork) return;
    const isStreamed = next.result?.content !== undefined;
    // What was found behind the same question once more may be what the stopped answer has left there.
    const isKnown = isStreamed || (next.result && next.question !== stopped.question);
    if (!isKnown) this.stop();
  }

  #lookLater(watch: Watch) {
    const isFast = Date.now() - watch.startedAtMs < FAST_PHASE_MS;
    this.#timer = setTimeout(
      async () => {
        try {
          await this.#look(watch);
        } catch (error) {
          if (isFinal(error) && this.#watch === watch) this.stop();
        }
        if (this.#watch === watch) this.#lookLater(watch);
      },
      isFast ? FAST_INTERVAL_MS : SLOW_INTERVAL_MS,
    );
  }

  /** What stands behind the question when the watch begins is never an orphan. */
  async #prime(watch: Watch) {
    const { answer, knownIds } = watch;
    const { messages = [] } = await this.#client.getDialog(answer.dialogServerId);
    const present = answersTo(answer, messages);
    for (const { id } of present) knownIds.add(id);
    watch.baselineId ??= present.find(({ content }) => isLike(content, answer.text.serverText))?.id ?? null;
    watch.isPrimed = true;
  }

  async #look(watch: Watch) {
    if (Date.now() - watch.startedAtMs > MAX_LIFETIME_MS) return this.stop();
    if (!watch.isPrimed) await this.#prime(watch);
    const { messages = [] } = await this.#client.getDialog(watch.answer.dialogServerId);
    const last = watch.getLast();
    // A question that the server has failed to store has no place in the dialog.
    if (!last?.questionId) return;
    const isWaiting = ({ id }: ServiceMessage) => !this.findGivenUp(last.group, id)?.isStopped;
    if (openQuestions(last, messages, OPEN_MS).some(isWaiting)) return;
    const answers = answersTo(last, messages);
    if (last !== watch.answer) await this.#clearBeside(watch, last, answers);
    else await this.#clearBehind(watch, answers);
  }

  /** Once the next question has its answer, what else stands there belongs to the one before. */
  async #clearBeside(watch: Watch, next: Answer, answers: ServiceMessage[]) {
    const own = findOwn(next, answers);
    if (!own) return;
    for (const message of answers) {
      if (this.#watch !== watch) return;
      if (message !== own) await this.#deleteOrphan(watch, message);
    }
  }

  async #clearBehind(watch: Watch, answers: ServiceMessage[]) {
    for (const message of answers) {
      if (this.#watch !== watch) return;
      if (watch.knownIds.has(message.id)) continue;
      watch.knownIds.add(message.id);
      const baseline = answers.find(({ id }) => id === watch.baselineId);
      if (baseline && isLike(message.content, baseline.content)) {
        if (await this.#merge(watch, baseline, message)) return;
        // The next look tries again.
        watch.knownIds.delete(message.id);
      } else if (isLike(message.content, watch.answer.text.serverText)) {
        watch.baselineId = message.id;
      } else {
        await this.#deleteOrphan(watch, message, () => this.#restoreStopped(watch, message));
      }
    }
  }

  /** Leaves the whole answer in place of its beginning, and ends the watch. False when the server could not do it. */
  async #merge(watch: Watch, baseline: ServiceMessage, full: ServiceMessage) {
    const { dialogServerId, dialogId } = watch.answer;
    try {
      await this.#client.deleteDialogMessage(dialogServerId, baseline.id);
    } catch (error) {
      if (!isFinal(error)) return false;
    }
    try {
      const row = await this.#messages.getByServerId(baseline.id);
      if (row?.dialog_id === dialogId) {
        const { id: serverId, uuid, content } = full;
        await this.#messages.refreshFromServer(row.id, { uuid, serverId, content });
      }
    } catch (error) {
      console.warn("[orphan-watcher] merge refresh failed:", errorMessage(error));
    }
    if (this.#watch === watch) this.stop();
    watch.answer.emit("orphan-fixed", { dialogServerId });
    return true;
  }

  /** A pull may have put an orphan in the place of the stopped answer, which nobody else has. */
  async #restoreStopped({ answer }: Watch, { id }: ServiceMessage) {
    const row = await this.#messages.getByServerId(id);
    if (!row || row.id !== answer.stoppedId) return;
    await this.#messages.restoreStopped(row.id, markStopped(answer.text.serverText));
  }

  async #deleteOrphan({ answer }: Watch, { id }: ServiceMessage, saveStopped = async () => {}) {
    const { dialogServerId } = answer;
    console.log(`[orphan-watcher] DELETE orphan msg id=${id}`);
    try {
      await this.#client.deleteDialogMessage(dialogServerId, id);
    } catch (error) {
      return console.warn("[orphan-watcher] DELETE failed:", errorMessage(error));
    }
    try {
      await saveStopped();
      await this.#messages.deleteByServerId(id);
    } catch {
      // The next pull drops what stays here.
    }
    answer.emit("orphan-deleted", { dialogServerId, serverId: id });
  }
}

const keyOf = (group: string | null, questionId: number | null) => `${group} ${questionId}`;

/** Nothing will change by asking again. */
export const isFinal = (error: unknown) =>
  error instanceof AuthError || [403, 404].includes(statusOf(error) ?? 0);
