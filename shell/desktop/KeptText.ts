import { readFileSync, writeFileSync } from "node:fs";

/** A short text that one run of the application leaves to the next. */
export class KeptText {
  readonly #file: string;
  #text: string | undefined;

  constructor(file: string) {
    this.#file = file;
    try {
      this.#text = readFileSync(file, "utf8");
    } catch {
      // Nothing was kept yet.
    }
  }

  get() {
    return this.#text;
  }

  keep(text: string) {
    if (text === this.#text) return;
    this.#text = text;
    try {
      writeFileSync(this.#file, text);
    } catch {
      // On a full disk the next run begins with the old text.
    }
  }
}
