import type { DevToolsSession } from "./DevToolsPipe.ts";
import { makeWire } from "./page/makeWire.ts";
import type { PageMessage, PageNotice, ShellMessage } from "./page/messages.ts";
import type { ShellWorld } from "./page/watchPage.ts";
import { PAGE_BINDING } from "./pageScripts.ts";

const { pack, unpack } = makeWire();

/** In letters, of which a quote takes four bytes on its way. All windows share that way, and others go on in between. */
const PART_LENGTH = 1_000_000;

export type Answer = (message: ShellMessage) => void;

type Listeners = {
  onMessage: (message: PageMessage, answer: Answer) => void;
  onNotice: (notice: PageNotice) => void;
};

/** What a page shows from one load to the next. The browser may use its number again after a crash. */
type PageDocument = {
  /** Names the world in it that listens. */
  contextId: number;
  /** Done with the last long text, behind which all later ones wait. */
  longText: Promise<unknown>;
};

/** Carries messages to and from whichever document a page shows. */
export class PageLink {
  readonly #session: DevToolsSession;
  /** The one that listens now; null when there is none yet. */
  #document: PageDocument | null = null;
  /** Events in their order until the page has taken them, so that one sent during a load reaches the new document. */
  #outbox = new Set<{ text: string }>();

  constructor(session: DevToolsSession, { onMessage, onNotice }: Listeners) {
    this.#session = session;
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name !== PAGE_BINDING) return;
      // Notices are plain JSON objects, which a packed message never looks like.
      if (!payload.startsWith("{")) {
        // The next document counts its requests anew, so an answer is for the one that asked.
        const asker = this.#document?.contextId === executionContextId ? this.#document : null;
        const answer: Answer = (message) => {
          const text = pack(message);
          if (asker) this.#deliver(text, asker).catch(() => {});
        };
        onMessage(unpack(payload) as PageMessage, answer);
        return;
      }
      const notice = JSON.parse(payload) as PageNotice;
      if (notice.kind === "ready") {
        this.#document = { contextId: executionContextId, longText: Promise.resolve() };
        for (const event of this.#outbox) this.#deliverEvent(event, this.#document);
      }
      onNotice(notice);
    });
  }

  sendEvent(channel: string, payload: unknown) {
    const event = { text: pack({ kind: "event", channel, payload } satisfies ShellMessage) };
    this.#outbox.add(event);
    if (this.#document) this.#deliverEvent(event, this.#document);
  }

  /** Calls the shell's own code in the page; without a page nothing happens. */
  tell<Name extends keyof ShellWorld>(name: Name, argument: Parameters<ShellWorld[Name]>[0]) {
    if (this.#document) this.#call(name, argument, this.#document).catch(() => {});
  }

  /** What is still due to a page that has died is not kept for a later one. */
  forgetPage() {
    this.#document = null;
    this.#outbox.clear();
  }

  async #deliverEvent(event: { text: string }, document: PageDocument) {
    try {
      await this.#deliver(event.text, document);
      this.#outbox.delete(event);
    } catch {
      if (this.#document === document) this.#document = null;
    }
  }

  /** Keeps the order of all that a document gets: an event may change what an older answer brings. */
  #deliver(text: string, document: PageDocument) {
    const delivery = document.longText.then(async () => {
      let sent = 0;
      for (; text.length - sent > PART_LENGTH; sent += PART_LENGTH) {
        await this.#call("receivePart", text.slice(sent, sent + PART_LENGTH), document);
      }
      await this.#call("receive", text.slice(sent), document);
    });
    if (text.length > PART_LENGTH) document.longText = delivery.catch(() => {});
    return delivery;
  }

  async #call(name: keyof ShellWorld, argument: unknown, document: PageDocument) {
    if (document !== this.#document) throw new Error("The page has gone");
    const expression = `${name}(${JSON.stringify(argument)})`;
    const { contextId } = document;
    await this.#session.call("Runtime.evaluate", { expression, contextId, silent: true });
  }
}
