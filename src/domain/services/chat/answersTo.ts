import { timeOf } from "../../repositories/messageMatches.ts";
import { comparableAnswer, u268PrefixSimilar } from "../../utils/answerTexts.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import type { Answer } from "./Answer.ts";

type Asked = Pick<Answer, "question" | "questionId" | "askedAt" | "userMsgCreatedAt">;

/** What the dialog on the server has between a question and the next: the answers to it, the oldest first. */
export function answersTo(
  { question, questionId, askedAt, userMsgCreatedAt }: Asked,
  messages: ServiceMessage[],
) {
  const asked = messages.findLastIndex(
    ({ id, role, content }) => role === "user" && (questionId ? id === questionId : content === question),
  );
  // A question that the server has failed to store leaves only its time.
  const since = askedAt ?? userMsgCreatedAt;
  const later = asked < 0 ? messages.filter((message) => timeOf(message) > since) : messages.slice(asked + 1);
  const next = later.findIndex(({ role }) => role === "user");
  return later
    .slice(0, next < 0 ? undefined : next)
    .filter(({ role, content }) => role === "assistant" && content?.trim());
}

/** Whether two texts are as good as the same answer. */
export const isLike = (one: string, other: string) =>
  u268PrefixSimilar(comparableAnswer(one), comparableAnswer(other));
