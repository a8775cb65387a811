/*
 * Lets `endHangs` watch a stub session on fake time and checks which command it posts first. A row
 * without `ended` expects none.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { BrowserTab } from "./BrowserTab.ts";
import { endHangs } from "./endHangs.ts";

const never = new Promise<never>(() => {});

test.each([
  { page: "waits for a silent server", ended: "Page.crash" },
  { page: "is being printed", printMin: 9 },
  { page: "never tells that it has been printed", printMin: 11, ended: "Page.crash" },
  { page: "computes before a print", printMin: 1, computes: true, ended: "Runtime.terminateExecution" },
  { page: "computes without an end", computes: true, ended: "Runtime.terminateExecution" },
  { page: "computes in long tasks", computes: true, taskMs: 9000 },
])("a page that $page is ended only if nothing else helps", async ({ printMin, computes, taskMs, ended }) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const start = Date.now();
  const sent = new Set<string>();
  /** What comes to the page waits until its task has ended. */
  const untilRest = () =>
    taskMs ? new Promise((rest) => setTimeout(rest, taskMs - ((Date.now() - start) % taskMs))) : never;
  const session = {
    on: () => {},
    post: (name: string) => sent.add(name),
    call(name: string) {
      if (name !== "Performance.getMetrics") return untilRest();
      // A computing page uses a second of thread time per second. The others never answer this, so
      // only the number of pulses can end them.
      return computes ? { metrics: [{ name: "ThreadTime", value: (Date.now() - start) / 1000 }] } : never;
    },
  };
  const hangs = endHangs({ session, closed: never } as unknown as BrowserTab);
  if (printMin) hangs.notePrinting(true);
  sent.clear();

  await vi.advanceTimersByTimeAsync(50_000);
  expect(sent.has("Page.crash")).toBe(false);
  // At a pulse every 2 seconds, 9 minutes and 50 seconds make 295 pulses, within the 300 allowed
  // while printing; with 11 minutes there are 355.
  await vi.advanceTimersByTimeAsync((printMin ?? 1) * 60_000);
  // A script without an end is terminated at 14 seconds, as 14 - 2 exceeds 10, and its page
  // crashed after a minute, so only the first command counts.
  expect([...sent].slice(0, 1)).toEqual(ended ? [ended] : []);
});
