import { expect, test } from "vitest";
import { humanizeError } from "./humanizeError.ts";
import { NetworkError } from "./serviceErrors.ts";

const NO_CONNECTION = "Нет соединения с сервером — проверьте интернет и попробуйте ещё раз";
const TIMED_OUT = "Сервер не ответил вовремя — проверьте соединение и попробуйте ещё раз";
const NOT_FOUND = "Не найдено на сервере — возможно, удалено. Обновите список и попробуйте ещё раз";
const FAILED = "Сервер недоступен или ошибся — попробуйте ещё раз через минуту";

test.each([
  [
    "Client 404: NO BBB RECORDING FOUND",
    "Запись по этой ссылке не найдена — возможно, она удалена или ещё обрабатывается",
  ],
  [new NetworkError("Network error: fetch failed"), NO_CONNECTION],
  ["network error: fetch failed", NO_CONNECTION],
  ["Request timed out after 10000ms: https://korvan.example/g/sales/api/tags", TIMED_OUT],
  [
    "Error invoking remote method 'domain'",
    "Приложение не ответило — попробуйте ещё раз; если повторится, перезапустите программу",
  ],
  ["Login failed (401)", "Неверный email или пароль — войдите в группу заново"],
  ["Login failed (429)", "Слишком много попыток входа подряд — подождите около минуты"],
  ["Login failed (050)", "Не удалось войти (код 50) — попробуйте ещё раз"],
  [
    "Client 429: slow down",
    "Сервер временно ограничил количество запросов — подождите немного и попробуйте ещё раз",
  ],
  ["Client 401: ", "Сессия истекла — войдите в группу заново"],
  ["Client 403: Administrator rights required", "Недостаточно прав для этого действия"],
  ["Client 404: Tag not found", NOT_FOUND],
  ["Download 404", NOT_FOUND],
  ["Server 502: <html>", FAILED],
  ["Client 409: busy", "Сервер отклонил запрос (код 409) — попробуйте ещё раз"],
])("%s is put into words", (error, expected) => {
  expect(humanizeError(error)).toBe(expected);
});

test.each(["client 404: x", "Client 4040", "Export download 500", "Неверный email или пароль", ""])(
  "'%s' stays as it is",
  (message) => {
    expect(humanizeError(message)).toBe(message);
  },
);

test("anything can be handed in", () => {
  expect([undefined, null, new Error(""), Object.create(null)].map(humanizeError)).toEqual([
    "",
    "",
    "Error",
    "",
  ]);
});
