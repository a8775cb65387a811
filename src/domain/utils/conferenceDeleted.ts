import { errorMessage } from "./errorMessage.ts";

export const CONFERENCE_DELETED = "Видеоконференция удалена — мы убрали её из списка";

/** Whether a command found that the server no longer has the conference: nothing of it is left here either. */
export const isConferenceDeleted = (error: unknown) => errorMessage(error) === CONFERENCE_DELETED;
