import type { DevToolsSession } from "./DevToolsPipe.ts";
import { BINDING, type PageMessage, type ShellMessage } from "./pageScripts.ts";
import { makeWire } from "./wire.ts";

const { pack, unpack } = makeWire();

type Answer = (message: ShellMessage) => void;

/** Carries messages to and from whichever document a page shows. */
export class PageLink {
  readonly #session: DevToolsSession;
  /** Names the world of the document that listens now; null when there is none yet. */
  #contextId: number | null = null;
  /** Events in their order until the page has taken them, so that one sent during a load reaches the new document. */
  #outbox: string[] = [];

  constructor(session: DevToolsSession, onMessage: (message: PageMessage, answer: Answer) => void) {
    this.#session = session;
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name !== BINDING) return;
      if (payload === "ready") {
        this.#contextId = executionContextId;
        for (const text of this.#outbox) this.#deliver(text, executionContextId);
      } else if (payload.startsWith("page ")) {
        const message = unpack(payload.slice("page ".length)) as PageMessage;
        // The next document counts its requests anew, so an answer is for the one that asked.
        onMessage(message, (answer) => this.#post(pack(answer), executionContextId).catch(() => {}));
      }
    });
  }

  sendEvent(channel: string, payload: unknown) {
    const text = pack({ kind: "event", channel, payload } satisfies ShellMessage);
    this.#outbox.push(text);
    if (this.#contextId !== null) this.#deliver(text, this.#contextId);
  }

  /** Events of a page that has died are not kept for a later one. */
  forgetPage() {
    this.#contextId = null;
    this.#outbox = [];
  }

  async #deliver(text: string, contextId: number) {
    try {
      await this.#post(text, contextId);
      this.#outbox.splice(this.#outbox.indexOf(text), 1);
    } catch {
      if (this.#contextId === contextId) this.#contextId = null;
    }
  }

  #post(text: string, contextId: number) {
    return this.#session.call("Runtime.evaluate", {
      expression: `receive(${JSON.stringify(text)})`,
      contextId,
      silent: true,
    });
  }
}
