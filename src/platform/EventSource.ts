import { guardedFetch } from "./guardedFetch.ts";

/** Counted in characters. Even the longest answer of the assistant is a small part of it. */
const MAX_EVENT_LENGTH = 64 * 1024 ** 2;
const MAX_ERROR_LENGTH = 64 * 1024;

type Message = { type: string; data: string; url: string; lastEventId: string | null };

type Events = {
  open: { type: "open" };
  message: Message;
  heartbeat: { type: "heartbeat"; data: ""; url: string };
  error:
    | { type: "error"; message: string; xhrStatus: number; xhrState: 4 }
    | { type: "exception"; message: string; error: unknown }
    | { type: "timeout"; message: "timeout" };
  close: { type: "close" };
};
type EventOf<Type extends string> = Type extends keyof Events ? Events[Type] : Message;
type Listener = (event: never) => void;

type Options = {
  method?: string | null;
  headers?: Record<string, string> | null;
  body?: string | null;
  /** How long a connection may last; 0 for ever. */
  timeout?: number | null;
  timeoutBeforeConnection?: number | null;
  /** Wait before the next connection; 0 connects once. */
  pollingInterval?: number | null;
  lineEndingCharacter?: "\r\n" | "\n" | "\r" | null;
  /** Closes the source for good. */
  signal?: AbortSignal | null;
};

/**
 * Server-sent events over a request of any method, with headers and a body. It connects again after an answer
 * has ended, never after the connection itself has failed.
 */
export class EventSource {
  static readonly ERROR = -1;
  static readonly CONNECTING = 0;
  static readonly OPEN = 1;
  static readonly CLOSED = 2;

  readonly url: string;
  status: number = EventSource.CONNECTING;
  lastEventId: string | null = null;
  /** The server may change it. */
  interval: number;
  lineEndingCharacter: string | null;

