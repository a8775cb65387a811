import { isDiskFull } from "./isDiskFull.ts";
import { isUnwritable } from "./isUnwritable.ts";

const NO_CONNECTION = "Нет соединения с сервером — проверьте интернет и попробуйте ещё раз";
/** As a rule another computer has answered, and most often that of a wifi which wants a sign-in first. */
const CERTIFICATE_REFUSED =
  "Нет доступа к серверу — откройте в браузере страницу входа в Wi-Fi; если сеть не просит войти, проверьте дату и время на компьютере или обратитесь к администратору сети";
const PROXY_REFUSED = "Прокси-сервер вашей сети не пропускает Korvan — обратитесь к администратору сети";
const UNWRITABLE =
  "Данные на этом компьютере не записываются — проверьте диск и права на папку Korvan, затем перезапустите программу";
const SESSION_ENDED = "Сессия истекла — войдите в группу заново";
const SERVER_FAILED = "Сервер недоступен или ошибся — попробуйте ещё раз через минуту";
const TOO_LARGE = "Файл или текст слишком велик для сервера — уменьшите его и попробуйте ещё раз";
const UNKNOWN_FAILURE = "Что-то пошло не так — попробуйте ещё раз; если повторится, перезапустите программу";

/** In the words of the runtime, and in those of a browser. */
const REFUSED_CERTIFICATE = /\bcertificate refused \(|^net::ERR_CERT_/;
/** One that answers with 500 or more reaches the server as little as we do: a lost connection. */
const REFUSED_BY_PROXY = /\bproxy answered with 4/;

/** Technical messages and what they mean; the first that fits counts. */
const MEANINGS: [RegExp, string][] = [
  [
    /no bbb recording found/i,
    "Запись по этой ссылке не найдена — возможно, она удалена или ещё обрабатывается",
  ],
  [REFUSED_CERTIFICATE, CERTIFICATE_REFUSED],
  [REFUSED_BY_PROXY, PROXY_REFUSED],
  [/^Network error:|^fetch failed( \(|$)|^proxy answered/i, NO_CONNECTION],
  [/^manifest |^Unexpected (token|end of JSON)|: сервер недоступен, попробуйте позже$/, SERVER_FAILED],
  [/^Request timed out/i, "Сервер не ответил вовремя — проверьте соединение и попробуйте ещё раз"],
  [
    /^Error invoking remote method/i,
    "Приложение не ответило — попробуйте ещё раз; если повторится, перезапустите программу",
  ],
  [
    /^Missing baseUrl\/group$|^Group ".*" is not connected$/,
    "Группа не подключена на этом компьютере — подключите её в списке групп",
  ],
  [/^\w+ failed after re-login/i, SESSION_ENDED],
  [/^(EACCES|EPERM|EROFS)/, "Нет доступа к файлу или папке — проверьте права и попробуйте ещё раз"],
  [/^not a zip/, "Нужен ZIP-архив, экспортированный из Korvan"],
  [/^Merge: изображение повреждено/, "Фото повреждено — уберите его и попробуйте ещё раз"],
  [/^Merge: изображение слишком большое/, "Изображение слишком большое — уменьшите его"],
  [/^Merge: /, "Не удалось собрать страницы в один файл — проверьте их и попробуйте ещё раз"],
  [/^ENOENT/, "Файл не найден — возможно, он удалён или перемещён"],
  [/^E[A-Z]+: /, "Не удалось открыть файл или папку — попробуйте ещё раз"],
  [
    /^database disk image is malformed|^file is not a database|^The database is damaged/,
    "База данных повреждена — восстановите данные из резервной копии в настройках",
  ],
];

/** What the service says in English when it refuses a request that the user can put right. `$1` is a part of it. */
const REFUSALS: [RegExp, string][] = [
  [/current password is incorrect/i, "Текущий пароль неверен"],
  [
    /^You cannot .* yourself|your own administrator rights/i,
    "С собственной учётной записью это сделать нельзя",
  ],
  [/email.* already (exists|registered)/i, "Пользователь с таким email уже есть"],
  [/^Group .* already exists/i, "Группа с таким коротким именем уже есть — выберите другое"],
  [/already exists/i, "Такое название уже есть — выберите другое"],
  [
    /"loc":\[[^\]]*,"([^"]+)"\],"msg":"field required"/i,
    "Не заполнено обязательное поле ($1) — проверьте его и попробуйте ещё раз",
  ],
];

