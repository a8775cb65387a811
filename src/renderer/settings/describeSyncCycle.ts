import type { SyncCycleResult } from "../../main-domain/syncCommands.ts";
import { humanizeSyncError } from "../lib/humanizeSyncError.ts";

const SYNC_SKIP_LABELS = {
  busy: "Синхронизация уже идёт",
  "no-credentials": "Нет учётных данных — подключите группу",
  offline: "Нет интернета",
};

/** How a sync that the user asked for went, in one line. */
export function describeSyncCycle({ ok, ran = [], error, skipped }: SyncCycleResult) {
  const names = ran.join(", ");
  if (ok && error) return `Синхронизировано (${names}), с ошибками: ${humanizeSyncError(error)}`;
  if (ok) return `Синхронизировано (${names || "ничего не было"})`;
  if (skipped) return SYNC_SKIP_LABELS[skipped];
  return `Ошибка: ${humanizeSyncError(error || "неизвестная")}`;
}
