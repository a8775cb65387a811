import { setTimeout as sleep } from "node:timers/promises";
import type { BrowserProcess } from "./BrowserProcess.ts";
import type { BrowserTab } from "./BrowserTab.ts";
import type { Clipboard } from "./DesktopShell.ts";
import { PAGE_ORIGIN } from "./pageFiles.ts";

/** The clipboard may belong to a program that does not answer. */
const LIMIT_MS = 3000;

/** The system's clipboard by way of a hidden page, since only pages reach it. */
export function createClipboard(browser: () => Promise<BrowserProcess>): Clipboard {
  let page: Promise<BrowserTab> | undefined;

  async function openPage() {
    const tab = await (await browser()).openHiddenPage();
    const { session } = tab;
    // Only pages of a secure address have a clipboard.
    session.on("Fetch.requestPaused", ({ requestId }) => {
      session.post("Fetch.fulfillRequest", { requestId, responseCode: 200 });
    });
    await session.call("Fetch.enable");
    await session.call("Page.navigate", { url: `${PAGE_ORIGIN}/clipboard` });
    await session.call("Emulation.setFocusEmulationEnabled", { enabled: true });
    return tab;
  }

  async function run(expression: string) {
    page ??= openPage();
    try {
      const answer = page.then(({ session }) =>
        session.call("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true }),
      );
      const { result, exceptionDetails } = await Promise.race([answer, failLate()]);
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value;
    } catch (error) {
      page = undefined;
      throw error;
    }
  }

  return {
    writeText: async (text) => {
      await run(`navigator.clipboard.writeText(${JSON.stringify(text)})`);
    },
    readText: async () => String(await run("navigator.clipboard.readText()")),
  };
}

async function failLate(): Promise<never> {
  await sleep(LIMIT_MS, undefined, { ref: false });
  throw new Error("The clipboard does not answer");
}
