import { createStore } from "../lib/createStore.ts";

const STREAM_STALE_MS = 3000;

/** The text of an answer as far as it has come. However many words arrive, it is drawn once in a frame. */
export class GrowingAnswer {
  readonly #shown = createStore("");
  readonly subscribe = this.#shown.subscribe;
  readonly get = this.#shown.get;
  #arrived = "";
  #lastMs = 0;
  #frame = 0;

  add(text: string) {
    this.#arrived += text;
    this.#lastMs = performance.now();
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      this.#shown.change(() => this.#arrived);
    });
  }

  clear() {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    this.#arrived = "";
    this.#shown.change(() => "");
  }

  /** Whether there is nothing to read yet, or has been nothing new for some seconds. */
  isQuiet() {
    return this.get() === "" || performance.now() - this.#lastMs > STREAM_STALE_MS;
  }
}
