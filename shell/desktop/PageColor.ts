import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** The background of the pages, kept for the next start: its first window shows it until the page is drawn. */
export class PageColor {
  readonly #file: string;
  #color: string | undefined;

  constructor(folder: string) {
    this.#file = join(folder, "page-color");
    try {
      this.#color = readFileSync(this.#file, "utf8");
    } catch {
      // Nothing was kept yet.
    }
  }

  get() {
    return this.#color;
  }

  keep(color: string) {
    if (color === this.#color) return;
    this.#color = color;
    try {
      writeFileSync(this.#file, color);
    } catch {
      // On a full disk the next start begins in the old colour.
    }
  }
}
