/*
 * Checks the sentence that `describeSyncNote` makes of each kind of journal note, including a
 * plain server error that has no known prefix.
 */
import { expect, test } from "vitest";
import { describeSyncNote } from "./describeSyncNote.ts";

/**
 * Two refusals, to show both separators: commas between names, a semicolon between refusals. The
 * 403 reason is replaced by a set phrase, while the 409 one keeps the text after its code.
 */
const refused = [
  { names: ["Акции", "Лето"], reason: "Client 403: Forbidden" },
  { names: ["Цены"], reason: "Client 409: Тег уже есть" },
];

test.each([
  [
    `Rejected: ${JSON.stringify(refused)}`,
    "Сервер не принял «Акции», «Лето»: Недостаточно прав для этого действия; Сервер не принял «Цены»: Тег уже есть",
  ],
  // As they were written before the reasons were kept.
  ['Rejected: "Акции"', 'Сервер не принял "Акции"'],
  ['Rejected: "Акции", "Лето"', 'Сервер не принял "Акции", "Лето"'],
  [
    "reap deferred: 37 из 40 (прошлый чистый pull: 40)",
    "В списке сервера не оказалось 37 из 40 — на этом компьютере они пока остаются",
  ],
  ["too long: 2", "Не загружено, потому что слишком велико: 2"],
  ["not kept: 1", "Не загружено, потому что сервер прислал неполные или незнакомые данные: 1"],
  ["Server 502: <html>", "Сервер недоступен или ошибся — попробуйте ещё раз через минуту"],
])("the journal puts %s into words", (note, text) => {
  expect(describeSyncNote(note)).toBe(text);
});
