import { expect, onTestFinished, test, vi } from "vitest";
import type { BrowserProcess } from "./BrowserProcess.ts";
import { createClipboard } from "./clipboard.ts";

test("a busy computer may take its time to open the page of the clipboard, for which no menu waits", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const openHiddenPage = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5000));
    const session = { on() {}, post() {}, call: async () => ({ result: { value: "Договор" } }) };
    return { session, closed: new Promise(() => {}), browser: { post() {} } };
  });
  const clipboard = createClipboard(async () => ({ openHiddenPage }) as unknown as BrowserProcess);

  const reading = clipboard.readText();
  const menu = expect(clipboard.hasText()).rejects.toThrow("does not answer");
  await vi.advanceTimersByTimeAsync(3000);
  await menu;
  await vi.advanceTimersByTimeAsync(2000);
  expect(await reading).toBe("Договор");
  expect(openHiddenPage).toHaveBeenCalledTimes(1);
});
