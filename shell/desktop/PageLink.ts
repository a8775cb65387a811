import type { DevToolsSession } from "./DevToolsPipe.ts";
import { makeWire } from "./page/makeWire.ts";
import type { PageMessage, PageNotice, ShellMessage } from "./page/messages.ts";
import type { ShellWorld } from "./page/watchPage.ts";
import { PAGE_BINDING } from "./pageScripts.ts";

const { pack, unpack } = makeWire();

export type Answer = (message: ShellMessage) => void;

type Listeners = {
  onMessage: (message: PageMessage, answer: Answer) => void;
  onNotice: (notice: PageNotice) => void;
};

/** Carries messages to and from whichever document a page shows. */
export class PageLink {
  readonly #session: DevToolsSession;
  /** Names the world of the document that listens now; null when there is none yet. */
  #contextId: number | null = null;
  /** Events in their order until the page has taken them, so that one sent during a load reaches the new document. */
  #outbox: string[] = [];

  constructor(session: DevToolsSession, { onMessage, onNotice }: Listeners) {
    this.#session = session;
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name !== PAGE_BINDING) return;
      // Notices are plain JSON objects, which a packed message never looks like.
      if (!payload.startsWith("{")) {
        // The next document counts its requests anew, so an answer is for the one that asked.
        const answer: Answer = (message) => {
          this.#call("receive", pack(message), executionContextId).catch(() => {});
        };
        onMessage(unpack(payload) as PageMessage, answer);
        return;
      }
      const notice = JSON.parse(payload) as PageNotice;
      if (notice.kind === "ready") {
        this.#contextId = executionContextId;
        for (const text of this.#outbox) this.#deliver(text, executionContextId);
      }
      onNotice(notice);
    });
  }

  sendEvent(channel: string, payload: unknown) {
    const text = pack({ kind: "event", channel, payload } satisfies ShellMessage);
    this.#outbox.push(text);
    if (this.#contextId !== null) this.#deliver(text, this.#contextId);
  }

  /** Calls the shell's own code in the page; without a page nothing happens. */
  tell<Name extends keyof ShellWorld>(name: Name, argument: Parameters<ShellWorld[Name]>[0]) {
    if (this.#contextId !== null) this.#call(name, argument, this.#contextId).catch(() => {});
  }

  /** Events of a page that has died are not kept for a later one. */
  forgetPage() {
    this.#contextId = null;
    this.#outbox = [];
  }

  async #deliver(text: string, contextId: number) {
    try {
      await this.#call("receive", text, contextId);
      const place = this.#outbox.indexOf(text);
      // What a page took just before it died has been cleared away already.
      if (place >= 0) this.#outbox.splice(place, 1);
    } catch {
      if (this.#contextId === contextId) this.#contextId = null;
    }
  }

  #call(name: keyof ShellWorld, argument: unknown, contextId: number) {
    const expression = `${name}(${JSON.stringify(argument)})`;
    return this.#session.call("Runtime.evaluate", { expression, contextId, silent: true });
  }
}
