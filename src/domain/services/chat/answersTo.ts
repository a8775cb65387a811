import { timeOf } from "../../repositories/messageMatches.ts";
import { comparableAnswer, u268PrefixSimilar } from "../../utils/answerTexts.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import type { Answer } from "./Answer.ts";

type Asked = Pick<Answer, "question" | "questionId" | "askedAt" | "userMsgCreatedAt">;

/** What the dialog on the server has between a question and the next: the answers to it, the oldest first. */
export function answersTo(question: Asked, messages: ServiceMessage[]) {
  const later = messagesBehind(question, messages);
  const next = later.findIndex(({ role }) => role === "user");
  return later.slice(0, next < 0 ? undefined : next).filter(isAnswer);
}

/** Also those behind later questions: somebody may have asked elsewhere before this one was answered. */
export const answersBehind = (question: Asked, messages: ServiceMessage[]) =>
  messagesBehind(question, messages).filter(isAnswer);

/**
 * Earlier questions, up to so old, whose answers may still come: they would stand behind this one. As soon as a question
 * has been passed over, nobody can tell whose the answers behind it are.
 */
export function openQuestions(question: Asked, messages: ServiceMessage[], maxAgeMs: number) {
  const asked = placeOf(question, messages);
  // By the clock of the server, which need not agree with that of this computer.
  const nowMs =
    Date.parse(timeOf(messages[asked] ?? {})) + Date.now() - Date.parse(question.userMsgCreatedAt);
  const recent = messages
    .slice(0, Math.max(asked, 0))
    .filter((message) => !(Date.parse(timeOf(message)) < nowMs - maxAgeMs));
  const first = recent.findIndex(
    ({ role }, index) => role === "user" && recent[index + 1]?.role !== "assistant",
  );
  return first < 0 ? [] : recent.slice(first).filter(({ role }) => role === "user");
}

/** Which message an answer is that came from here, by what its stream has told. */
export function findOwn({ result }: Pick<Answer, "result">, answers: ServiceMessage[]) {
  const { id, trace_id, content = "" } = result ?? {};
  const text = comparableAnswer(content);
  return (
    answers.find((message) => message.id === id || (trace_id && message.trace_id === trace_id)) ??
    answers.find((message) => comparableAnswer(message.content) === text)
  );
}

/** Whether two texts are as good as the same answer. */
export const isLike = (one: string, other: string) =>
  u268PrefixSimilar(comparableAnswer(one), comparableAnswer(other));

/** Whether a text is the whole of what was read to a place, which must be enough to tell. */
export const isWholeOf = (text: string, read: string) =>
  isLike(text, read) && comparableAnswer(text).startsWith(comparableAnswer(read));

/** Whether a text may belong to what was read to a place, however little that is. */
export function isPartOf(text: string, read: string) {
  const [one, other] = [comparableAnswer(text), comparableAnswer(read)];
  return one.startsWith(other) || other.startsWith(one) || isLike(text, read);
}

function messagesBehind(question: Asked, messages: ServiceMessage[]) {
  const asked = placeOf(question, messages);
  // A question that the server has failed to store leaves only its time.
  const since = question.askedAt ?? question.userMsgCreatedAt;
  return asked < 0 ? messages.filter((message) => timeOf(message) > since) : messages.slice(asked + 1);
}

const isAnswer = ({ role, content }: ServiceMessage) => role === "assistant" && content?.trim();

function placeOf({ question, questionId }: Asked, messages: ServiceMessage[]) {
  return messages.findLastIndex(
    ({ id, role, content }) => role === "user" && (questionId ? id === questionId : content === question),
  );
}
