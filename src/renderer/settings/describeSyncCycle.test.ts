/*
 * Checks the one-line text for cycles that succeeded, failed in part or wholly, or were skipped.
 */
import { expect, test } from "vitest";
import type { SyncCycleResult } from "../../domain/services/sync/SyncEngine.ts";
import { describeSyncCycle } from "./describeSyncCycle.ts";

// `ok: true` alone is no success: with an error and an empty `ran` the cycle counts as failed,
// with "tags" in it as done with errors.
test.each<[SyncCycleResult, string]>([
  [{ ok: true, ran: ["tags", "dialogs"], error: null }, "Синхронизировано (tags, dialogs)"],
  [{ ok: true, ran: [], error: null }, "Синхронизировано (ничего не было)"],
  [{ ok: true, ran: ["tags"], error: "documents: Server 502: " }, "Синхронизировано (tags), с ошибками"],
  [{ ok: true, ran: [], error: "tags: Server 502: Bad Gateway" }, "Не удалось синхронизировать"],
  [{ ok: false, error: "" }, "Не удалось синхронизировать"],
  [{ skipped: "busy" }, "Синхронизация уже идёт"],
])("%j", (result, text) => {
  expect(describeSyncCycle(result)).toBe(text);
});
