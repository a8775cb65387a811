/*
 * Checks how a message in a dialog is recognised as the answer to one question, by running
 * `findIn`, `findUnclear` and `countDue` over small made-up dialogs. Each table row gives the
 * texts of a dialog and what is known here about its questions. `startSituation` turns that into
 * messages with ids, an answer to look for and a lookup of given-up questions, which are the
 * arguments the functions take. The first table tells a certain match from one that is taken
 * though nobody can be sure; the second counts answers that are still due. Nothing is shared
 * between rows, and time enters just through offsets from the present.
 */
import { expect, test } from "vitest";
import type { ServiceMessage } from "../client/dialogs.ts";
import { AnswerText } from "./AnswerText.ts";
import { countDue, findIn, findUnclear } from "./answersTo.ts";

/**
 * As the text read so far of the answer to "Срок?", this has nothing in common with the start of
 * `STOCK`. That lets `isLeftOf` assign `STOCK` to the stopped question although nothing was read
 * of that one.
 */
const BEGINNING = "Договор поставки № 27-П действует до конца марта 2027 года,";
const STOCK = "По складу в Подольске на конец недели числится сорок две паллеты плитки.";

/**
 * `read` is the text that had arrived before the question was given up. The number of answers
 * still possible is `earlierCount` plus one if `isInWork`, so `{ isInWork: true, earlierCount: 1
 * }` stands for two.
 */
type GivenUp = { isInWork: boolean; read?: string; earlierCount?: number };
type Situation = {
  what: string;
  /** Questions end with their mark. The answer that is looked for is that to "Срок?". */
  dialog: string[];
  /**
   * What the stream has brought of the answer to "Срок?" itself.
   */
  read?: string;
  /**
   * Keyed by the text of the question, not by its id, so two questions with the same text in one
   * dialog share an entry.
   */
  givenUp?: Record<string, GivenUp>;
  /** So many minutes ago was "Склад?" asked; the others were just now. */
  minutes?: number;
  /** The computer has slept since all of them. */
  sleptMinutes?: number;
  /**
   * The text `findIn` must return. Left out, `findIn` must find nothing, and `findUnclear` is then
   * held against `unclear`, where a missing value again means that nothing may be found.
   */
  clear?: string;
  unclear?: string;
};

/** The dialog as it stands on the server, and what is known here. */
function startSituation({ dialog, read = "", givenUp = {}, minutes = 0, sleptMinutes = 0 }: Situation) {
  // A sleep moves the messages and the asking of the answer back together. With 4 minutes both are
  // 240 000 ms old, past the 180 000 ms of `LATE_MS`, and a text that begins like a stopped answer
  // is then accepted if nothing else has come.
  const now = Date.now() - sleptMinutes * 60_000;
  // Ids are the place in the dialog plus one, which `findGivenUp` relies on to get from an id back
  // to a text. The role follows from the closing question mark, so an answer in a table must not
  // end with one.
  const messages = dialog.map(
    (content, index): ServiceMessage => ({
      id: index + 1,
      uuid: `u${index}`,
      role: content.endsWith("?") ? "user" : "assistant",
      content,
      created: new Date(now - (content === "Склад?" ? minutes * 60_000 : 0)).toISOString(),
    }),
  );
  // The last "Срок?" is the one that counts: in `["Срок?", "Срок?", STOCK]` its id is 2, and the
  // first is an earlier question. With `result` null no message id or trace id from a stream can
  // settle the matter, so places, ages and texts must.
  const answer = {
    question: "Срок?",
    questionId: dialog.lastIndexOf("Срок?") + 1,
    askedAt: null,
    passedId: 0,
    userMsgCreatedAt: new Date(now).toISOString(),
    text: new AnswerText(read),
    result: null,
  };
  const findGivenUp = (id: number) => {
    const { isInWork, read: begun, earlierCount = 0 } = givenUp[dialog[id - 1] ?? ""] ?? {};
    // The test is for undefined and not for a falsy value, because a refused question has
    // `isInWork` false and still needs its entry. Without an entry the question counts as one from
    // elsewhere that can get an answer.
    return isInWork === undefined ? undefined : { isInWork, earlierCount, text: new AnswerText(begun) };
  };
  return { messages, answer, findGivenUp };
}

