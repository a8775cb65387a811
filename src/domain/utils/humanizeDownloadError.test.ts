/*
 * Checks which download errors humanizeDownloadError puts into Russian, and that it returns null
 * for one whose message can be shown as it is.
 */
import { expect, test } from "vitest";
import { humanizeDownloadError } from "./humanizeDownloadError.ts";
import { ClientError, NetworkError } from "./serviceErrors.ts";

test.each([
  [new ClientError("Client 404: Document not found", { status: 404 }), /^Документ не найден на сервере/],
  [Object.assign(new Error("EPERM: operation not permitted"), { code: "EPERM" }), /^Файл открыт в другой/],
  [new ClientError("Download 403", { status: 403 }), /^Недостаточно прав/],
  [new NetworkError("Network error: fetch failed"), /^Нет соединения с сервером/],
])("%s is put into words", (error, text) => {
  expect(humanizeDownloadError(error)).toMatch(text);
});

// The status 409 alone changes nothing: this message has none of the prefixes that mark a
// transport error.
test("an error that speaks for itself stays as it is", () => {
  expect(humanizeDownloadError(new ClientError("Архив ещё не готов", { status: 409 }))).toBeNull();
});
