import type { SyncCycleResult } from "../../domain/services/sync/SyncEngine.ts";
import { humanizeSyncError } from "../lib/humanizeSyncError.ts";

const SYNC_SKIP_LABELS = {
  busy: "Синхронизация уже идёт",
  "no-credentials": "Нет учётных данных — подключите группу",
};

/** How a sync that the user asked for went, in one line. */
export function describeSyncCycle(result: SyncCycleResult) {
  if ("skipped" in result) return SYNC_SKIP_LABELS[result.skipped];
  if (!result.ok) return `Ошибка: ${humanizeSyncError(result.error || "неизвестная")}`;
  const names = result.ran.join(", ");
  if (result.error) return `Синхронизировано (${names}), с ошибками: ${humanizeSyncError(result.error)}`;
  return `Синхронизировано (${names || "ничего не было"})`;
}
