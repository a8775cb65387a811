/*
 * Sends each message of a page to those registered for its channel. A report goes to all listeners
 * in the order of their registration and gets no answer; a request goes to one handler, and its
 * result or error returns under the request's id.
 */
import type { DesktopShell } from "./DesktopShell.ts";
import type { Answer } from "./PageLink.ts";
import type { PageMessage } from "./page/messages.ts";

export type Handler = (payload: unknown, pageId: number) => unknown;

/** Who in the main process answers which messages of the pages. */
export class Channels {
  readonly #handlers = new Map<string, Handler>();
  readonly #listeners = new Map<string, Handler[]>();

  readonly handle: DesktopShell["handle"] = (channel, handler) => {
    // A later handler for the same channel takes the place of the earlier one.
    this.#handlers.set(channel, handler as Handler);
  };

  readonly onReport: DesktopShell["onReport"] = (channel, listener) => {
    this.#listeners.set(channel, [...(this.#listeners.get(channel) ?? []), listener as Handler]);
  };

  readonly receive = async (message: PageMessage, pageId: number, answer: Answer) => {
    if (message.kind === "send") {
      for (const listener of this.#listeners.get(message.channel) ?? []) listener(message.payload, pageId);
    } else if (message.kind === "invoke") {
      const { id, channel, payload } = message;
      try {
        const handler = this.#handlers.get(channel);
        if (!handler) throw new Error("no handler is registered");
        // Awaited inside the `try`, so that a rejected promise becomes a failure just like a
        // thrown error.
        answer({ kind: "reply", id, payload: await handler(payload, pageId) });
      } catch (error) {
        answer({ kind: "failure", id, message: `Error invoking remote method '${channel}': ${error}` });
      }
    }
  };
}
