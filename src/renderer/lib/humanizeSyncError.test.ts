import { expect, test } from "vitest";
import { humanizeSyncError } from "./humanizeSyncError.ts";

const OFFLINE = "Нет соединения с сервером — проверьте интернет и попробуйте ещё раз";

test.each([
  ["tags: Network error: fetch failed; cycle: boom", `Теги: ${OFFLINE}; cycle: boom`],
  ["Network error: fetch failed", OFFLINE],
  [
    "tags: Network error: fetch failed; documents: Oops; articles-push: Network error: fetch failed",
    `Теги, Статьи (отправка): ${OFFLINE}; documents: Oops`,
  ],
  ["places: Network error: fetch failed", `places: ${OFFLINE}`],
  ["", ""],
  [null, null],
])("%j is shown as %j", (error, expected) => {
  expect(humanizeSyncError(error)).toBe(expected);
});