/** What a failure means when its message tells nothing. */
const KINDS: Record<string, string> = {
  NetworkError: NO_CONNECTION,
  AuthError: "Не удалось войти в группу — войдите в неё заново",
  ServerError: SERVER_FAILED,
  ClientError: "Сервер отклонил запрос — попробуйте ещё раз",
  TimeoutError: "Операция заняла слишком много времени — попробуйте ещё раз",
};

/** The sentence that a screen shows of a failed call. */
export function failureText(error: unknown) {
  const text = humanizeError(error);
  if (isRussian(text)) return text;
  return (error instanceof Error && KINDS[error.name]) || UNKNOWN_FAILURE;
}

/** Whether the network works, but refuses the way to the server, so that trying again alone is of no use. */
export const isBarred = (error: unknown) =>
  [REFUSED_CERTIFICATE, REFUSED_BY_PROXY].some((reason) => reason.test(messageOf(error)));

/** Of such a failure the user reads general words only, so whoever looks for its cause needs the log. */
export const isUnexplained = (error: unknown) => failureText(error) === UNKNOWN_FAILURE;

/** Puts a known technical message into words for the user; any other text stays as it is. */
export function humanizeError(error: unknown): string {
  const message = messageOf(error);
  if (isDiskFull(message)) return "На диске не осталось места — освободите его и попробуйте ещё раз";
  if (isUnwritable(message)) return UNWRITABLE;
  const meaning = MEANINGS.find(([pattern]) => pattern.test(message))?.[1];
  if (meaning) return meaning;
  const [, loginStatus] = /^Login failed \((\d{3})\)/.exec(message) ?? [];
  if (loginStatus) return loginText(Number(loginStatus));
  const [, status, detail = ""] =
    /^(?:Client|Download|Server)\s+(\d{3})(?!\w)(?::\s*)?(.*)/s.exec(message) ?? [];
  if (status) return detailText(detail, Number(status)) ?? statusText(Number(status));
  return attemptText(message) ?? message;
}

/** For messages that name what failed, the status in brackets, and then what the server answered. */
function attemptText(message: string) {
  const [, attempt, status, answer = ""] = /^([^:]+ \((?:код )?(\d{3})\)): (.*)/s.exec(message) ?? [];
  if (!attempt) return null;
  const detail = detailText(answer, Number(status));
  if (!isRussian(attempt)) return detail ?? statusText(Number(status));
  return detail ? `${attempt}: ${detail}` : `${attempt} — попробуйте ещё раз`;
}

function messageOf(error: unknown) {
  if (error instanceof Error && error.message) return error.message;
  try {
    return String(error ?? "");
  } catch {
    // An object without a text form.
    return "";
  }
}

const isRussian = (text: string) => /[а-яё]/i.test(text);

/** What the server itself says, unless it is a web page, JSON or English that nobody has translated. */
export function detailText(detail: string, status?: number) {
  if (isRussian(detail) && !/^\s*[<{[]/.test(detail)) return detail;
  for (const [pattern, text] of REFUSALS) {
    const refusal = pattern.exec(detail);
    if (refusal) return refusal[0].replace(pattern, text);
  }
  // As a rule it comes from a gateway, which says so in a web page.
  return status === 413 ? TOO_LARGE : undefined;
}

function loginText(status: number) {
  if (status === 401) return "Неверный email или пароль — войдите в группу заново";
  if (status === 429) return "Слишком много попыток входа подряд — подождите около минуты";
  return `Не удалось войти (код ${status}) — попробуйте ещё раз`;
}

function statusText(status: number) {
  if (status === 429) {
    return "Сервер временно ограничил количество запросов — подождите немного и попробуйте ещё раз";
  }
  if (status === 401) return SESSION_ENDED;
  if (status === 403) return "Недостаточно прав для этого действия";
  if (status === 404) {
    return "Не найдено на сервере — возможно, удалено. Обновите список и попробуйте ещё раз";
  }
  if (status >= 500) return SERVER_FAILED;
  return `Сервер отклонил запрос (код ${status}) — попробуйте ещё раз`;
}
