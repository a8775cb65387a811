import type { BrowserProcess } from "./BrowserProcess.ts";
import type { Clipboard } from "./DesktopShell.ts";
import { HiddenPage } from "./HiddenPage.ts";
import { within } from "./within.ts";

/** The clipboard may belong to a program that does not answer. */
const LIMIT_MS = 3000;
/** A busy computer takes its time to open the page. Taken for silence, that would bring an older text back later on. */
const OPENING_LIMIT_MS = 30_000;
const SILENCE = "The clipboard does not answer";

/** The system's clipboard by way of a hidden page, since only pages reach it. */
export function createClipboard(
  browser: () => Promise<BrowserProcess>,
): Clipboard & { hasText(): Promise<boolean> } {
  const page = new HiddenPage(browser, "clipboard");

  async function run(expression: string) {
    try {
      await within(OPENING_LIMIT_MS, page.opened(), SILENCE);
      return await within(LIMIT_MS, page.run(expression), SILENCE);
    } catch (error) {
      page.close();
      throw error;
    }
  }

  return {
    writeText: async (text) => {
      await run(`navigator.clipboard.writeText(${JSON.stringify(text)})`);
    },
    readText: async () => String(await run("navigator.clipboard.readText()")),
    // The text itself may be long, and would take seconds on its way. A menu waits for the answer.
    hasText: async () =>
      (await within(LIMIT_MS, run("navigator.clipboard.readText().then(Boolean)"), SILENCE)) === true,
  };
}
