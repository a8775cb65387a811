/** Ends a transfer that keeps everybody waiting. */
export class Deadline {
  readonly #controller = new AbortController();
  #timer: NodeJS.Timeout | undefined;

  get signal() {
    return this.#controller.signal;
  }

  /** Takes the place of the limit before. The transfer fails with the message. */
  set(limitMs: number, message: string) {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#controller.abort(new Error(message)), limitMs);
  }

  /** Also gives up what nobody has read. */
  end() {
    clearTimeout(this.#timer);
    this.#controller.abort();
  }
}
