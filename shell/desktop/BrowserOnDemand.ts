import type { BrowserProcess, Place } from "./BrowserProcess.ts";

/** One that ends again and again, and not with its last window, will not get better. */
const MAX_BROWSERS = 3;

/** A browser that runs as long as it has windows; the next window starts it anew. */
export class BrowserOnDemand {
  readonly #start: () => Promise<BrowserProcess>;
  #running: Promise<BrowserProcess> | null = null;
  /** No two browsers use one profile, so a new one waits for the end of the old one. */
  #ending: Promise<void> = Promise.resolve();
  #windows = 0;

  constructor(start: () => Promise<BrowserProcess>) {
    this.#start = start;
  }

  start() {
    this.#running ??= this.#ending.then(this.#start);
    return this.#running;
  }

  /** For work beside the windows, which is not worth a browser of its own. */
  async running() {
    if (!this.#running) throw new Error("No window is open");
    return this.#running;
  }

  async openWindow(place: Place) {
    this.#windows += 1;
    try {
      const tab = await this.#open(place);
      tab.closed.then(() => this.#loseWindow());
      return tab;
    } catch (error) {
      this.#loseWindow();
      throw error;
    }
  }

  close() {
    const running = this.#running;
    this.#running = null;
    // One that has not even started is gone already.
    if (running) this.#ending = running.then((browser) => browser.close()).catch(() => {});
    return this.#ending;
  }

  /** When the last other window closes meanwhile, its browser ends, and the window opens in a new one. */
  async #open(place: Place) {
    for (let turn = 0; turn < MAX_BROWSERS; turn++) {
      const running = this.start();
      const tab = await (await running).openWindow(place);
      if (tab) return tab;
      if (this.#running === running) this.#running = null;
    }
    throw new Error("The browser keeps ending");
  }

  #loseWindow() {
    this.#windows -= 1;
    if (this.#windows === 0) this.close();
  }
}
