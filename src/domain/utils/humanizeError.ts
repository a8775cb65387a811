/** Puts a technical message of a server call into words for the user; any other text stays as it is. */
export function humanizeError(error: unknown): string {
  const message = messageOf(error);
  if (/no bbb recording found/i.test(message)) {
    return "Запись по этой ссылке не найдена — возможно, она удалена или ещё обрабатывается";
  }
  if (/^Network error:/i.test(message)) {
    return "Нет соединения с сервером — проверьте интернет и попробуйте ещё раз";
  }
  if (/^Request timed out/i.test(message)) {
    return "Сервер не ответил вовремя — проверьте соединение и попробуйте ещё раз";
  }
  if (/^Error invoking remote method/i.test(message)) {
    return "Приложение не ответило — попробуйте ещё раз; если повторится, перезапустите программу";
  }
  const loginStatus = message.match(/^Login failed \((\d{3})\)/)?.[1];
  if (loginStatus) return loginText(Number(loginStatus));
  const status = message.match(/^(?:Client|Download|Server)\s+(\d{3})(?!\w)/)?.[1];
  return status ? statusText(Number(status)) : message;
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

function loginText(status: number) {
  if (status === 401) return "Неверный email или пароль — войдите в группу заново";
  if (status === 429) return "Слишком много попыток входа подряд — подождите около минуты";
  return `Не удалось войти (код ${status}) — попробуйте ещё раз`;
}

function statusText(status: number) {
  if (status === 429) {
    return "Сервер временно ограничил количество запросов — подождите немного и попробуйте ещё раз";
  }
  if (status === 401) return "Сессия истекла — войдите в группу заново";
  if (status === 403) return "Недостаточно прав для этого действия";
  if (status === 404) {
    return "Не найдено на сервере — возможно, удалено. Обновите список и попробуйте ещё раз";
  }
  if (status >= 500) return "Сервер недоступен или ошибся — попробуйте ещё раз через минуту";
  return `Сервер отклонил запрос (код ${status}) — попробуйте ещё раз`;
}
