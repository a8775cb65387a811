/*
 * Runs `createClipboard` on fake time with a stub browser whose hidden page opens after a chosen
 * delay. Opening, answering and a menu's question have limits of their own, and the delays are
 * chosen to pass one and exceed another.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { BrowserProcess } from "./BrowserProcess.ts";
import { createClipboard } from "./clipboard.ts";

/** Whose page takes so long to open, each time. */
function openClipboard(...openingMs: number[]) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const openHiddenPage = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, openingMs.shift()));
    const session = { on() {}, post() {}, call: async () => ({ result: { value: "Договор" } }) };
    return { session, closed: new Promise(() => {}), browser: { post() {} } };
  });
  const clipboard = createClipboard(async () => ({ openHiddenPage }) as unknown as BrowserProcess);
  return { clipboard, openHiddenPage };
}

test("a busy computer may take its time to open the page of the clipboard, for which no menu waits", async () => {
  const { clipboard, openHiddenPage } = openClipboard(5000);

  const reading = clipboard.readText();
  // `hasText` has 3 seconds for opening and answer together, while `readText` may wait 30 for the
  // opening alone. With a page that opens after 5, only the menu fails.
  const menu = expect(clipboard.hasText()).rejects.toThrow("does not answer");
  await vi.advanceTimersByTimeAsync(3000);
  await menu;
  await vi.advanceTimersByTimeAsync(2000);
  expect(await reading).toBe("Договор");
  expect(openHiddenPage).toHaveBeenCalledTimes(1);
});

test("a page of the clipboard that never opens makes way for another", async () => {
  const { clipboard } = openClipboard(3_600_000, 0);
  const copying = expect(clipboard.writeText("Договор")).rejects.toThrow("does not answer");
  // The opening is given up after 30 seconds and the page closed, so the next call opens another
  // with the second delay, 0.
  await vi.advanceTimersByTimeAsync(60_000);
  await copying;
  const reading = clipboard.readText();
  await vi.advanceTimersByTimeAsync(1);
  expect(await reading).toBe("Договор");
});
