/*
 * Starts the browser with a page color, opens a window and reads the color back from its document,
 * which this test never gives any page.
 */
import { expect, test } from "vitest";
import { BrowserProcess } from "../../shell/desktop/BrowserProcess.ts";
import { findBrowser } from "../../shell/desktop/findBrowser.ts";
import { temporaryFolder } from "../temporaryFolder.ts";

test("a window has its color from the beginning, however that is written", async () => {
  const browser = await BrowserProcess.start({
    program: findBrowser(process.env, process.platform) ?? "",
    profileFolder: temporaryFolder(),
    isHeadless: true,
    pageColor: "#0a1122",
  });
  const window = await browser.openWindow({ width: 900, height: 600 });
  window?.session.post("Runtime.runIfWaitingForDebugger");
  const color = async () => {
    const expression = "getComputedStyle(document.documentElement).backgroundColor";
    return (await window?.session.call("Runtime.evaluate", { expression }))?.result.value;
  };
  // The two spellings must agree: 0a, 11 and 22 in hexadecimal are 10, 17 and 34. Polling also
  // covers the time before the page can answer.
  await expect.poll(color, { timeout: 20_000 }).toBe("rgb(10, 17, 34)");
  await browser.close();
});
