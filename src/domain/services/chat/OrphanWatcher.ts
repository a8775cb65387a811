import type { MessageRepository } from "../../repositories/MessageRepository.ts";
import { timeOf } from "../../repositories/messageMatches.ts";
import { answerPrefix, comparableAnswer, u268PrefixSimilar } from "../../utils/answerTexts.ts";
import type { ChatEvents, Emit } from "../../utils/bridgeEvents.ts";
import { markStopped } from "../../utils/chat.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { AuthError, statusOf } from "../../utils/serviceErrors.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";

type Needs = {
  client: Pick<SavrionClient, "getDialog" | "deleteDialogMessage">;
  messages: Pick<
    MessageRepository,
    "getByServerId" | "refreshFromServer" | "restoreStopped" | "deleteByServerId"
  >;
};

type WatchedDialog = {
  dialogServerId: number;
  localDialogId: number;
  onEvent: Emit<ChatEvents>;
};

type WatchOptions = WatchedDialog & {
  /** The answer as far as it had come when it was stopped. */
  stopPrefix: string;
  /** The local id under which that was stored; null when it was not. */
  getStoppedId: () => number | null;
  /**
   * How the answer begins that belongs behind this question, the last one of the dialog; empty when none does. Null while
   * that cannot be told: the answer is still being written, or the question was asked elsewhere.
   */
  getAnswerPrefix: (lastQuestionId: number) => string | null;
};

type Watch = WatchOptions & {
  startedAtMs: number;
  isPrimed: boolean;
  /** Messages that have been judged. */
  knownIds: Set<number>;
  /** Which message is what the server kept of the stopped answer. */
  baselineId: number | null;
};

type PausedDialog = WatchedDialog & {
  partial: string;
  pausedAtIso: string | null;
  /** When the server got the question, by its own clock. */
  askedAt: string | null;
};

const FAST_INTERVAL_MS = 5000;
const FAST_PHASE_MS = 120_000;
const SLOW_INTERVAL_MS = 30_000;
const MAX_LIFETIME_MS = 15 * 60_000;
const STOP_AT_SKEW_MS = 60_000;
export const PAUSE_WINDOW_MAX_MS = 24 * 60 * 60_000;

/**
 * Removes what the server still writes into a dialog after the user has stopped an answer: it notices late, and stores
 * the rest of the answer or another one. Only what stands behind the last question of a dialog is ever touched.
 */
