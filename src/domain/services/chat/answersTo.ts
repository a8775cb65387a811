import { textOf, timeOf } from "../../repositories/messageMatches.ts";
import { comparableAnswer, u268PrefixSimilar } from "../../utils/answerTexts.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import type { Answer } from "./Answer.ts";

type Asked = Pick<Answer, "question" | "questionId" | "askedAt" | "userMsgCreatedAt" | "passedId">;

/** With what its stream has brought. */
type Read = Asked & Pick<Answer, "result" | "text">;

/** The answer to another question, when nobody here waits for it any more. It may come all the same. */
type GivenUp = Pick<Answer, "isInWork" | "text" | "earlierCount"> | undefined;
type FindGivenUp = (questionId: number) => GivenUp;

/** So long does an answer wait for one to an earlier question when nobody can tell them apart. Both can be read meanwhile. */
const LATE_MS = 3 * 60_000;
/** A question from another computer, or from before a restart, holds it up no longer than this. */
const LATE_ELSEWHERE_MS = 60_000;
/** By its first word alone nobody can know an answer again: too many begin with the same. */
const SEVERAL_WORDS = /\p{L}\s+\p{L}/u;

/**
 * Which message of its dialog on the server an answer is that no stream brings to its end. The server may also store
 * there what it had of a stopped answer, or the answer to a question that somebody has asked elsewhere.
 */
export function findIn(messages: ServiceMessage[], answer: Read, findGivenUp: FindGivenUp, lateMs = LATE_MS) {
  const read = answer.text.serverText;
  const all = answersBehind(answer, messages);
  const known = findOwn(answer, all) ?? all.findLast(({ content }) => isWholeOf(content, read));
  if (known) return known;

  const others = withoutStopped(messages, answer, findGivenUp, lateMs);
  const open = openQuestions(answer, others, lateMs);
  return answersTo(answer, others).findLast(
    ({ content }) => !open.some((question) => canAnswer(content, question, answer, findGivenUp(question.id))),
  );
}

/**
 * The newest answer behind a question when nobody can tell whose it is, as soon as there is one for each question that
 * somebody waits for. Those that were given up, or asked longer ago, may still get theirs.
 */
export function findUnclear(stored: ServiceMessage[], answer: Read, findGivenUp: FindGivenUp) {
  const messages = withoutStopped(stored, answer, findGivenUp, LATE_MS);
  const own = messages[placeOf(answer, messages)];
  if (!own) return undefined;
  const [first = own] = openQuestions(answer, messages, LATE_MS);
  const since = messages.slice(messages.indexOf(first));

  const isRecent = youngerThan(LATE_ELSEWHERE_MS, answer, messages);
  const questions = since.filter(({ role }) => role === "user");
  const awaited = questions.filter(
    (question) =>
      question === own ||
      (isRecent(question) && question.content !== own.content && !findGivenUp(question.id)),
  );
  const isLeft = ({ content }: ServiceMessage) =>
    questions.some((question) => isLeftOf(content, question, answer, findGivenUp(question.id)));
  const answers = since.filter((message) => isAnswer(message) && !isLeft(message));
  if (answers.length < awaited.length) return undefined;
  return answersBehind(answer, messages).findLast((message) => answers.includes(message));
}

/** How many answers may still come to the questions from this one on. */
export function countDue(messages: ServiceMessage[], questionId: number | null, findGivenUp: FindGivenUp) {
  const since = messages.slice(messages.findIndex(({ id }) => id === questionId));
  const questions = since.filter(({ role }) => role === "user");
  const answers = since.filter(isAnswer);
  // One that was stopped can stand there twice, first as far as it had come.
  const whole = answers.filter(
    ({ content }, place) => !answers.slice(place + 1).some((later) => beginsWith(later.content, content)),
  );
  return questions.reduce((sum, { id }) => sum + countFor(findGivenUp(id)), 0) - whole.length;
}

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
  const recent = messages
    .slice(0, Math.max(placeOf(question, messages), 0))
    .filter(youngerThan(maxAgeMs, question, messages));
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
export const isWholeOf = (text: string, read: string) => isLike(text, read) && beginsWith(text, read);

