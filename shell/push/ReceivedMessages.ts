const REMEMBERED = 500;
const REMEMBERED_MS = 10 * 60_000;

/** Which messages have come, and from where on the server has to send them again after a pause. */
export class ReceivedMessages {
  /** The last message that is safe together with all before it. */
  lastMsgId: string | null = null;
  readonly #seenMsgIds = new Map<string, number>();
  /** Those after it, in the order in which they came. */
  #open: { id: string; state: "at work" | "safe" | "lost" }[] = [];

  /** Something has to come again. */
  get isIncomplete() {
    return this.#open.some(({ state }) => state === "lost");
  }

  /** False for a message that has come before. */
  take(id: string) {
    if (this.#seenMsgIds.has(id)) return false;
    this.#seenMsgIds.set(id, Date.now());
    if (this.#seenMsgIds.size > REMEMBERED) this.#forgetOld();
    const lost = this.#open.find((message) => message.id === id);
    if (lost) lost.state = "at work";
    else this.#open.push({ id, state: "at work" });
    return true;
  }

  /** Notes how it went with a message; answers the new `lastMsgId` when that has moved on. */
  settle(id: string, state: "safe" | "lost") {
    if (state === "lost") this.#seenMsgIds.delete(id);
    const settled = this.#open.find((message) => message.id === id);
    if (settled) settled.state = state;
    let moved: string | null = null;
    while (this.#open[0]?.state === "safe") moved = this.#open.shift()?.id ?? null;
    this.lastMsgId = moved ?? this.lastMsgId;
    return moved;
  }

  #forgetOld() {
    for (const [id, seenAt] of this.#seenMsgIds) {
      if (Date.now() - seenAt > REMEMBERED_MS) this.#seenMsgIds.delete(id);
    }
  }
}
