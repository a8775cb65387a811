import { expect, test } from "vitest";
import type { SyncCycleResult } from "../../domain/services/sync/SyncEngine.ts";
import { describeSyncCycle } from "./describeSyncCycle.ts";

test.each<[SyncCycleResult, string]>([
  [{ ok: true, ran: ["tags", "dialogs"], error: null }, "Синхронизировано (tags, dialogs)"],
  [{ ok: true, ran: [], error: null }, "Синхронизировано (ничего не было)"],
  [
    { ok: true, ran: ["tags"], error: "documents: Server 502: Bad Gateway" },
    "Синхронизировано (tags), с ошибками: Документы: Сервер недоступен или ошибся — попробуйте ещё раз через минуту",
  ],
  [
    { ok: true, ran: [], error: "tags: Server 502: Bad Gateway" },
    "Ошибка: Теги: Сервер недоступен или ошибся — попробуйте ещё раз через минуту",
  ],
  [{ skipped: "busy" }, "Синхронизация уже идёт"],
  [{ ok: false, error: "" }, "Ошибка: неизвестная"],
])("%j", (result, text) => {
  expect(describeSyncCycle(result)).toBe(text);
});
