import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** The background of the pages, also after a restart: a new window shows it until its page is drawn. */
export class PageColor {
  readonly #file: string;
  #color = "Canvas";

  constructor(folder: string) {
    this.#file = join(folder, "page-color");
    try {
      this.#color = readFileSync(this.#file, "utf8");
    } catch {
      // At the first start the theme of the system has to do.
    }
  }

  get() {
    return this.#color;
  }

  set(color: string) {
    if (color === this.#color) return;
    this.#color = color;
    writeFileSync(this.#file, color);
  }
}
