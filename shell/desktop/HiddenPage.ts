import type { BrowserProcess } from "./BrowserProcess.ts";
import { type BrowserTab, closeTab, evaluate } from "./BrowserTab.ts";
import { PAGE_ORIGIN } from "./pageFiles.ts";

/** An empty page that nobody sees, for what only pages reach. It opens with the first use, and anew when it has gone. */
export class HiddenPage {
  readonly #browser: () => Promise<BrowserProcess>;
  readonly #name: string;
  #tab: Promise<BrowserTab> | undefined;

  constructor(browser: () => Promise<BrowserProcess>, name: string) {
    this.#browser = browser;
    this.#name = name;
  }

  get isOpen() {
    return this.#tab !== undefined;
  }

  /** Resolves when it can be asked. */
  opened() {
    return this.#tab ?? this.#open();
  }

  /** The value of the expression; a promise is waited for. */
  async run(expression: string): Promise<unknown> {
    const { session } = await this.opened();
    return evaluate(session, expression);
  }

  /** For a page that no longer answers: the next use opens another. */
  close() {
    this.#tab?.then(closeTab, () => {});
    this.#tab = undefined;
  }

  #open() {
    const tab = this.#openTab();
    const forget = () => {
      if (this.#tab === tab) this.#tab = undefined;
    };
    tab.then(({ closed }) => closed).then(forget, forget);
    this.#tab = tab;
    return tab;
  }

  async #openTab() {
    const tab = await (await this.#browser()).openHiddenPage();
    const { session } = tab;
    // Only pages of a secure address may do more than show something.
    session.on("Fetch.requestPaused", ({ requestId }) => {
      session.post("Fetch.fulfillRequest", { requestId, responseCode: 200 });
    });
    await session.call("Fetch.enable");
    await session.call("Page.navigate", { url: `${PAGE_ORIGIN}/${this.#name}` });
    await session.call("Emulation.setFocusEmulationEnabled", { enabled: true });
    return tab;
  }
}
