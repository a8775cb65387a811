/** Puts dictated words behind the text of a field, whatever people do to that text meanwhile. */
export class DictatedText {
  /** What the words follow. */
  #base: string;
  #spoken: string[] = [];
  /** So many words are the user's own by now. */
  #settled = 0;

  constructor(text: string) {
    this.#base = text;
  }

  /** Somebody has typed, or sent the text: what stands there now stays, and only new words join it. */
  settle(text: string) {
    this.#base = text;
    this.#settled = this.#spoken.length;
  }

  /** The text of the field with everything that was understood so far. */
  write(spoken: string) {
    this.#spoken = spoken.split(/\s+/).filter(Boolean);
    const words = this.#spoken.slice(this.#settled).join(" ");
    const needsBlank = words && /\S$/.test(this.#base);
    return this.#base + (needsBlank ? " " : "") + words;
  }
}
