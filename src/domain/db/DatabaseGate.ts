import { AsyncLocalStorage } from "node:async_hooks";
import { setImmediate } from "node:timers/promises";
import { createQueue } from "../utils/createQueue.ts";

type Closing = { end: Promise<void> };

/** Holds back every use of a database while a restore replaces the files. */
export class DatabaseGate {
  readonly #inTurn = createQueue();
  readonly #ownClosing = new AsyncLocalStorage<Closing>();
  #closing: Closing | null = null;

  /** Every road to a database awaits this first. The task that closed the gate passes. */
  async pass() {
    while (this.#closing && this.#closing !== this.#ownClosing.getStore()) await this.#closing.end;
  }

  /** Runs the task while all others wait; a second one waits for the end of the first. */
  closeDuring<Result>(task: () => Promise<Result>): Promise<Result> {
    return this.#inTurn(async () => {
      const { promise: end, resolve: open } = Promise.withResolvers<void>();
      const closing = { end };
      this.#closing = closing;
      try {
        // Whoever has just passed runs its statements to the end within this turn of the event loop.
        await setImmediate();
        return await this.#ownClosing.run(closing, task);
      } finally {
        this.#closing = null;
        open();
      }
    });
  }
}
