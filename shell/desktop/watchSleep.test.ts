/*
 * Moves the faked clock apart from the faked timers.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { watchSleep } from "./watchSleep.ts";

test("the computer has slept when the clock has gone on without the timers", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const onWake = vi.fn();
  watchSleep(onWake);
  vi.advanceTimersByTime(600_000);
  vi.setSystemTime(Date.now() - 600_000);
  vi.advanceTimersByTime(10_000);
  expect(onWake).not.toHaveBeenCalled();
  // The next look finds 40 + 5 seconds gone, over the limit of 30; the one after it finds 5.
  vi.setSystemTime(Date.now() + 40_000);
  vi.advanceTimersByTime(10_000);
  expect(onWake).toHaveBeenCalledOnce();
});
