import type { makeWire } from "./makeWire.ts";
import type { PageMessage, PlainTransport, ShellMessage } from "./messages.ts";

/**
 * Puts the object that `makeBridge` answers before the page's own scripts. Everything it works with is held in
 * closures, so a page can neither reach nor replace it. Runs in the page as text.
 */
export function installBridge(
  wireMaker: typeof makeWire,
  makeBridge: (transport: PlainTransport) => unknown,
  portEvent: string,
) {
  const { pack, unpack } = wireMaker();
  const listeners = new Map<string, (payload: unknown) => void>();
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>();
  let lastId = 0;
  let port: MessagePort;
  const post = (message: PageMessage) => port.postMessage(pack(message));

  function receive({ data }: MessageEvent) {
    const message = unpack(data) as ShellMessage;
    if (message.kind === "event") {
      listeners.get(message.channel)?.(message.payload);
      return;
    }
    const call = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.kind === "reply") call?.resolve(message.payload);
    else call?.reject(new Error(message.message));
  }

  // Comes once, before any script of the page runs.
  const takePort = (event: Event) => {
    event.stopImmediatePropagation();
    port = (event as MessageEvent).ports[0] as MessagePort;
    port.onmessage = receive;
  };
  addEventListener(portEvent, takePort, { once: true, capture: true });

  const bridge = makeBridge({
    invoke(channel, payload) {
      return new Promise((resolve, reject) => {
        lastId += 1;
        const id = lastId;
        try {
          post({ kind: "invoke", id, channel, payload });
          waiting.set(id, { resolve, reject });
        } catch (error) {
          reject(new Error(`Error invoking remote method '${channel}': ${error}`));
        }
      });
    },
    send: (channel, payload) => post({ kind: "send", channel, payload }),
    on: (channel, listener) => listeners.set(channel, listener),
  });
  Object.defineProperty(window, "desktop", { value: Object.freeze(bridge), enumerable: true });

  // The page never gets a window of its own making, and it may close its own as if the user did.
  window.open = (url = "") => {
    post({ kind: "open-window", url: new URL(url, location.href).href });
    return null;
  };
  window.close = () => post({ kind: "close-window" });
}
