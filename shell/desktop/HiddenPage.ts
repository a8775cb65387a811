import type { BrowserProcess } from "./BrowserProcess.ts";
import type { BrowserTab } from "./BrowserTab.ts";
import { PAGE_ORIGIN } from "./pageFiles.ts";

/** An empty page that nobody sees, for what only pages reach. It opens with the first use, and again after it has gone. */
export class HiddenPage {
  readonly #browser: () => Promise<BrowserProcess>;
  readonly #name: string;
  #tab: Promise<BrowserTab> | undefined;

  constructor(browser: () => Promise<BrowserProcess>, name: string) {
    this.#browser = browser;
    this.#name = name;
  }

  /** The value of the expression; a promise is waited for. */
  async run(expression: string): Promise<unknown> {
    this.#tab ??= this.#open();
    const { session } = await this.#tab;
    const { result, exceptionDetails } = await session.call("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** The next use opens it anew. */
  forget() {
    this.#tab = undefined;
  }

  async #open() {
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