export const beginsWith = (text: string, read: string) =>
  comparableAnswer(text).startsWith(comparableAnswer(read));

/** Whether a text may belong to what was read to a place, however little that is. */
export function isPartOf(text: string, read: string) {
  const [one, other] = [comparableAnswer(text), comparableAnswer(read)];
  return one.startsWith(other) || other.startsWith(one) || isLike(text, read);
}

/**
 * Leaves out what begins like an answer to another question that was stopped here: the server may store the whole of that
 * all the same. This one can begin like it, too, and is taken after `lateMs` if nothing else has come.
 */
function withoutStopped(stored: ServiceMessage[], answer: Read, findGivenUp: FindGivenUp, lateMs: number) {
  // A question that was refused gets no answer.
  const messages = stored.filter(({ id }) => countFor(findGivenUp(id)) > 0);
  const own = answer.text.serverText;
  const asked = Math.max(placeOf(answer, messages), 0);
  const stopped = messages.flatMap(({ id, role, content }, place) => {
    const isOther = role === "user" && content !== answer.question;
    const read = (isOther && findGivenUp(id)?.text.serverText.trim()) || "";
    if (!SEVERAL_WORDS.test(read)) return [];
    const isAlike = (message: ServiceMessage) => isAnswer(message) && isPartOf(message.content, read);
    const isUsual = messages.slice(0, place).some(isAlike);
    // It hardly comes any more when another has been answered since.
    const since = messages.slice(place, asked).filter(({ role }) => role === "user");
    if (isUsual || !since.every((question) => findGivenUp(question.id))) return [];
    // More may have been read of this one, and then that tells.
    const isOwn = (text: string) => own.length > read.length && beginsWith(text, own);
    const alike = messages.slice(place).filter((message) => isAlike(message) && !isOwn(message.content));
    // It can stand there twice, first as far as it had come. What goes on in other words is another answer.
    return alike.filter(({ content }) => isPartOf(content, alike[0]?.content ?? ""));
  });
  const others = messages.filter((message) => !stopped.includes(message));
  const isLate = Date.now() - Date.parse(answer.userMsgCreatedAt) > lateMs;
  return isLate && answersBehind(answer, others).length === 0 ? messages : others;
}

/** How many answers a question can get. */
const countFor = (givenUp: GivenUp) => (givenUp ? givenUp.earlierCount + Number(givenUp.isInWork) : 1);

/** Whether a text may be the answer to an earlier question. To the same one it would do as well. */
function canAnswer(text: string, { content }: ServiceMessage, { question }: Read, givenUp: GivenUp) {
  const read = givenUp?.text.serverText;
  return read ? isPartOf(text, read) : content !== question;
}

/** Whether a text sooner belongs to a question that was given up than to the one that was asked last. */
function isLeftOf(text: string, { content }: ServiceMessage, last: Read, givenUp: GivenUp) {
  if (!givenUp) return false;
  const isSame = content !== last.question && isWholeOf(text, givenUp.text.serverText);
  return isSame || !isPartOf(text, last.text.serverText);
}

function messagesBehind(question: Asked, messages: ServiceMessage[]) {
  const asked = placeOf(question, messages);
  // A question that the server has failed to store leaves only its time.
  const since = question.askedAt ?? question.userMsgCreatedAt;
  return asked < 0
    ? messages.filter((message) => timeOf(message) > since)
    : messages.slice(asked + 1).filter(({ id }) => id > question.passedId);
}

/** By the clock of the server, which need not agree with that of this computer. */
function youngerThan(maxAgeMs: number, question: Asked, messages: ServiceMessage[]) {
  const asked = messages[placeOf(question, messages)] ?? {};
  const nowMs = Date.parse(timeOf(asked)) + Date.now() - Date.parse(question.userMsgCreatedAt);
  return (message: ServiceMessage) => !(Date.parse(timeOf(message)) < nowMs - maxAgeMs);
}

const isAnswer = (message: ServiceMessage) => message.role === "assistant" && textOf(message);

function placeOf({ question, questionId }: Asked, messages: ServiceMessage[]) {
  return messages.findLastIndex(
    ({ id, role, content }) => role === "user" && (questionId ? id === questionId : content === question),
  );
}