/**
 * Counts for 0 answers, so `withoutStopped` drops the question before anything is compared, and
 * what stands behind "Срок?" is clearly its own.
 */
const refused = { isInWork: false };
/**
 * Counts for 1 answer, of which no word is known. No text can be ruled out as its late answer,
 * which turns a clear match into an unclear one.
 */
const stopped = { isInWork: true };

// Ages decide several rows. "Склад?" from elsewhere, 2 minutes old, is still open within the 3
// minutes of `findIn`, so nothing is clear; but it is past the one minute of `findUnclear`, so
// just one answer is awaited and "Март" is taken. At 4 minutes it is no longer open, and "Март" is
// clear.
test.each<Situation>([
  { what: "the last one behind its question", dialog: ["Срок?", "Март", "Май"], clear: "Май" },
  {
    what: "behind a question that was refused",
    dialog: ["Склад?", "Срок?", "Март"],
    givenUp: { "Склад?": refused },
    clear: "Март",
  },
  {
    what: "behind a refused one and one that was answered",
    dialog: ["Склад?", "Цена?", "Сто", "Срок?", "Март"],
    givenUp: { "Склад?": refused },
    clear: "Март",
  },
  {
    what: "behind one that was stopped before its first word",
    dialog: ["Склад?", "Срок?", "Март"],
    givenUp: { "Склад?": stopped },
    unclear: "Март",
  },
  {
    what: "behind one that was stopped, and one that was answered",
    dialog: ["Склад?", "Цена?", "Сто", "Срок?", "Март"],
    givenUp: { "Склад?": stopped },
    unclear: "Март",
  },
  {
    what: "not what was left of a stopped one, as its words tell",
    dialog: ["Склад?", "Срок?", STOCK],
    givenUp: { "Склад?": { isInWork: true, read: STOCK.slice(0, -3) } },
  },
  {
    what: "not what was left of a stopped one, as the words of this one tell",
    dialog: ["Склад?", "Срок?", STOCK],
    read: BEGINNING,
    givenUp: { "Склад?": stopped },
  },
  {
    what: "not what begins like a stopped one, however little was read of that",
    dialog: ["Склад?", "Срок?", STOCK],
    givenUp: { "Склад?": { isInWork: true, read: "По складу" } },
    minutes: 4,
  },
  {
    what: "nor the whole of one whose beginning stands in its place",
    dialog: ["Склад?", "По складу в Подольске", "Срок?", STOCK],
    givenUp: { "Склад?": { isInWork: true, read: "По складу" } },
  },
  {
    what: "nor what is left of the second of two that were stopped",
    dialog: ["Цена?", "Склад?", "Сто рублей за паллету", "Срок?", STOCK],
    givenUp: {
      "Цена?": { isInWork: true, read: "Сто рублей" },
      "Склад?": { isInWork: true, read: "По складу" },
    },
  },
  {
    what: "beside a stopped one that begins like it",
    dialog: ["Склад?", "Срок?", STOCK, "По складу срока нет."],
    givenUp: { "Склад?": { isInWork: true, read: "По складу" } },
    unclear: "По складу срока нет.",
  },
  {
    what: "at once when one word was read of a stopped one, as many answers begin",
    dialog: ["Склад?", "Срок?", "По договору март."],
    givenUp: { "Склад?": { isInWork: true, read: "По" } },
    unclear: "По договору март.",
  },
  {
    what: "at once where answers usually begin like the stopped one",
    dialog: ["Цена?", "По документам сто.", "Склад?", "Срок?", "По документам март."],
    givenUp: { "Склад?": { isInWork: true, read: "По документам" } },
    unclear: "По документам март.",
  },
  {
    what: "at once when another question was answered after the stopped one",
    dialog: ["Склад?", "Цена?", "Сто", "Срок?", "По складу срока нет."],
    givenUp: { "Склад?": { isInWork: true, read: "По складу" } },
    unclear: "По складу срока нет.",
  },
  {
    what: "after a sleep, also when it begins like a stopped one",
    dialog: ["Склад?", "Срок?", "По складу срока нет."],
    givenUp: { "Склад?": { isInWork: true, read: "По складу" } },
    sleptMinutes: 4,
    clear: "По складу срока нет.",
  },
  {
    what: "as well what was left of the same question, stopped",
    dialog: ["Срок?", "Срок?", STOCK],
    givenUp: { "Срок?": { isInWork: true, read: STOCK.slice(0, -3) } },
    unclear: STOCK,
  },
  {
    what: "behind the same question, of which nobody has heard, and one that was stopped",
    dialog: ["Срок?", "Склад?", "Срок?", "Март"],
    givenUp: { "Склад?": stopped },
    unclear: "Март",
  },
  {
    what: "not what stands before its question",
    dialog: ["Склад?", "Цена?", "Сто", "Срок?"],
    givenUp: { "Склад?": stopped, "Цена?": stopped },
  },
  { what: "behind one from elsewhere", dialog: ["Склад?", "Срок?", "Март"] },
  {
    what: "behind one from elsewhere, after one that has two",
    dialog: ["Кто?", "Анна", "Пётр", "Склад?", "Срок?", "Март"],
  },
  {
    what: "behind one that was asked elsewhere more than a minute ago, though other words were read",
    dialog: ["Склад?", "Срок?", "Март"],
    read: "Май",
    minutes: 2,
    unclear: "Март",
  },
  {
    what: "behind an old one from elsewhere",
    dialog: ["Склад?", "Срок?", "Март"],
    minutes: 4,
    clear: "Март",
  },
  {
    what: "behind one from elsewhere when both have theirs",
    dialog: ["Склад?", "Срок?", "Март", "Пусто"],
    unclear: "Пусто",
  },
  { what: "before one from elsewhere", dialog: ["Срок?", "Склад?", "Март"] },
  {
    what: "before one from elsewhere when both have theirs",
    dialog: ["Срок?", "Склад?", "Март", "Пусто"],
    unclear: "Пусто",
  },
  { what: "before the next question", dialog: ["Срок?", "Март", "Склад?", "Пусто"], clear: "Март" },
])("which message an answer is: $what", ({ clear, unclear, ...situation }) => {
  const { messages, answer, findGivenUp } = startSituation(situation);
  expect(findIn(messages, answer, findGivenUp)?.content).toBe(clear);
  // Where `findIn` has an answer, the unclear one does not matter, so it is checked just for the
  // other rows.
  if (!clear) expect(findUnclear(messages, answer, findGivenUp)?.content).toBe(unclear);
});

// The sum runs over the questions, less the answers that are there. For the one asked twice: 2 for
// "Склад?" and 1 for "Срок?" make 3, less "Март" leaves 2. In the last row "По складу" is the
// beginning of a later text and does not count, so 2 questions less 1 whole answer leave 1.
test.each<Situation & { due: number }>([
  { what: "each question without one", dialog: ["Склад?", "Срок?", "Март"], due: 1 },
  {
    what: "none that was refused",
    dialog: ["Склад?", "Срок?", "Март"],
    givenUp: { "Склад?": refused },
    due: 0,
  },
  {
    what: "one that was asked twice in its place",
    dialog: ["Склад?", "Срок?", "Март"],
    givenUp: { "Склад?": { isInWork: true, earlierCount: 1 } },
    due: 2,
  },
  {
    what: "one of which the beginning and the whole are there",
    dialog: ["Склад?", "Срок?", "По складу", "По складу пусто"],
    due: 1,
  },
])("how many answers may still come: to $what", ({ due, ...situation }) => {
  const { messages, findGivenUp } = startSituation(situation);
  // Counting starts at the message with id 1, which is the whole dialog.
  expect(countDue(messages, 1, findGivenUp)).toBe(due);
});