  readonly #request: { method: string; headers: Record<string, string>; body: string | undefined };
  readonly #timeout: number;
  readonly #signal: AbortSignal | null;
  readonly #closeOnSignal = () => this.close();
  readonly #listeners = new Map<string, Listener[]>(
    ["open", "message", "error", "close"].map((type) => [type, []]),
  );
  #abort = new AbortController();
  #connectTimer: NodeJS.Timeout | undefined;
  #timeoutTimer: NodeJS.Timeout | undefined;
  /** What has arrived since the last blank line. */
  #text = "";
  /** Its end, where a blank line may have begun. */
  #textEnd = "";
  #eventType = "";

  constructor(url: string | URL, options: Options = {}) {
    if (!url) throw new SyntaxError("[EventSource] Invalid URL argument.");
    this.url = String(url);
    this.#request = {
      method: options.method || "GET",
      headers: options.headers ?? {},
      body: options.body || undefined,
    };
    this.#timeout = options.timeout ?? 0;
    this.interval = options.pollingInterval ?? 5000;
    this.lineEndingCharacter = options.lineEndingCharacter || null;
    this.#signal = options.signal ?? null;
    this.#signal?.addEventListener("abort", this.#closeOnSignal);
    this.#connectAfter(options.timeoutBeforeConnection ?? 500);
  }

  /** One connection, until its end. An earlier one that still runs is given up. */
  async open() {
    // A signal that was aborted before the first connection has told nobody.
    if (this.#signal?.aborted) this.close();
    if (this.status === EventSource.CLOSED) return;
    this.#stop();
    const { signal } = this.#abort;
    this.status = EventSource.CONNECTING;
    this.#text = "";
    this.#textEnd = "";
    this.#eventType = "";
    if (this.#timeout > 0) this.#timeoutTimer = setTimeout(() => this.#endForTimeout(), this.#timeout);
    try {
      const response = await guardedFetch(this.url, { ...this.#request, headers: this.#headers(), signal });
      if (signal.aborted) return;
      if (response.status >= 200 && response.status < 400) await this.#read(response, signal);
      else await this.#refuse(response, signal);
      if (!signal.aborted && this.interval > 0) this.#connectAfter(this.interval);
    } catch (error) {
      if (signal.aborted) return;
      // A listener may have failed while the answer was still coming.
      this.#stop();
      this.status = EventSource.ERROR;
      const message = error instanceof Error ? error.message : String(error);
      this.dispatch("error", { type: "exception", message, error });
    }
  }

  addEventListener<Type extends string>(type: Type, listener: (event: EventOf<Type>) => void) {
    this.#listeners.set(type, [...(this.#listeners.get(type) ?? []), listener]);
  }

  removeEventListener<Type extends string>(type: Type, listener: (event: EventOf<Type>) => void) {
    const listeners = this.#listeners.get(type);
    if (!listeners) return;
    this.#listeners.set(
      type,
      listeners.filter((known) => known !== listener),
    );
  }

  removeAllEventListeners(type?: string) {
    if (type !== undefined && !this.#listeners.has(type)) {
      throw new Error(`[EventSource] '${type}' type is not supported event type.`);
    }
    for (const known of type === undefined ? this.#listeners.keys() : [type]) this.#listeners.set(known, []);
  }

  dispatch<Type extends string>(type: Type, event: EventOf<Type>) {
    for (const listener of this.#listeners.get(type) ?? [])
      (listener as (event: EventOf<Type>) => void)(event);
  }

  close() {
    const isFirst = this.status !== EventSource.CLOSED;
    this.status = EventSource.CLOSED;
    this.#signal?.removeEventListener("abort", this.#closeOnSignal);
    this.#stop();
    if (isFirst) this.dispatch("close", { type: "close" });
  }

  #connectAfter(delayMs: number) {
    this.#connectTimer = setTimeout(() => {
      this.open().catch((error) => console.error("[EventSource] A listener failed:", error));
    }, delayMs);
  }

  /** Whoever waits for the connection finds its signal aborted and keeps quiet. */
  #stop() {
    clearTimeout(this.#connectTimer);
    clearTimeout(this.#timeoutTimer);
    this.#abort.abort();
    this.#abort = new AbortController();
  }

  #endForTimeout() {
    if (this.status !== EventSource.OPEN) return;
    this.dispatch("error", { type: "timeout", message: "timeout" });
    this.close();
  }

  #headers() {
    const headers = new Headers({
      Accept: "text/event-stream",
      "Cache-Control": "no-cache",
      "X-Requested-With": "XMLHttpRequest",
    });
    if (this.lastEventId !== null) headers.set("Last-Event-ID", this.lastEventId);
    for (const [name, value] of Object.entries(this.#request.headers)) headers.set(name, value);
    return Object.fromEntries(headers);
  }

  async #refuse(response: Response, signal: AbortSignal) {
    const message = await readStart(response).catch(() => "");
    if (signal.aborted) return;
    this.status = EventSource.ERROR;
    this.dispatch("error", { type: "error", message, xhrStatus: response.status, xhrState: 4 });
  }

  async #read(response: Response, signal: AbortSignal) {
    this.status = EventSource.OPEN;
    this.dispatch("open", { type: "open" });
    const decoder = new TextDecoder();
    for await (const chunk of response.body ?? []) {
      if (signal.aborted) return;
      this.#parse(decoder.decode(chunk, { stream: true }));
    }
    if (!signal.aborted) this.#parse(decoder.decode());
  }

  /** Reads up to the last blank line. What follows it waits, and is dropped at the end of the connection. */
  #parse(text: string) {
    this.#text += text;
    // Looking through all that waits, for each piece of a long event, would hold up the windows for minutes.
    const recent = this.#textEnd + text;
    this.lineEndingCharacter ??= firstLineEnding(recent);
    const ending = this.lineEndingCharacter;
    const rest = ending ? textAfterLast(ending.repeat(2), recent) : null;
    this.#textEnd = (rest ?? recent).slice(-3);
    if (!ending || rest === null) {
      if (this.#text.length > MAX_EVENT_LENGTH) throw new Error("An event never ends");
      return;
    }
    const lines = this.#text.slice(0, this.#text.length - rest.length).split(ending);
    this.#text = rest;

    const data: string[] = [];
    for (const line of lines) this.#readLine(line.trim(), data);
  }

  #readLine(line: string, data: string[]) {
    const [, field, value = ""] = line.match(/^(event|retry|data|id):?\s*(.*)$/s) ?? [];
    if (field === "event") this.#eventType = value;
    else if (field === "retry") this.interval = leadingInteger(value) ?? this.interval;
    else if (field === "data") data.push(value);
    else if (field === "id") this.lastEventId = value || null;
    else if (/^:\s*heartbeat$/.test(line)) {
      this.dispatch("heartbeat", { type: "heartbeat", data: "", url: this.url });
    } else if (line === "" && data.length) {
      const type = this.#eventType || "message";
      const event = { type, data: data.splice(0).join("\n"), url: this.url, lastEventId: this.lastEventId };
      this.#eventType = "";
      this.dispatch<string>(type, event);
    }
  }
}

async function readStart(response: Response) {
  const decoder = new TextDecoder();
  let text = "";
  for await (const chunk of response.body ?? []) {
    text += decoder.decode(chunk, { stream: true });
    if (text.length > MAX_ERROR_LENGTH) break;
  }
  return text;
}

function textAfterLast(mark: string, text: string) {
  const start = text.lastIndexOf(mark);
  return start < 0 ? null : text.slice(start + mark.length);
}

/** Null until it is certain: a carriage return at the very end may be half of a pair. */
function firstLineEnding(text: string) {
  const [ending = null] = text.match(/\r\n|\n|\r(?!$)/) ?? [];
  return ending;
}

function leadingInteger(text: string) {
  const number = Number.parseInt(text, 10);
  return Number.isNaN(number) ? null : number;
}
