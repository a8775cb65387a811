import { createStore } from "../lib/createStore.ts";
import { outsideCode } from "./cleanAnswer.ts";

const STREAM_STALE_MS = 3000;
const CHAPTER_MARK = outsideCode(/^■ /gm);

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
      this.#shown.change(() => showChapters(this.#arrived));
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

/** The titles of chapters come with a mark of their own; in the finished answer they are headings. */
export function showChapters(text: string) {
  return text.replace(CHAPTER_MARK, (_, code?: string) => code ?? "## ");
}
