import { EventSource } from "../../../platform/EventSource.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { ServerError } from "../../utils/serviceErrors.ts";
import {
  ANSWER_EVENTS,
  type AnswerStreamCallbacks,
  type AnswerStreamDone,
  type AnswerStreamEvent,
  readDone,
} from "./answerEvents.ts";

type Opening = {
  /** Settles where the stream is and with whose session it is asked for. */
  findRequest: () => Promise<{ address: string; headers: Record<string, string> }>;
  /** Makes it a POST. */
  body?: object;
  /** The whole answer at once, for when the connection fails. */
  fallBack?: (() => Promise<AnswerStreamDone>) | undefined;
};

const SHOWN_LENGTH = 200;
const ERROR_LENGTH = 2000;
/** Counted in characters. Each word comes in an event of its own, so an answer of ten chapters needs up to two million. */
const MAX_LENGTH = 8_000_000;

/** One answer on its way from the server. It never connects again, and tells nothing when the server just stops. */
export class AnswerStreamHandle {
  /** Settles when the connection is there or will never be. */
  readonly waitForOpenOrError: Promise<void>;
  readonly #settle: () => void;
  readonly #callbacks: AnswerStreamCallbacks;
  readonly #fallBack: Opening["fallBack"];
  #source: EventSource | null = null;
  #isOver = false;

  #receivedLength = 0;
  #openedAtMs: number | null = null;
  readonly #eventTypes = new Map<string, number>();
  #lastType: string | null = null;
  #lastData: string | null = null;
  #errorSeen: string | null = null;
  #docPlanEmpty = false;

  constructor({ fallBack, ...opening }: Opening, callbacks: AnswerStreamCallbacks) {
    this.#callbacks = callbacks;
    this.#fallBack = fallBack;
    const { promise, resolve } = Promise.withResolvers<void>();
    this.waitForOpenOrError = promise;
    this.#settle = resolve;
    // Whoever opens a stream keeps it first, and only then hears of it.
    queueMicrotask(() => this.#open(opening));
  }

  /** From now on no callback is made. */
  abort() {
    this.#isOver = true;
    this.#source?.close();
  }

  /** How far the stream has come. `lastData` is a piece of what the user reads, so it belongs in no log. */
  getDebugInfo() {
    return {
      opened: this.#openedAtMs !== null,
      openedAgoMs: this.#openedAtMs === null ? null : Date.now() - this.#openedAtMs,
      eventTypes: Object.fromEntries(this.#eventTypes),
      totalEvents: this.#eventTypes.values().reduce((sum, count) => sum + count, 0),
      lastType: this.#lastType,
      lastData: this.#lastData,
      errorSeen: this.#errorSeen,
    };
  }

  async #open({ findRequest, body }: Opening) {
    if (this.#isOver) return;
    this.#callbacks.onStatus?.("connecting");
    try {
      const { address, headers } = await findRequest();
      if (this.#isOver) return;
      console.log("[GraphRag] opening", address);
      this.#source = new EventSource(address, {
        method: body ? "POST" : "GET",
        headers: body ? { ...headers, "Content-Type": "application/json" } : headers,
        body: body ? JSON.stringify(body) : null,
        pollingInterval: 0,
      });
      this.#source.addEventListener("open", () => this.#noteOpened());
      this.#source.addEventListener("message", ({ data }) => this.#read(data));
      this.#source.addEventListener("heartbeat", () => {
        if (!this.#isOver) this.#callbacks.onHeartbeat?.();
      });
      this.#source.addEventListener("error", ({ message }) => this.#failConnection(message || "unknown"));
    } catch (error) {
      this.#fail(error);
    }
  }

  #noteOpened() {
    if (this.#isOver) return;
    console.log("[GraphRag] SSE open");
    this.#openedAtMs = Date.now();
    this.#callbacks.onStatus?.("Подключение...");
    this.#settle();
  }

  #read(data: string) {
    if (this.#isOver) return;
    this.#receivedLength += data.length;
    // Main process and windows keep all that has come.
    if (this.#receivedLength > MAX_LENGTH)
      return this.#fail(new ServerError("Ответ слишком длинный — показано его начало"));
    const event = parseEvent(data);
    if (!event) return console.warn("[GraphRag] failed to parse message of", data.length, "characters");
    const type = typeof event.type === "string" ? event.type : "";
    this.#lastType = type;
    this.#lastData = data.slice(0, SHOWN_LENGTH);
    this.#eventTypes.set(type || "(empty)", (this.#eventTypes.get(type || "(empty)") ?? 0) + 1);
    // The pieces of the text would fill the log, and what they say is nobody's business there.
    if (type !== "content") console.log("[GraphRag]", type || "(empty)", Object.keys(event).join(" "));

    if (type === "document_plan") {
      this.#docPlanEmpty ||= event.piece_count === 0;
    } else if (["done", "complete", "end"].includes(type)) {
      this.abort();
      this.#callbacks.onDone?.({ ...readDone(event), docPlanEmpty: this.#docPlanEmpty });
    } else if (type === "error") {
      const message = event.message ? String(event.message) : "Сервер сообщил об ошибке";
      this.#fail(new ServerError(message.slice(0, ERROR_LENGTH)));
    } else if (Object.hasOwn(ANSWER_EVENTS, type)) {
      ANSWER_EVENTS[type]?.(event, this.#callbacks);
    }
  }

  #failConnection(message: string) {
    if (this.#isOver) return;
    this.#errorSeen = message;
    if (this.#fallBack) this.#answerAtOnce(this.#fallBack);
    else this.#fail(new Error(`SSE error: ${message}`));
  }

  async #answerAtOnce(fallBack: () => Promise<AnswerStreamDone>) {
    this.#callbacks.onStatus?.("Переключение на запасной режим...");
    this.#source?.close();
    try {
      const done = await fallBack();
      if (this.#isOver) return;
      this.#callbacks.onToken?.(done.answer);
      this.#callbacks.onDone?.(done);
      this.#settle();
    } catch (error) {
      this.#fail(error);
    }
  }

  #fail(error: unknown) {
    if (this.#isOver) return;
    console.warn("[GraphRag] the stream has failed:", errorMessage(error));
    this.abort();
    this.#callbacks.onError?.(error);
    this.#settle();
  }
}

/** An event without data is one without a type. */
function parseEvent(data: string): AnswerStreamEvent | null {
  try {
    const event: unknown = JSON.parse(data || "{}");
    return typeof event === "object" && event !== null ? (event as AnswerStreamEvent) : null;
  } catch {
    return null;
  }
}
