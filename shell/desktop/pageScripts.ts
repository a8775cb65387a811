import { makeWire } from "./wire.ts";

/** The page's end of the messages. `on` called while the page is being set up misses no event. */
export type PageTransport = {
  invoke(channel: string, payload?: unknown): Promise<unknown>;
  send(channel: string, payload?: unknown): void;
  on(channel: string, listener: (payload: unknown) => void): void;
};

export type PageMessage =
  | { kind: "invoke"; id: number; channel: string; payload?: unknown }
  | { kind: "send"; channel: string; payload?: unknown };

export type ShellMessage =
  | { kind: "event"; channel: string; payload?: unknown }
  | { kind: "reply"; id: number; payload?: unknown }
  | { kind: "failure"; id: number; message: string };

/** Only scripts of this world see the binding to the main process. */
export const SHELL_WORLD = "korvan-shell";
export const BINDING = "korvanPost";

const PORT_EVENT = "korvan-port";

/**
 * Puts the object that `makeBridge` answers before the page's own scripts, on pages of `origin` only. Everything
 * it works with is held in closures, so a page can neither reach nor replace it.
 */
export function bridgeSetup(origin: string, makeBridge: string) {
  return whenOwnPage(origin, `(${installBridge})(${makeWire}, ${makeBridge}, ${JSON.stringify(PORT_EVENT)})`);
}

/** Runs after the bridge's setup, in a world that page scripts cannot enter. */
export function relaySetup(origin: string) {
  return whenOwnPage(origin, `(${connectPage})(${BINDING}, ${JSON.stringify(PORT_EVENT)})`);
}

function whenOwnPage(origin: string, script: string) {
  return `if (window === top && location.origin === ${JSON.stringify(origin)}) ${script};`;
}

function installBridge(
  wireMaker: typeof makeWire,
  makeBridge: (transport: PageTransport) => unknown,
  portEvent: string,
) {
  const { pack, unpack } = wireMaker();
  const listeners = new Map<string, (payload: unknown) => void>();
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  let lastId = 0;
  let port: MessagePort;
  const post = (message: PageMessage) => port.postMessage(pack(message));

  addEventListener(
    portEvent,
    (event) => {
      event.stopImmediatePropagation();
      port = (event as MessageEvent).ports[0] as MessagePort;
      port.onmessage = ({ data }) => {
        const message = unpack(data) as ShellMessage;
        if (message.kind === "event") {
          listeners.get(message.channel)?.(message.payload);
          return;
        }
        const call = waiting.get(message.id);
        waiting.delete(message.id);
        if (message.kind === "reply") call?.resolve(message.payload);
        else call?.reject(new Error(message.message));
      };
    },
    { once: true, capture: true },
  );

  const bridge = makeBridge({
    invoke(channel, payload) {
      return new Promise((resolve, reject) => {
        lastId += 1;
        const id = lastId;
        waiting.set(id, { resolve, reject });
        try {
          post({ kind: "invoke", id, channel, payload });
        } catch (error) {
          waiting.delete(id);
          reject(new Error(`Error invoking remote method '${channel}': ${error}`));
        }
      });
    },
    send: (channel, payload) => post({ kind: "send", channel, payload }),
    on: (channel, listener) => listeners.set(channel, listener),
  });
  Object.defineProperty(window, "desktop", { value: Object.freeze(bridge), enumerable: true });
}

function connectPage(postToShell: (text: string) => void, portEvent: string) {
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = ({ data }) => postToShell(`page ${data}`);
  Object.assign(globalThis, { receive: (text: string) => port1.postMessage(text) });
  dispatchEvent(new MessageEvent(portEvent, { ports: [port2] }));
  postToShell("ready");
}
