import { errorMessage } from "./errorMessage.ts";

export const CONFERENCE_DELETED = "Видеоконференция удалена — мы убрали её из списка";
/** For whoever asks after that. */
export const CONFERENCE_NOT_FOUND = "Видеоконференция не найдена";

/** Whether a command found nothing of the conference here, or no longer on the server, after which nothing is left here. */
export const isConferenceDeleted = (error: unknown) =>
  [CONFERENCE_DELETED, CONFERENCE_NOT_FOUND].includes(errorMessage(error));
