import type { SyncCycleResult } from "../../domain/services/sync/SyncEngine.ts";

const SYNC_SKIP_LABELS = {
  busy: "Синхронизация уже идёт",
  "no-credentials": "Нет учётных данных — подключите группу",
};

/** How a sync that the user asked for went, in one line. Why something failed stands beside its result already. */
export function describeSyncCycle(result: SyncCycleResult) {
  if ("skipped" in result) return SYNC_SKIP_LABELS[result.skipped];
  const names = result.ok ? result.ran.join(", ") : "";
  if (result.ok && !result.error) return `Синхронизировано (${names || "ничего не было"})`;
  return names ? `Синхронизировано (${names}), с ошибками` : "Не удалось синхронизировать";
}
