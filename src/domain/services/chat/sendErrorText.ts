import { detailText, failureText } from "../../utils/humanizeError.ts";
import { refusalReason, statusOf } from "../../utils/serviceErrors.ts";

export type SendAction = "создать диалог" | "отправить сообщение" | "принять запрос";

/** What the user reads when a step on the way to the answer has failed. */
export function sendErrorText(error: unknown, action: SendAction) {
  const status = statusOf(error);
  if (status === undefined) return failureText(error);
  if (status === 403) return "Отправка невозможна — этот диалог создал другой пользователь.";
  if (status >= 500) return `Сервер не смог ${action} (код ${status}). Попробуйте ещё раз.`;
  return [`Сервер отклонил запрос (код ${status}).`, detailText(refusalReason(error), status)?.trim()]
    .filter(Boolean)
    .join(" ");
}

/** The answer comes all the same. */
export function unsavedQuestionText(status: number) {
  const what = status >= 500 ? "не смог сохранить сообщение" : "не сохранил сообщение в истории";
  return `Сервер ${what} (код ${status}). Оно может исчезнуть при синхронизации.`;
}
