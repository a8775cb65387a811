/*
 * Opens the kit page in a browser and reports two figures that the page prints about its long
 * list. `measure` clicks a button, waits for the text with the result and reads the number in it,
 * so the driver's own delays do not count.
 */
import { chromium } from "playwright-core";
import { findBrowser } from "../../shell/desktop/findBrowser.ts";
import { startPageServer } from "../startPageServer.ts";
import type { Report } from "./run.ts";

/** The longest list there is, on the page of the kit. */
export async function bench(report: Report) {
  const server = await startPageServer();
  // Without a path, Playwright chooses the browser itself.
  const executablePath = findBrowser(process.env, process.platform) ?? undefined;
  const browser = await chromium.launch({ executablePath });
  try {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
    await page.goto(new URL("kit.html", server.address).href);
    const list = page.getByRole("region", { name: "Длинный список" });
    const measure = async (button: string, told: RegExp) => {
      await list.getByRole("button", { name: button }).click();
      // The group in the pattern holds the digits: "появились за 85 мс" gives 85.
      const [, figure] = told.exec(await list.getByText(told).innerText()) ?? [];
      return Number(figure);
    };
    report("50,000 rows appear", await measure("50 000 строк", /появились за (\d+) мс/), "ms", 200);
    const longest = await measure("Прокрутить", /Самый долгий кадр при прокрутке: (\d+) мс/);
    report("Scroll them, longest frame", longest, "ms", 32);
  } finally {
    await browser.close();
    await server.stop();
  }
}
