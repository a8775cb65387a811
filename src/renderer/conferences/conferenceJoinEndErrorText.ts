import { errorMessage } from "../../domain/utils/errorMessage.ts";

const IS_OVER = "Видеоконференция уже не идёт";

/** Why a conference could not be entered or ended. What the server has said stands behind the sentence for the user. */
export function conferenceJoinEndErrorText(error: unknown, action: "join" | "end" = "join") {
  const reason = error instanceof Error && error.cause ? errorMessage(error.cause) : errorMessage(error);
  if (/already ended/i.test(reason)) {
    return action === "end"
      ? IS_OVER
      : "Видеоконференция уже завершена. Ведущий может запустить её заново по ссылке для ведущих.";
  }
  if (/not live/i.test(reason)) return IS_OVER;
  if (/no bbb_server_id/i.test(reason)) {
    return "У видеоконференции не выбран сервер видеосвязи. Откройте редактирование видеоконференции и выберите сервер.";
  }
  return errorMessage(error);
}
