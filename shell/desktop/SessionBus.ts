import { connect, type Socket } from "node:net";
import type { MessageBus } from "@homebridge/dbus-native";
import { within } from "./within.ts";

declare module "@homebridge/dbus-native" {
  // The package describes only a part of what it does.
  export function createClient(options: { stream: Socket }): MessageBus;
  interface MessageBus {
    /** Set once the bus has welcomed us. */
    name?: string;
    addMatch(rule: string): void;
    sendSignal(path: string, service: string, name: string, signature: string, body: unknown[]): void;
  }
}

type Message = { type: number; interface?: string; member?: string; body?: unknown[] };
type Connection = { bus: MessageBus; lost: Promise<never> };
type Call = { service: string; path: string; method: string; signature?: string; body?: unknown[] };

const SIGNAL = 4;
const LIMIT_MS = 5000;

/**
 * The D-Bus of the user's session. One connection is made with the first use and kept: answers to a card come back on
 * it, and a launcher forgets what it was told when it ends. When it is lost, the next use makes another.
 */
export class SessionBus {
  readonly #sender: string;
  readonly #onSignal: (name: string, values: unknown[]) => void;
  #connection: Promise<Connection> | null = null;

  /** `onSignal` hears what the service `sender` tells everybody. */
  constructor({ sender, onSignal }: { sender: string; onSignal: (name: string, values: unknown[]) => void }) {
    this.#sender = sender;
    this.#onSignal = onSignal;
  }

  /** Answers the first value of the reply. */
  async call({ service, method, ...call }: Call): Promise<unknown> {
    const { bus, lost } = await this.#connected();
    const answer = new Promise((resolve, reject) => {
      bus.invoke({ ...call, destination: service, interface: service, member: method }, (error, value) =>
        error ? reject(new Error(error.message || error.name)) : resolve(value),
      );
    });
    return await within(LIMIT_MS, Promise.race([answer, lost]), `${service} does not answer`);
  }

  async tell(path: string, service: string, name: string, signature: string, body: unknown[]) {
    const { bus } = await this.#connected();
    bus.sendSignal(path, service, name, signature, body);
  }

  #connected() {
    this.#connection ??= this.#connect().catch((error) => {
      this.#connection = null;
      throw error;
    });
    return this.#connection;
  }

  async #connect(): Promise<Connection> {
    // It takes a tenth of a second to load, which the first window must not wait for.
    const { createClient } = await import("@homebridge/dbus-native");
    const bus = createClient({ stream: socketOf(process.env.DBUS_SESSION_BUS_ADDRESS) });
    const lost = new Promise<never>((_, reject) => {
      bus.connection.on("error", reject);
      bus.connection.on("end", () => reject(new Error("it has ended")));
    });
    lost.catch((error) => {
      this.#connection = null;
      // One that was never there is the failure of whoever wanted it.
      if (bus.name) console.warn("[desktop] session bus lost:", error.message);
    });
    bus.addMatch(`type='signal',sender='${this.#sender}',interface='${this.#sender}'`);
    bus.connection.on("message", ({ type, interface: sender, member, body = [] }: Message) => {
      if (type !== SIGNAL || sender !== this.#sender || !member) return;
      // It may stand right behind the answer that it belongs to, and must not overtake it.
      setImmediate(() => this.#onSignal(member, body));
    });
    return { bus, lost };
  }
}

/** Connects to the first address of the list that a local bus can have. */
export function socketOf(addresses: string | undefined) {
  const [found, kind, name = ""] = /unix:(path|abstract)=([^,;]+)/.exec(addresses ?? "") ?? [];
  if (!found) throw new Error("There is no session bus");
  // An abstract socket has no file.
  return connect((kind === "abstract" ? "\0" : "") + decodeURIComponent(name));
}
