/*
 * Drives HiddenPage with a fake browser whose pages answer with their own id, so each result of
 * `run` tells which page was asked.
 */
import { expect, test } from "vitest";
import type { BrowserProcess } from "./BrowserProcess.ts";
import { HiddenPage } from "./HiddenPage.ts";

test("a page that was given up is closed, and its end leaves the next one alone", async () => {
  const opened: { end: () => void }[] = [];
  const closed: string[] = [];
  const browser = {
    async openHiddenPage() {
      const targetId = `page ${opened.length + 1}`;
      const { promise, resolve: end } = Promise.withResolvers<void>();
      opened.push({ end });
      return {
        targetId,
        closed: promise,
        session: { on() {}, post() {}, call: async () => ({ result: { value: targetId } }) },
        browser: { post: (_name: string, target: { targetId: string }) => closed.push(target.targetId) },
      };
    },
  } as unknown as BrowserProcess;
  const page = new HiddenPage(async () => browser, "clipboard");

  expect(await page.run("1")).toBe("page 1");
  // The page is forgotten at once, while `closeTab` follows through the promise, so the next `run`
  // already opens another.
  page.close();
  expect(await page.run("1")).toBe("page 2");
  expect(closed).toEqual(["page 1"]);
  // The first page ends after its successor has opened; `forget` drops only the tab it was made
  // for.
  opened[0]?.end();
  await Promise.resolve();
  expect(await page.run("1")).toBe("page 2");
});
