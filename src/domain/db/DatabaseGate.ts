import { AsyncLocalStorage } from "node:async_hooks";
import { setImmediate } from "node:timers/promises";
import { createQueue } from "../utils/createQueue.ts";

type Closing = { end: Promise<void> };
type Turn = { startedAt: number; end: Promise<void> };

const LONGEST_TURN_MS = 10;

/** Every use of a database comes through here: it waits while a restore replaces the files, and for the windows. */
export class DatabaseGate {
  readonly #inTurn = createQueue();
  readonly #ownClosing = new AsyncLocalStorage<Closing>();
  #closing: Closing | null = null;
  /** The present turn of the event loop, from its first use of a database. */
  #turn: Turn | null = null;

  /** Every road to a database awaits this first. The task that closed the gate passes. */
  async pass() {
    while (true) {
      if (this.#closing && this.#closing !== this.#ownClosing.getStore()) await this.#closing.end;
      else if (this.#isTurnOver()) await this.#turn?.end;
      else return;
    }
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

  /**
   * Statements end within the call, so a long row of them never lets a window or a timer have its turn. All who
   * come after the limit wait for the same next turn, which keeps their order.
   */
  #isTurnOver() {
    this.#turn ??= {
      startedAt: performance.now(),
      end: setImmediate().then(() => {
        this.#turn = null;
      }),
    };
    return performance.now() - this.#turn.startedAt >= LONGEST_TURN_MS;
  }
}
