/*
 * Checks how the joined failures of a sync are split by area, put into words, and merged where
 * several areas share one text.
 */
import { expect, test } from "vitest";
import { humanizeSyncError } from "./humanizeSyncError.ts";

const OFFLINE = "Нет соединения с сервером — проверьте интернет и попробуйте ещё раз";

const UNKNOWN = "Что-то пошло не так — попробуйте ещё раз; если повторится, перезапустите программу";

// A semicolon splits only before lowercase Latin letters, an optional `-push`, a colon and a
// blank: `; tags.id` stays in the message of the documents, and `; зайдите позже` in that of the
// dialogs.
test.each([
  ["tags: Network error: fetch failed; cycle: boom", `Теги: ${OFFLINE}; Цикл: ${UNKNOWN}`],
  ["documents: UNIQUE constraint failed: tags.name; tags.id", `Документы: ${UNKNOWN}`],
  ["Cannot read properties of undefined", UNKNOWN],
  ["dialogs: Идут работы; зайдите позже", "Диалоги: Идут работы; зайдите позже"],
  ["Network error: fetch failed", OFFLINE],
  [
    "tags: Network error: fetch failed; documents: Oops; articles-push: Network error: fetch failed",
    `Теги, Статьи (отправка): ${OFFLINE}; Документы: ${UNKNOWN}`,
  ],
  ["places: Network error: fetch failed", `places: ${OFFLINE}`],
  ["", ""],
  [null, null],
])("%j is shown as %j", (error, expected) => {
  expect(humanizeSyncError(error)).toBe(expected);
});
