import { constants } from "node:buffer";
import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";

type Commands = ProtocolMapping.Commands;
type ProtocolEvents = ProtocolMapping.Events;
export type CommandName = keyof Commands;
export type Params<Name extends CommandName> = Commands[Name]["paramsType"][0];
export type Result<Name extends CommandName> = Commands[Name]["returnType"];
export type EventName = keyof ProtocolEvents;
export type EventParams<Name extends EventName> = ProtocolEvents[Name][0];

type Message = {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
};
type Waiting = { resolve: (result: unknown) => void; reject: (error: Error) => void; sessionId: string };
type Listener = (params: never) => void;

const BROWSER_SESSION = "";
const MESSAGE_END = 0;
/** At a longer message the browser closes its pipe and ends, with all windows. */
const MAX_BYTES = 100_000_000;

/** Commands and events of the browser, as JSON texts that end in a zero byte. */
export class DevToolsPipe {
  readonly #input: Writable;
  readonly #waiting = new Map<number, Waiting>();
  readonly #listeners = new Map<string, Listener[]>();
  #pieces: Buffer[] = [];
  #lastId = 0;
  #isClosed = false;

  constructor(input: Writable, output: Readable) {
    this.#input = input;
    output.on("data", (bytes: Buffer) => this.#read(bytes));
    output.on("close", () => this.#close());
    // A write after the browser's end fails late; whoever waits for an answer learns it from `close`.
    input.on("error", () => this.#close());
  }

  readonly browser = this.session(BROWSER_SESSION);

  session(sessionId: string): DevToolsSession {
    return {
      call: (name, params) => this.#call(sessionId, name, params),
      post: (name, params) => {
        this.#call(sessionId, name, params).catch(() => {});
      },
      on: (name, listener) => {
        const key = `${sessionId} ${name}`;
        this.#listeners.set(key, [...(this.#listeners.get(key) ?? []), listener as Listener]);
      },
      attached: (id) => this.session(id),
    };
  }

  /** Calls that still wait fail, and no event of the session comes any more. */
  #endSession(sessionId: string) {
    for (const key of this.#listeners.keys()) {
      if (key.startsWith(`${sessionId} `)) this.#listeners.delete(key);
    }
    for (const [id, waiting] of this.#waiting) {
      if (waiting.sessionId !== sessionId) continue;
      this.#waiting.delete(id);
      waiting.reject(new Error("The page has gone"));
    }
  }

  async #call<Name extends CommandName>(sessionId: string, method: Name, params?: Params<Name>) {
    if (this.#isClosed) throw new Error("The browser has ended");
    this.#lastId += 1;
    const id = this.#lastId;
    const message =
      sessionId === BROWSER_SESSION ? { id, method, params } : { id, method, params, sessionId };
    const text = `${JSON.stringify(message)}\0`;
    if (Buffer.byteLength(text) > MAX_BYTES) throw new Error(`${method}: too long for the browser`);
    this.#input.write(text);
    return new Promise<Result<Name>>((resolve, reject) => {
      this.#waiting.set(id, {
        resolve: resolve as (result: unknown) => void,
        reject: (error) => reject(new Error(`${method}: ${error.message}`)),
        sessionId,
      });
    });
  }

  #read(bytes: Buffer) {
    let rest = bytes;
    for (let end = rest.indexOf(MESSAGE_END); end >= 0; end = rest.indexOf(MESSAGE_END)) {
      const message = Buffer.concat([...this.#pieces, rest.subarray(0, end)]);
      this.#pieces = [];
      rest = rest.subarray(end + 1);
      // Only a form that somebody else's page sends is longer than a text can be. It waits for ever then.
      if (message.length <= constants.MAX_STRING_LENGTH) this.#receive(JSON.parse(message.toString()));
    }
    if (rest.length > 0) this.#pieces.push(rest);
  }

  #receive({ id, sessionId = BROWSER_SESSION, method, params, result, error }: Message) {
    if (id === undefined) {
      // That of a frame is told by the page that it was in.
      if (method === "Target.detachedFromTarget") {
        this.#endSession((params as EventParams<typeof method>).sessionId);
      }
      for (const listener of this.#listeners.get(`${sessionId} ${method}`) ?? []) listener(params as never);
      return;
    }
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (error) waiting?.reject(new Error(error.message));
    else waiting?.resolve(result);
  }

  #close() {
    this.#isClosed = true;
    for (const { reject } of this.#waiting.values()) reject(new Error("The browser has ended"));
    this.#waiting.clear();
  }
}

export type DevToolsSession = {
  call<Name extends CommandName>(name: Name, params?: Params<Name>): Promise<Result<Name>>;
  /** For commands whose failure only means that the page or the browser has gone meanwhile. */
  post<Name extends CommandName>(name: Name, params?: Params<Name>): void;
  on<Name extends EventName>(name: Name, listener: (params: EventParams<Name>) => void): void;
  /** Speaks with what `Target.attachedToTarget` has told of, by the id of its session. */
  attached(sessionId: string): DevToolsSession;
};
