/*
 * Checks which pull the sync log accepts as the last complete one, and that trimming the log
 * spares it. The repository stamps entries with the current time, so the first test moves the
 * clock to place pulls on chosen days of March 2026 and then asks on the 20th.
 */
import { expect, test, vi } from "vitest";
import { openTestGroupDb } from "../../../testing/openTestGroupDb.ts";
import { SyncLogRepository } from "./SyncLogRepository.ts";

const pull = (day: number, count: number | null, error: string | null = null) => ({ day, count, error });

// A deferred deletion is passed over for the older 40, but a clean pull without a count ends the
// search with null. From the 12th to the 20th is more than the week allowed.
test.each([
  { last: "missing", pulls: [], expected: null },
  { last: "complete", pulls: [pull(17, 50), pull(18, 40)], expected: 40 },
  { last: "doubtful", pulls: [pull(18, 40), pull(19, 3, "reap deferred: 37")], expected: 40 },
  { last: "without a count", pulls: [pull(18, 40), pull(19, null)], expected: null },
  { last: "eight days old", pulls: [pull(12, 40)], expected: null },
])("last pull $last: clean count $expected", async ({ pulls, expected }) => {
  const db = await openTestGroupDb();
  const syncLog = new SyncLogRepository(async () => db);
  for (const { day, count, error } of pulls) {
    vi.setSystemTime(Date.UTC(2026, 2, day));
    await syncLog.log({ entity: "tag", direction: "pull", status: "ok", count, error });
  }
  vi.setSystemTime(Date.UTC(2026, 2, 20));
  // Neither a failed pull nor another entity's pull may change the answer for tags.
  await syncLog.log({ entity: "tag", direction: "pull", status: "error", count: 1 });
  await syncLog.log({ entity: "article", direction: "pull", status: "ok", count: 2 });

  expect(await syncLog.getLastCleanPullCount("tag")).toBe(expected);
});

test("hours without a connection leave the last complete pull in the log", async () => {
  const db = await openTestGroupDb();
  const syncLog = new SyncLogRepository(async () => db);
  await syncLog.log({ entity: "tag", direction: "pull", status: "ok", count: 40 });
  // These are 1500 entries after the one that must survive.
  for (let minute = 0; minute < 150; minute++) {
    for (const entity of ["tag", "article", "conference", "document", "dialog"] as const) {
      await syncLog.log({ entity, direction: "pull", status: "error", error: `Minute ${minute}` });
      // It had nothing to send, and so needed no server.
      await syncLog.log({ entity, direction: "push", status: "ok", count: 0 });
    }
  }
  expect(await syncLog.getLastCleanPullCount("tag")).toBe(40);
  const failures = (await syncLog.getRecent(500)).filter(({ status }) => status === "error");
  // Each of the five entities keeps its latest 20 failed pulls, the last of them from minute 149.
  expect(failures).toHaveLength(5 * 20);
  expect(failures[0]).toMatchObject({ error: "Minute 149" });
});