export class OrphanWatcher {
  readonly #client: Needs["client"];
  readonly #messages: Needs["messages"];
  #watch: Watch | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor({ client, messages }: Needs) {
    this.#client = client;
    this.#messages = messages;
  }

  /** Ends the watch over any other dialog. It stays in the group of this call. */
  start(options: WatchOptions) {
    this.stop();
    const watch: Watch = {
      ...options,
      startedAtMs: Date.now(),
      isPrimed: false,
      knownIds: new Set(),
      baselineId: null,
    };
    this.#watch = watch;
    // The first look tries again.
    this.#prime(watch).catch(() => {});
    this.#lookLater(watch);
  }

  stop() {
    clearTimeout(this.#timer);
    this.#watch = null;
  }

  /**
   * Looks once over a dialog whose answer is paused, while the server writes nothing of it. Answers the messages that
   * remain, null when it could not or need not look.
   */
  async sweepPaused({ partial, pausedAtIso, askedAt, ...dialog }: PausedDialog) {
    const nothing = { items: null, deleted: 0 };
    const pausedAtMs = Date.parse(pausedAtIso ?? "");
    if (!askedAt || !(Date.now() - pausedAtMs <= PAUSE_WINDOW_MAX_MS)) return nothing;
    let items: ServiceMessage[];
    try {
      items = (await this.#client.getDialog(dialog.dialogServerId)).messages ?? [];
    } catch (error) {
      console.warn("[orphan-watcher] paused sweep fetch failed:", errorMessage(error));
      return nothing;
    }
    const lastQuestion = findLastQuestion(items);
    // Somebody has asked something else since, and that may have been answered.
    if (!lastQuestion || timeOf(lastQuestion) > askedAt) return nothing;

    const foreign = answersBehindLast(items).filter(
      (message) => isSince(message, pausedAtMs) && !continues(message, partial),
    );
    for (const message of foreign) await this.#deleteOrphan(dialog, message);
    if (foreign.length) {
      console.log(
        `[orphan-watcher] paused sweep: removed ${foreign.length} foreign message(s) in dialog ${dialog.dialogServerId}`,
      );
    }
    return { items: items.filter((message) => !foreign.includes(message)), deleted: foreign.length };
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

  /** What the dialog has when the watch begins is never an orphan. */
  async #prime(watch: Watch) {
    const { messages = [] } = await this.#client.getDialog(watch.dialogServerId);
    for (const { id } of messages) watch.knownIds.add(id);
    const kept = answersBehindLast(messages).find((message) => isSimilar(message, watch.stopPrefix));
    watch.baselineId ??= kept?.id ?? null;
    watch.isPrimed = true;
  }

  async #look(watch: Watch) {
    if (Date.now() - watch.startedAtMs > MAX_LIFETIME_MS) return this.stop();
    if (!watch.isPrimed) await this.#prime(watch);
    const { messages = [] } = await this.#client.getDialog(watch.dialogServerId);
    const lastQuestion = findLastQuestion(messages);
    const prefix = lastQuestion ? watch.getAnswerPrefix(lastQuestion.id) : null;
    const answers = answersBehindLast(messages);
    // The answer itself has to be there and known again before anything beside it is judged.
    if (prefix === null || (prefix && !answers.some((answer) => beginsWith(answer, prefix)))) return;

    for (const message of answers) {
      if (this.#watch !== watch) return;
      if (watch.knownIds.has(message.id)) continue;
      watch.knownIds.add(message.id);
      if (!isSince(message, watch.startedAtMs) || beginsWith(message, prefix)) continue;
      const baseline = answers.find(({ id }) => id === watch.baselineId);
      if (baseline && isSimilar(message, baseline.content)) {
        if (await this.#merge(watch, baseline, message)) return;
        // The next look tries again.
        watch.knownIds.delete(message.id);
      } else if (isSimilar(message, watch.stopPrefix)) {
        watch.baselineId = message.id;
      } else {
        await this.#deleteOrphan(watch, message, () => this.#restoreStopped(watch, message));
      }
    }
  }

  /** Leaves the whole answer in place of its beginning, and ends the watch. False when the server could not do it. */
  async #merge(watch: Watch, baseline: ServiceMessage, full: ServiceMessage) {
    const { dialogServerId, localDialogId } = watch;
    try {
      await this.#client.deleteDialogMessage(dialogServerId, baseline.id);
    } catch (error) {
      if (!isFinal(error)) return false;
    }
    try {
      const row = await this.#messages.getByServerId(baseline.id);
      if (row?.dialog_id === localDialogId) {
        const { id: serverId, uuid, content } = full;
        await this.#messages.refreshFromServer(row.id, { uuid, serverId, content });
      }
    } catch (error) {
      console.warn("[orphan-watcher] merge refresh failed:", errorMessage(error));
    }
    if (this.#watch === watch) this.stop();
    watch.onEvent("orphan-fixed", { dialogId: localDialogId, dialogServerId });
    return true;
  }

  /** A pull may have put an orphan in the place of the stopped answer, which nobody else has. */
  async #restoreStopped({ stopPrefix, getStoppedId }: Watch, { id }: ServiceMessage) {
    const row = await this.#messages.getByServerId(id);
    if (!row || row.id !== getStoppedId()) return;
    await this.#messages.restoreStopped(row.id, markStopped(stopPrefix));
  }

  async #deleteOrphan(
    { dialogServerId, localDialogId, onEvent }: WatchedDialog,
    { id }: ServiceMessage,
    saveStopped = async () => {},
  ) {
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
    onEvent("orphan-deleted", { dialogId: localDialogId, dialogServerId, serverId: id });
  }
}

const findLastQuestion = (messages: ServiceMessage[]) => messages.findLast(({ role }) => role === "user");

/** Behind the last question. Without any question there are none. */
function answersBehindLast(messages: ServiceMessage[]) {
  const question = messages.findLastIndex(({ role }) => role === "user");
  return question < 0 ? [] : messages.slice(question + 1).filter(({ role }) => role === "assistant");
}

/** The clocks of the two sides need not agree to the second. */
function isSince(message: ServiceMessage, ms: number) {
  return timeOf(message) >= new Date(ms - STOP_AT_SKEW_MS).toISOString();
}

const isSimilar = ({ content }: ServiceMessage, text: string) =>
  u268PrefixSimilar(comparableAnswer(content), comparableAnswer(text));

/** The answer may have been resumed elsewhere, and have been short when it paused. */
function continues(message: ServiceMessage, partial: string) {
  const begin = comparableAnswer(partial);
  return isSimilar(message, partial) || (begin !== "" && comparableAnswer(message.content).startsWith(begin));
}

/** No answer begins with an empty text. */
function beginsWith({ content }: ServiceMessage, prefix: string) {
  const begin = answerPrefix(content);
  return prefix !== "" && (begin.startsWith(prefix) || prefix.startsWith(begin));
}

/** Nothing will change by asking again. */
const isFinal = (error: unknown) => error instanceof AuthError || [403, 404].includes(statusOf(error) ?? 0);
