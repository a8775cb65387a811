import { expect, onTestFinished, test, vi } from "vitest";
import { fakeEncryption } from "../../../../testing/fakeEncryption.ts";
import { SecureStore } from "../../../platform/SecureStore.ts";
import { DailyBackup } from "./DailyBackup.ts";

const NOW = Date.UTC(2026, 2, 14, 9);
const HOUR_MS = 60 * 60 * 1000;

function createDailyBackup() {
  vi.setSystemTime(NOW);
  onTestFinished(() => void vi.useRealTimers());
  const secureStore = new SecureStore({ dataFolder: undefined, encryption: () => fakeEncryption() });
  const createBackup = vi.fn(async () => ({ fileName: "qel_backup.db" }));
  return { secureStore, createBackup, dailyBackup: new DailyBackup({ secureStore, createBackup }) };
}

test.each([
  { last: "never", stored: null, isMade: true },
  { last: "23 hours ago", stored: String(NOW - 23 * HOUR_MS), isMade: false },
  { last: "25 hours ago", stored: String(NOW - 25 * HOUR_MS), isMade: true },
  { last: "tomorrow", stored: String(NOW + 24 * HOUR_MS), isMade: false },
  { last: "no number", stored: "yesterday", isMade: true },
])("last backup $last: made $isMade", async ({ stored, isMade }) => {
  const { secureStore, createBackup, dailyBackup } = createDailyBackup();
  if (stored) await secureStore.setItemAsync("qel_last_backup_ts", stored);
  await Promise.all([dailyBackup.autoBackup(), dailyBackup.autoBackup()]);
  expect(createBackup).toHaveBeenCalledTimes(isMade ? 1 : 0);
  expect(await secureStore.getItemAsync("qel_last_backup_ts")).toBe(isMade ? String(NOW) : stored);
});

test("a backup that fails is due again at the next start", async () => {
  const { secureStore, createBackup, dailyBackup } = createDailyBackup();
  createBackup.mockRejectedValue(new Error("disk full"));
  await dailyBackup.autoBackup();
  expect(await secureStore.getItemAsync("qel_last_backup_ts")).toBeNull();
});
