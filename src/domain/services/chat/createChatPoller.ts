import { errorMessage } from "../../utils/errorMessage.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";

type Watch = {
  dialogServerId: number;
  findAnswer: (messages: ServiceMessage[]) => ServiceMessage | undefined;
  /** How many messages the dialog had when the question was sent. */
  baselineCount?: number;
  onStatus: (label: string) => void;
  onNewAssistant: (message: ServiceMessage) => void;
  onGiveUp: () => void;
};

/** Divides all times, so that tests see hours pass. */
const SCALE =
  Number(process.env.KORVAN_TEST_POLLER_SCALE) > 0 ? Number(process.env.KORVAN_TEST_POLLER_SCALE) : 1;
const scaled = (ms: number) => Math.max(1, Math.round(ms / SCALE));

/** The longer an answer takes, the more slowly it is asked for. */
const FAST = { untilMs: scaled(5 * 60_000), intervalMs: scaled(20_000), label: "Поиск источников" };
const MID = { untilMs: scaled(30 * 60_000), intervalMs: scaled(40_000), label: "Анализ" };
const SLOW = { intervalMs: scaled(120_000), label: "Генерация ответа" };
export const LONGEST_WAIT_MS = scaled(40 * 60_000);
/** For what may follow the answer, which nobody waits for. */
export const LATE_INTERVAL_MS = scaled(60_000);
const STALLED_TICKS_BEFORE_FETCH = 2;
const LISTED_DIALOGS = 20;

export type ChatPoller = ReturnType<typeof createChatPoller>;

/**
 * Looks for an answer in the dialog on the server, when its stream cannot be relied on. The list of dialogs is asked
 * first, as a whole dialog is much to fetch.
 */
export function createChatPoller(client: Pick<SavrionClient, "getDialogs" | "getDialog">) {
  let watch: Watch | null = null;
  let timer: NodeJS.Timeout | undefined;
  let startedAtMs = 0;
  let ticks = 0;
  let baseline = 0;
  let stalledTicks = 0;

  function stop() {
    clearTimeout(timer);
    watch = null;
  }

  async function tick(current: Watch) {
    ticks += 1;
    const elapsedMs = performance.now() - startedAtMs;
    const tier = elapsedMs < FAST.untilMs ? FAST : elapsedMs < MID.untilMs ? MID : SLOW;
    current.onStatus(tier.label);
    const isLast = elapsedMs >= LONGEST_WAIT_MS;
    const answer = await look(current, { isLast }).catch((error) => {
      console.warn(`[ChatPoller] ${isLast ? "final check failed" : "tick error"}:`, errorMessage(error));
    });
    if (watch !== current) return;
    if (answer || isLast) stop();
    if (answer) current.onNewAssistant(answer);
    else if (isLast) current.onGiveUp();
    else timer = setTimeout(tick, tier.intervalMs, current);
  }

  async function look(current: Watch, { isLast }: { isLast: boolean }) {
    const count = isLast ? 0 : await countMessages(client, current.dialogServerId);
    if (watch !== current) return;
    stalledTicks = count > baseline ? 0 : stalledTicks + 1;
    if (!isLast && count <= baseline && stalledTicks < STALLED_TICKS_BEFORE_FETCH) return;

    stalledTicks = 0;
    const { messages = [] } = await client.getDialog(current.dialogServerId);
    // Messages that are no answer are not worth a second fetch.
    baseline = Math.max(baseline, count, messages.length);
    return current.findAnswer(messages);
  }

  return {
    start(next: Watch) {
      if (watch) return console.warn("[ChatPoller] start() called while already active — ignoring");
      watch = next;
      startedAtMs = performance.now();
      ticks = 0;
      baseline = next.baselineCount ?? 0;
      stalledTicks = 0;
      timer = setTimeout(tick, 0, next);
    },
    /** None of the callbacks is called any more. */
    stop,
    isRunning: () => watch !== null,
    getCount: () => ticks,
  };
}

/** How many the dialog has on the server; 0 when it is too old for the first page of the list. */
export async function countMessages(client: Pick<SavrionClient, "getDialogs">, dialogServerId: number) {
  const { items } = await client.getDialogs({ limit: LISTED_DIALOGS });
  return items.find(({ id }) => id === dialogServerId)?.message_count ?? 0;
}
