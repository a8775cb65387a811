/*
 * Feeds raw failure messages to humanizeError and failureText and compares the Russian text that
 * comes out. Matching goes by the message, whether it comes in an Error or as a bare string; only
 * failureText falls back on the error's name. The tables go from known technical messages and
 * status codes through server answers and texts that stay unchanged to the sentence that a screen
 * shows.
 */
import { expect, test } from "vitest";
import { failureText, humanizeError } from "./humanizeError.ts";
import { AuthError, NetworkError } from "./serviceErrors.ts";

/**
 * These constants repeat the wording of the module in full, so a text changed there has to be
 * changed here too.
 */
const NO_CONNECTION = "Нет соединения с сервером — проверьте интернет и попробуйте ещё раз";
const CERTIFICATE_REFUSED =
  "Нет доступа к серверу — откройте в браузере страницу входа в Wi-Fi; если сеть не просит войти, проверьте дату и время на компьютере или обратитесь к администратору сети";
const PROXY_REFUSED = "Прокси-сервер вашей сети не пропускает Korvan — обратитесь к администратору сети";
const TIMED_OUT = "Сервер не ответил вовремя — проверьте соединение и попробуйте ещё раз";
const NOT_FOUND = "Не найдено на сервере — возможно, удалено. Обновите список и попробуйте ещё раз";
const UNWRITABLE = /^Данные на этом компьютере не записываются — проверьте диск и права/;
const TOO_LARGE = "Файл или текст слишком велик для сервера — уменьшите его и попробуйте ещё раз";
const FAILED = "Сервер недоступен или ошибся — попробуйте ещё раз через минуту";

// Several messages fit more than one rule, and the order of the rules decides. "Network error:
// certificate refused (…)" has to meet the certificate rule before the one for a lost connection.
// "proxy answered with 407" is caught as a refusal, while 502 falls through to the lost
// connection. "Server 502: сервер недоступен, попробуйте позже" is caught before its Russian
// detail could be passed on. The login status is turned into a number, so "050" is shown as 50.
test.each([
  [
    "Client 404: NO BBB RECORDING FOUND",
    "Запись по этой ссылке не найдена — возможно, она удалена или ещё обрабатывается",
  ],
  [new NetworkError("Network error: fetch failed"), NO_CONNECTION],
  ["network error: fetch failed", NO_CONNECTION],
  ["fetch failed (ENOTFOUND)", NO_CONNECTION],
  [new NetworkError("Network error: certificate refused (CERT_HAS_EXPIRED)"), CERTIFICATE_REFUSED],
  [new NetworkError("Download failed: certificate refused (CERT_NOT_YET_VALID)"), CERTIFICATE_REFUSED],
  ["net::ERR_CERT_AUTHORITY_INVALID", CERTIFICATE_REFUSED],
  [new NetworkError("Network error: proxy answered with 407"), PROXY_REFUSED],
  ["proxy answered with 502", NO_CONNECTION],
  ["Request timed out after 10000ms: https://korvan.example/g/sales/api/tags", TIMED_OUT],
  [
    "Error invoking remote method 'domain'",
    "Приложение не ответило — попробуйте ещё раз; если повторится, перезапустите программу",
  ],
  ["Merge: изображение повреждено или это не jpg", "Фото повреждено — уберите его и попробуйте ещё раз"],
  ["Merge: изображение слишком большое", "Изображение слишком большое — уменьшите его"],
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
  ["Server 502: сервер недоступен, попробуйте позже", FAILED],
  ["Client 409: busy", "Сервер отклонил запрос (код 409) — попробуйте ещё раз"],
])("%s is put into words", (error, expected) => {
  expect(humanizeError(error)).toBe(expected);
});

// A Russian detail reaches the user unless it begins like JSON or a web page, so the 422 with
// "Поле обязательно" gets only the text for its code. In the next case the last name in `loc`,
// "title", fills $1, and the JSON around the match is dropped. A Russian description before the
// status, such as "Импорт не удался (413)", is kept in front of the answer; an English one, such
// as "Register group failed (409)", is left out.
test.each([
  ["Client 409: Тег уже есть в этой группе", "Тег уже есть в этой группе"],
  ["Server 503: Идут работы до 18:00", "Идут работы до 18:00"],
  ['Client 422: [{"msg":"Поле обязательно"}]', "Сервер отклонил запрос (код 422) — попробуйте ещё раз"],
  [
    'Client 422: {"detail":[{"type":"missing","loc":["body","title"],"msg":"Field required","input":{"text":"Акт"}}]}',
    "Не заполнено обязательное поле (title) — проверьте его и попробуйте ещё раз",
  ],
  ["Client 413: <html>Request Entity Too Large</html>", TOO_LARGE],
  ["Импорт не удался (413): <html>Request Entity Too Large</html>", `Импорт не удался (413): ${TOO_LARGE}`],
  ["Server 502: <h1>Сервер занят</h1>", FAILED],
  ["Client 400: Current password is incorrect", "Текущий пароль неверен"],
  ["Не удалось войти (код 503): <h1>Busy</h1>", "Не удалось войти (код 503) — попробуйте ещё раз"],
  ["Импорт не удался (409): архив повреждён", "Импорт не удался (409): архив повреждён"],
  [
    "Register group failed (409): Group with this short name already exists",
    "Группа с таким коротким именем уже есть — выберите другое",
  ],
  ["Register group failed (500): boom", FAILED],
])("of '%s' the user reads what the server wrote for people", (message, expected) => {
  expect(humanizeError(message)).toBe(expected);
});

// The prefix must stand at the very start with its capital letter, and exactly three digits must
// follow. Each of the first three messages breaks one of these conditions.
test.each(["client 404: x", "Client 4040", "Export download 500", "Неверный email или пароль", ""])(
  "'%s' stays as it is",
  (message) => {
    expect(humanizeError(message)).toBe(message);
  },
);

// When humanizeError leaves a message in English, the error's name decides: "Download failed:
// terminated" becomes a lost connection because it is a NetworkError. TypeError has no such text,
// so the general sentence is shown. A known message goes before the name, as with the AuthError
// for "Missing baseUrl/group".
test.each([
  [new Error("ENOSPC: no space left on device, write"), /^На диске не осталось места/],
  [new Error("Unknown system error -122: Unknown system error -122, write"), /^На диске не осталось места/],
  [new Error("database disk image is malformed"), /^База данных повреждена/],
  [new Error("disk I/O error"), UNWRITABLE],
  [new Error("attempt to write a readonly database"), UNWRITABLE],
  [new Error("unable to open database file"), UNWRITABLE],
  [new AuthError("Missing baseUrl/group"), /^Группа не подключена/],
  [new Error('Group "sales" is not connected'), /^Группа не подключена/],
  [new AuthError("Download failed after re-login"), /^Сессия истекла/],
  [new NetworkError("Download failed: terminated"), NO_CONNECTION],
  [new TypeError("Cannot read properties of undefined"), /^Что-то пошло не так/],
  [new Error("Статья не найдена"), "Статья не найдена"],
])("a screen shows %s in Russian", (error, expected) => {
  expect(failureText(error)).toEqual(
    typeof expected === "string" ? expected : expect.stringMatching(expected),
  );
});

// An Error with an empty message goes through String(), which gives its name, "Error".
// Object.create(null) has no toString, so String() throws and the result is an empty text.
test("anything can be handed in", () => {
  expect([undefined, null, new Error(""), Object.create(null)].map(humanizeError)).toEqual([
    "",
    "",
    "Error",
    "",
  ]);
});
