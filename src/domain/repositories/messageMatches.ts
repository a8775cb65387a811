import { comparableAnswer, u268PrefixSimilar } from "../utils/answerTexts.ts";
import { CANCEL_MARKER, type MessageRow } from "../utils/chat.ts";

export type ServerMessage = {
  id?: number | null;
  /** Older answers have their id here, and their time in `created`. */
  server_id?: number | null;
  uuid?: string | null;
  role: MessageRow["role"];
  content?: string | null;
  created_at?: string | null;
  created?: string | null;
  trace_id?: string | null;
  sources?: unknown;
};

export type ComparedMessage = Pick<
  MessageRow,
  "id" | "uuid" | "server_id" | "role" | "content" | "created_at"
>;

/** With `takesText` the row was only similar, or a question was changed elsewhere: it becomes what the server has. */
type Match = { message: ServerMessage; row: ComparedMessage; takesText: boolean };

const SAME_MOMENT_MS = 5 * 60 * 1000;

export const serverIdOf = ({ id, server_id }: ServerMessage) => id ?? server_id ?? null;

/** Null for whatever else a newer server may send in place of a text. */
export const textOf = ({ content }: Pick<ServerMessage, "content">) =>
  typeof content === "string" ? content.trim() : null;

/** By the server's clock; empty when it has not told. */
export const timeOf = ({ created_at, created }: Pick<ServerMessage, "created_at" | "created">) =>
  created_at ?? created ?? "";

/**
 * Finds the rows of a dialog that are messages of the server and don't know it yet: a question whose post was not
 * answered, an answer as it was streamed, or as far as it had come when the user stopped it. A row is one message at
 * most, so that a repeated text stays repeated. `missing` are the messages that have no row.
 */
export function matchMessages(rows: ComparedMessage[], messages: ServerMessage[]) {
  const byUuid = new Map(rows.filter(({ uuid }) => uuid).map((row) => [row.uuid, row]));
  const byServerId = new Map(rows.map((row) => [row.server_id, row]));
  const unnamed = new Set(rows.filter(({ uuid }) => !uuid));
  const questionRows = questionsOf(rows);
  const questions = questionsOf(messages);
  const rowOf = new Map<ServerMessage, ComparedMessage>();
  const matches: Match[] = [];
  const missing: ServerMessage[] = [];

  for (const message of messages) {
    const named = findNamed(message);
    const row = named ?? findSameText(message) ?? findSimilar(message) ?? findStopped(message);
    if (!row) {
      missing.push(message);
      continue;
    }
    rowOf.set(message, row);
    const isTold = textOf(message) !== null;
    const takesText = isTold && (!named || row.role === "user") && !isSameText(row, message);
    if (unnamed.delete(row) || takesText) matches.push({ message, row, takesText });
  }
  return { matches, missing };

  function findNamed(message: ServerMessage) {
    const known = message.uuid && byUuid.get(message.uuid);
    if (known) return known;
    const row = byServerId.get(serverIdOf(message));
    // A server that was set up anew gives its ids once more.
    return row?.server_id && !(row.uuid && message.uuid) ? row : undefined;
  }

  /** The clocks of the two sides need not agree, which does no harm to an answer whose question is known. */
  function findSameText(message: ServerMessage) {
    const ms = Date.parse(timeOf(message));
    const isSameMoment = (row: ComparedMessage) => Math.abs(Date.parse(row.created_at) - ms) < SAME_MOMENT_MS;
    return unnamedLike(message).find(
      (row) => isSameText(row, message) && (isSameMoment(row) || answersSameQuestion(row, message)),
    );
  }

  function findSimilar(message: ServerMessage) {
    return unnamedLike(message).find((row) => isSimilar(row, message) && mayBe(row, message));
  }

  /** The server finished the answer in other words, unless it also kept one that begins like this. */
  function findStopped(message: ServerMessage) {
    if (!message.uuid) return undefined;
    const row = unnamedLike(message).findLast((like) => isStopped(like) && mayBe(like, message));
    const isKept = messages.some(
      (other) =>
        row && other !== message && questions.get(other) === questions.get(message) && isSimilar(row, other),
    );
    return isKept ? undefined : row;
  }

  function unnamedLike({ role }: ServerMessage) {
    return [...unnamed].filter((row) => row.role === role);
  }

  /** The answer to a later question can begin like the one that was stopped. */
  function mayBe(row: ComparedMessage, message: ServerMessage) {
    return !isStopped(row) || answersSameQuestion(row, message);
  }

  function answersSameQuestion(row: ComparedMessage, message: ServerMessage) {
    const question = questions.get(message);
    const questionRow = question && rowOf.get(question);
    return message.role === "assistant" && questionRow !== undefined && questionRow === questionRows.get(row);
  }
}

/**
 * Finds the rows that the server has no longer, or never got. What it has just not stored yet is younger than
 * `unnamedSince`. What nobody else has stays: an answer of which the server kept nothing, and a last question that still
 * waits to be sent.
 */
export function findLost(rows: ComparedMessage[], messages: ServerMessage[], unnamedSince: number) {
  const listed = new Set(messages.map(({ uuid }) => uuid));
  const questionRows = questionsOf(rows);
  const questions = questionsOf(messages);
  const answered = new Set(
    messages.filter(({ role }) => role === "assistant").map((answer) => questions.get(answer)?.uuid),
  );
  const lastQuestion = rows.findLast(({ role }) => role === "user");
  return rows.filter((row) => {
    if (row.uuid) return !listed.has(row.uuid);
    if (row === lastQuestion || !(Date.parse(row.created_at) < unnamedSince)) return false;
    const question = questionRows.get(row)?.uuid;
    return row.role !== "assistant" || (!isStopped(row) && question && answered.has(question));
  });
}

/** The question before each message; a question is its own. */
function questionsOf<Message extends { role: string }>(messages: Message[]) {
  const questions = new Map<Message, Message | undefined>();
  let question: Message | undefined;
  for (const message of messages) {
    if (message.role === "user") question = message;
    questions.set(message, question);
  }
  return questions;
}

const isStopped = ({ role, content }: ComparedMessage) =>
  role === "assistant" && content.endsWith(`\n\n${CANCEL_MARKER}`);

const isSameText = (row: ComparedMessage, message: ServerMessage) =>
  comparableAnswer(row.content) === comparableAnswer(textOf(message) ?? "");

function isSimilar(row: ComparedMessage, message: ServerMessage) {
  const text = isStopped(row) ? row.content.slice(0, -CANCEL_MARKER.length) : row.content;
  return (
    Boolean(message.uuid) &&
    message.role === row.role &&
    u268PrefixSimilar(comparableAnswer(text), comparableAnswer(textOf(message) ?? ""))
  );
}
