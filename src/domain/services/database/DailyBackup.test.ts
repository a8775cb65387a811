import { expect, onTestFinished, test, vi } from "vitest";
import { fakeEncryption } from "../../../../testing/fakeEncryption.ts";
import { SecureStore } from "../../../platform/SecureStore.ts";
import { DailyBackup } from "./DailyBackup.ts";

const NOW = Date.UTC(2026, 2, 14, 9);
const HOUR_MS = 60 * 60 * 1000;

function createDailyBackup() {
  // The clock must be fake before autoBackup runs, since it reads Date.now and sets an hourly
  // timer.
  vi.useFakeTimers({ now: NOW });
  onTestFinished(() => void vi.useRealTimers());
  const secureStore = new SecureStore({ dataFolder: undefined, encryption: () => fakeEncryption() });
  const createBackup = vi.fn(async () => ({ fileName: "qel_backup.db" }));
  return { secureStore, createBackup, dailyBackup: new DailyBackup({ secureStore, createBackup }) };
}

// The limit is 24 hours less 15 minutes, or 23.75 hours: 23 is too early, 23.8 is due.
test.each([
  { last: "never", stored: null, isMade: true },
  { last: "23 hours ago", stored: String(NOW - 23 * HOUR_MS), isMade: false },
  { last: "a few minutes less than a day ago", stored: String(NOW - 23.8 * HOUR_MS), isMade: true },
  { last: "tomorrow", stored: String(NOW + 24 * HOUR_MS), isMade: true },
  { last: "no number", stored: "yesterday", isMade: true },
])("last backup $last: made $isMade", async ({ stored, isMade }) => {
  const { secureStore, createBackup, dailyBackup } = createDailyBackup();
  if (stored) await secureStore.setItemAsync("qel_last_backup_ts", stored);
  // Both calls share one first look, so a due backup is made once.
  await Promise.all([dailyBackup.autoBackup(), dailyBackup.autoBackup()]);
  expect(createBackup).toHaveBeenCalledTimes(isMade ? 1 : 0);
  expect(await secureStore.getItemAsync("qel_last_backup_ts")).toBe(isMade ? String(NOW) : stored);
});

test("who never quits gets a backup a day; one that fails is tried again an hour later, but not during a quit", async () => {
  const { createBackup, dailyBackup } = createDailyBackup();
  createBackup.mockRejectedValueOnce(new Error("disk full"));
  await dailyBackup.autoBackup();
  dailyBackup.pause();
  await vi.advanceTimersByTimeAsync(HOUR_MS);
  expect(createBackup).toHaveBeenCalledTimes(1);
  dailyBackup.resume();
  await vi.advanceTimersByTimeAsync(HOUR_MS);
  expect(createBackup).toHaveBeenCalledTimes(2);
  // Backups follow at hours 26, 50 and 74, which makes five calls with the two before.
  await vi.advanceTimersByTimeAsync(3 * 24 * HOUR_MS);
  expect(createBackup).toHaveBeenCalledTimes(5);
});
