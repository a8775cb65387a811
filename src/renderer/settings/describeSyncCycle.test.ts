import { expect, test } from "vitest";
import { describeSyncCycle } from "./describeSyncCycle.ts";

test.each([
  [{ ok: true, ran: ["tags", "dialogs"], error: null }, "Синхронизировано (tags, dialogs)"],
  [{ ok: true, ran: [], error: null }, "Синхронизировано (ничего не было)"],
  [
    { ok: true, ran: ["tags"], error: "documents: Server 502: Bad Gateway" },
    "Синхронизировано (tags), с ошибками: Документы: Сервер недоступен или ошибся — попробуйте ещё раз через минуту",
  ],
  [{ skipped: "offline" as const }, "Нет интернета"],
  [{ ok: false, error: "" }, "Ошибка: неизвестная"],
])("%j", (result, text) => {
  expect(describeSyncCycle(result)).toBe(text);
});
