import type { MessageRepository } from "../../repositories/MessageRepository.ts";
import { answerPrefix, comparableAnswer, u268PrefixSimilar } from "../../utils/answerTexts.ts";
import type { ChatEvents, Emit } from "../../utils/bridgeEvents.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { AuthError, statusOf } from "../../utils/serviceErrors.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";

type Needs = {
  client: Pick<SavrionClient, "getDialog" | "deleteDialogMessage">;
  messages: Pick<MessageRepository, "getByServerId" | "refreshFromServer" | "deleteByServerId">;
};

type WatchedDialog = {
  dialogServerId: number;
  localDialogId: number;
  onEvent: Emit<ChatEvents>;
};

type WatchOptions = WatchedDialog & {
  /** The answer as far as it had come when it was stopped. */
  stopPrefix: string;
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
  /** What the server kept of the stopped answer. */
  baseline: ServiceMessage | null;
  /** The whole of that answer, which takes the place of the baseline. */
  full: ServiceMessage | null;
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
      baseline: null,
      full: null,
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
    const lastQuestion = items.findLast(({ role }) => role === "user");
    // Somebody has asked something else since, and that may have been answered.
    if (!lastQuestion || timeOf(lastQuestion) > askedAt) return nothing;

    const foreign = answersBehind(lastQuestion, items).filter(
      (message) => isSince(message, pausedAtMs) && !isSimilar(message, partial),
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
    const answers = messages.filter(({ role }) => role === "assistant");
    for (const { id } of answers) watch.knownIds.add(id);
    watch.baseline ??= answers.find((message) => isSimilar(message, watch.stopPrefix)) ?? null;
    watch.isPrimed = true;
  }

  async #look(watch: Watch) {
    if (Date.now() - watch.startedAtMs > MAX_LIFETIME_MS) return this.stop();
    if (!watch.isPrimed) await this.#prime(watch);
    if (watch.full && (await this.#merge(watch, watch.full))) return;

    const { messages = [] } = await this.#client.getDialog(watch.dialogServerId);
    const lastQuestion = messages.findLast(({ role }) => role === "user");
    if (!lastQuestion) return;
    const answers = answersBehind(lastQuestion, messages);
    const prefix = watch.getAnswerPrefix(lastQuestion.id);
    // The answer itself has to be there and known again before anything beside it is judged.
    if (prefix === null || (prefix && !answers.some((answer) => beginsWith(answer, prefix)))) return;

    for (const message of answers) {
      if (this.#watch !== watch) return;
      if (watch.knownIds.has(message.id)) continue;
      watch.knownIds.add(message.id);
      if (!isSince(message, watch.startedAtMs) || beginsWith(message, prefix)) continue;
      if (watch.baseline && isSimilar(message, watch.baseline.content)) {
        watch.full = message;
        if (await this.#merge(watch, message)) return;
      } else if (isSimilar(message, watch.stopPrefix)) {
        watch.baseline = message;
      } else {
        await this.#deleteOrphan(watch, message);
      }
    }
  }

  /** Leaves the whole answer in place of its beginning. False when the server has to be asked again. */
  async #merge(watch: Watch, full: ServiceMessage) {
    const { baseline, dialogServerId, localDialogId } = watch;
    if (!baseline) return false;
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

  async #deleteOrphan({ dialogServerId, localDialogId, onEvent }: WatchedDialog, { id }: ServiceMessage) {
    console.log(`[orphan-watcher] DELETE orphan msg id=${id}`);
    try {
      await this.#client.deleteDialogMessage(dialogServerId, id);
    } catch (error) {
      return console.warn("[orphan-watcher] DELETE failed:", errorMessage(error));
    }
    // The next pull drops what stays here.
    await this.#messages.deleteByServerId(id).catch(() => {});
    onEvent("orphan-deleted", { dialogId: localDialogId, dialogServerId, serverId: id });
  }
}

const timeOf = ({ created, created_at }: ServiceMessage) => created ?? created_at ?? "";

function answersBehind(question: ServiceMessage, messages: ServiceMessage[]) {
  return messages.slice(messages.indexOf(question) + 1).filter(({ role }) => role === "assistant");
}

/** The clocks of the two sides need not agree to the second. */
function isSince(message: ServiceMessage, ms: number) {
  return timeOf(message) >= new Date(ms - STOP_AT_SKEW_MS).toISOString();
}

const isSimilar = ({ content }: ServiceMessage, text: string) =>
  u268PrefixSimilar(comparableAnswer(content), comparableAnswer(text));

/** No answer begins with an empty text. */
function beginsWith({ content }: ServiceMessage, prefix: string) {
  const begin = answerPrefix(content);
  return prefix !== "" && (begin.startsWith(prefix) || prefix.startsWith(begin));
}

/** Nothing will change by asking again. */
const isFinal = (error: unknown) => error instanceof AuthError || [403, 404].includes(statusOf(error) ?? 0);
