import type { MessageRepository, NewMessage } from "../../repositories/MessageRepository.ts";
import { comparableAnswer } from "../../utils/answerTexts.ts";
import { markStopped } from "../../utils/chat.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import type { Answer } from "./Answer.ts";

type AnswerToStore = Omit<NewMessage, "dialogId" | "dialogUuid" | "role"> & { isStopped?: boolean };

/**
 * Stores an answer, unless a pull has already brought it behind its question. Answers the local id; null when it could
 * not be stored, and the next pull brings what the server has of it.
 */
export async function storeAnswer(
  messages: MessageRepository,
  { dialogId, dialogUuid, questionRowId }: Answer,
  { isStopped = false, content, ...facts }: AnswerToStore,
): Promise<number | null> {
  try {
    const rows = await messages.getByDialog(dialogId);
    // Another question may have come from elsewhere meanwhile.
    const asked = rows.findLastIndex(({ id, role }) =>
      questionRowId === null ? role === "user" : id === questionRowId,
    );
    const answers = rows.slice(asked + 1);
    const text = comparableAnswer(content);
    const pulled = answers.find((row) => row.uuid && comparableAnswer(row.content).startsWith(text));
    if (pulled) return pulled.id;
    const stored = isStopped ? markStopped(content) : content;
    return (await messages.add({ dialogId, dialogUuid, role: "assistant", content: stored, ...facts })).id;
  } catch (error) {
    console.warn("[ChatFlow] save assistant msg failed:", errorMessage(error));
    return null;
  }
}
