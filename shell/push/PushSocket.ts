import { bufferWithTimeout } from "../../src/domain/services/client/answers.ts";
import { briefTopic } from "../../src/domain/utils/briefTopic.ts";
import { createQueue } from "../../src/domain/utils/createQueue.ts";
import { ReceivedMessages } from "./ReceivedMessages.ts";

/** `subject` names what the message is about. */
export type PushServerMessage = { text: string; id: string | null; subject: string };

type Listeners = {
  /** Tells whether the message is safe; one that is not comes again. */
  onPayload: (message: PushServerMessage) => Promise<boolean>;
  /** This message and all before it are safe. */
  onMsgId: (id: string) => void;
};

const RECONNECT_DELAYS_MS = [5000, 10_000, 30_000, 60_000] as const;
/** After such a silence nobody knows whether the connection still stands. */
const STALE_MS = 150_000;
const WATCHDOG_TICK_MS = 60_000;
const PROBE_LIMIT_MS = 8000;
const MAX_ANSWER_BYTES = 16 * 1024 ** 2;

/** Listens to this computer's topic on the push server, and asks for what came while it could not. */
export class PushSocket {
  readonly #listeners: Listeners;
  readonly #messages = new ReceivedMessages();
  readonly #inTurn = createQueue();
  #topic: string | null = null;
  #address = "";
  #isPaused = false;
  #socket: WebSocket | null = null;
  #lastEventAt = 0;
  #reconnectStep = 0;
  #reconnectTimer: NodeJS.Timeout | undefined;
  #watchdog: NodeJS.Timeout | undefined;
  #isProbing = false;

  constructor(listeners: Listeners) {
    this.#listeners = listeners;
  }

  /** Called again for the same topic, it leaves the connection alone. */
  start(topic: string, address: string, sinceId: string | null) {
    if (sinceId || topic !== this.#topic) this.#messages.lastMsgId = sinceId;
    if (topic !== this.#topic) {
      this.#topic = topic;
      this.#address = address;
      this.#connect();
    }
    this.#watchdog ??= setInterval(() => this.#watch(), WATCHDOG_TICK_MS).unref();
  }

  stop() {
    this.#topic = null;
    clearInterval(this.#watchdog);
    this.#watchdog = undefined;
    this.#disconnect();
  }

  /** Brings what the topic still has; tells whether the server has given it all, and all of it is safe. */
  async catchUp() {
    const status = await this.#ask();
    // Those before are still being handled.
    await this.#inTurn(async () => {});
    return status === 200 && !this.#messages.isIncomplete;
  }

  /** Nothing comes until `resume`, also after another `start`. */
  pause() {
    this.#isPaused = true;
    this.#disconnect();
  }

  resume() {
    this.#isPaused = false;
    this.#connect();
  }

  /** The old connection may be dead without a word. */
  renew() {
    this.#reconnectStep = 0;
    this.#connect();
  }

  #connect() {
    this.#disconnect();
    if (this.#topic === null || this.#isPaused) return;
    const address = this.#withLastId(this.#address);
    this.#log(`connect ${address}`);
    this.#lastEventAt = Date.now();
    const socket = new WebSocket(address);
    this.#socket = socket;
    socket.addEventListener("open", () => {
      if (socket !== this.#socket) return;
      this.#log("WS open");
      this.#reconnectStep = 0;
      this.#lastEventAt = Date.now();
    });
    socket.addEventListener("message", ({ data }) => {
      if (socket === this.#socket) this.#take(data);
    });
    // It follows every failure, too.
    socket.addEventListener("close", ({ code }) => {
      if (socket !== this.#socket) return;
      this.#log(`WS closed: ${code}`);
      this.#socket = null;
      this.#reconnectLater();
    });
  }

  /** What the old connection still tells is not heard any more. */
  #disconnect() {
    clearTimeout(this.#reconnectTimer);
    const socket = this.#socket;
    this.#socket = null;
    socket?.close();
  }

  #reconnectLater() {
    const delayMs = RECONNECT_DELAYS_MS[this.#reconnectStep] ?? RECONNECT_DELAYS_MS[3];
    this.#reconnectStep += 1;
    this.#log(`reconnect in ${delayMs}ms`);
    this.#reconnectTimer = setTimeout(() => this.#connect(), delayMs);
  }

  #take(frame: unknown) {
    const envelope = parseEnvelope(frame);
    if (envelope === undefined) return;
    // Whatever it says, the connection stands.
    this.#lastEventAt = Date.now();
    if (envelope?.event !== "message") return;
    const id = textOf(envelope.id) || null;
    if (id !== null && !this.#messages.take(id)) {
      this.#log(`duplicate message ${id} — skip`);
      return;
    }
    this.#log(`push message on topic=${this.#topic}`);
    void this.#handle({ text: textOf(envelope.message), id, subject: textOf(envelope.title) });
  }

  async #handle(message: PushServerMessage) {
    const { text, id } = message;
    // In turn, so that the history has them in their order.
    const isSafe =
      text === "" || (await this.#inTurn(() => this.#listeners.onPayload(message)).catch(() => false));
    if (id === null) return;
    const lastMsgId = this.#messages.settle(id, isSafe ? "safe" : "lost");
    if (lastMsgId !== null) this.#listeners.onMsgId(lastMsgId);
  }

  async #watch() {
    const socket = this.#socket;
    const isQuiet = () => Date.now() - this.#lastEventAt > STALE_MS;
    if (!socket || this.#isProbing || !(isQuiet() || this.#messages.isIncomplete)) return;
    this.#isProbing = true;
    const isReachable = (await this.#ask()) !== null;
    this.#isProbing = false;
    if (socket !== this.#socket || !isQuiet()) return;
    const silence = `${Date.now() - this.#lastEventAt}ms`;
    if (isReachable && socket.readyState === WebSocket.OPEN) {
      this.#log(`watchdog: quiet ${silence} but server reachable — keep socket`);
      this.#lastEventAt = Date.now();
    } else {
      this.#log(`watchdog: no WS envelopes for ${silence}, probe failed — reconnect`);
      this.#connect();
    }
  }

  /** Asks for missed messages without the socket. Answers the HTTP status, null when the server doesn't answer at all. */
  async #ask() {
    const address = this.#address.replace(/^ws/, "http").replace(/\/ws$/, "/json?poll=1");
    try {
      const response = await fetch(this.#withLastId(address), {
        headers: { "User-Agent": "Korvan PushBridge liveness" },
        redirect: "manual",
        signal: AbortSignal.timeout(PROBE_LIMIT_MS),
      });
      const answer = await bufferWithTimeout(response, { maxBytes: MAX_ANSWER_BYTES });
      for (const line of answer.toString().split("\n")) this.#take(line);
      return response.status;
    } catch {
      return null;
    }
  }

  /** Nothing else has ever come on this topic, so without a last message all of it is wanted. */
  #withLastId(address: string) {
    const url = new URL(address);
    url.searchParams.set("since", this.#messages.lastMsgId ?? "all");
    return url.href;
  }

  #log(text: string) {
    const topic = this.#topic;
    console.log(`[push-bridge] ${topic === null ? text : text.replaceAll(topic, briefTopic(topic))}`);
  }
}

type NtfyEnvelope = { event?: unknown; id?: unknown; message?: unknown; title?: unknown } | null;

/** Undefined for what is no envelope at all. */
function parseEnvelope(frame: unknown): NtfyEnvelope | undefined {
  try {
    return JSON.parse(String(frame));
  } catch {
    return undefined;
  }
}

const textOf = (value: unknown) => (typeof value === "string" ? value : "");
