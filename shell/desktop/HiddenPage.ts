import type { BrowserProcess } from "./BrowserProcess.ts";
import { type BrowserTab, evaluate } from "./BrowserTab.ts";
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

  /** The value of the expression; a promise is waited for. */
  async run(expression: string): Promise<unknown> {
    this.#tab ??= this.#open();
    const { session } = await this.#tab;
    return evaluate(session, expression);
  }

  /** The next use opens another. */
  readonly forget = () => {
    this.#tab = undefined;
  };

  async #open() {
    try {
      const tab = await (await this.#browser()).openHiddenPage();
      const { session, closed } = tab;
      closed.then(this.forget);
      // Only pages of a secure address may do more than show something.
      session.on("Fetch.requestPaused", ({ requestId }) => {
        session.post("Fetch.fulfillRequest", { requestId, responseCode: 200 });
      });
      await session.call("Fetch.enable");
      await session.call("Page.navigate", { url: `${PAGE_ORIGIN}/${this.#name}` });
      await session.call("Emulation.setFocusEmulationEnabled", { enabled: true });
      return tab;
    } catch (error) {
      this.forget();
      throw error;
    }
  }
}
