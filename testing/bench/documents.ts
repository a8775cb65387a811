/*
 * Starts a service with 5,000 documents, signs in to the application and measures its document
 * list from within the page. Scrolling comes before the search, which changes the number of rows.
 * Both use `requestAnimationFrame`, so the way between this process and the page is not part of
 * the figures.
 */
import { startServiceProcess } from "../service/startServiceProcess.ts";
import { signIn } from "../startSignedIn.ts";
import type { Report } from "./run.ts";

const DOCUMENTS = 5000;

/** A long list of documents in the real application: reading through it, and finding something in it. */
export async function bench(report: Report) {
  const service = await startServiceProcess({ documents: DOCUMENTS });
  const { app, page } = await signIn(service);
  try {
    await page.evaluate(() => window.desktop.domain("sync.now"));
    await page.getByRole("button", { name: "Документы", exact: true }).click();
    // Nothing is measured until the heading shows a count such as 5000.
    await page.getByRole("heading", { name: /Документы · 5\d{3}/ }).waitFor();

    for (const [way, step] of [
      ["slowly", 120],
      ["by pages", 600],
    ] as const) {
      const longest = await page.evaluate(async (step) => {
        const nextFrame = () => new Promise<number>(requestAnimationFrame);
        const list = document.querySelector(".documents .rows-scroller");
        list?.scrollTo(0, 0);
        const times = [await nextFrame()];
        while (times.length < 150) {
          list?.scrollBy(0, step);
          times.push(await nextFrame());
        }
        // `slice(1)` shifts the stamps by one, so `times[index]` is the one before `time`: stamps
        // 0, 16 and 50 give gaps of 16 and 34, and 34 is the result.
        return Math.max(...times.slice(1).map((time, index) => time - (times[index] ?? time)));
      }, step);
      report(`Scroll ${DOCUMENTS} documents ${way}, longest frame`, longest, "ms", 32);
    }

    const search = page.getByPlaceholder("Поиск документов…");
    // This is not awaited yet, because it ends only after the input event that `fill` causes
    // below.
    const found = page.evaluate(async () => {
      const nextFrame = () => new Promise<number>(requestAnimationFrame);
      const count = () => document.querySelector(".documents [aria-setsize]")?.ariaSetSize;
      const before = count();
      await new Promise((resolve) => document.addEventListener("input", resolve, { once: true }));
      const typed = performance.now();
      // The loop ends with the first frame that has another number of rows, so the searched word
      // must change that number.
      while (count() === before) await nextFrame();
      return performance.now() - typed;
    });
    await search.fill("договор");
    // The list waits until the typing has rested.
    report(`Find some of ${DOCUMENTS} documents`, (await found) - 400, "ms", 100);
  } finally {
    await app.stop();
    service.stop();
  }
}
