/*
 * Checks how the state of a dialog is built from a series of changes, each applied by
 * `changeDialog` to the result of the one before. The changes used in several tests stand at the
 * top, and `after` runs them in order from a dialog that has not been read. Lists may arrive
 * before, during or after an answer, and what is on the screen must neither vanish nor appear
 * twice.
 */
import { expect, test } from "vitest";
import type { MessageRow } from "../../domain/utils/chat.ts";
import {
  beginDialog,
  changeDialog,
  type DialogChange,
  type DialogState,
  UNREAD_DIALOG,
} from "./dialogState.ts";

const about = { dialogId: 7 };
const answer = {
  role: "assistant",
  trace_id: null,
  created_at: "2026-12-31T10:00:00Z",
  sources: null,
} as const;

const opened: DialogChange = { kind: "opened", payload: { dialog: null, messages: [] } };
/**
 * `formerId` names the question whose place this one takes. An `id` of null stands for a question
 * that could not be stored.
 */
const askedAs = (id: number | null, formerId: number | null = null): DialogChange => ({
  kind: "user-message",
  payload: { ...about, id, formerId, content: "Какие риски?" },
});
const asked = askedAs(3);
const begun: DialogChange = { kind: "streaming-start", payload: about };
const planned: DialogChange = { kind: "plan", payload: { ...about, chapters: [{ title: "Риски" }] } };
const paused: DialogChange = { kind: "paused", payload: { ...about, runId: 5, chapters: null } };

/**
 * Begins anew with `UNREAD_DIALOG` at each call, so no test sees the changes of another.
 */
const after = (...changes: DialogChange[]) => changes.reduce<DialogState>(changeDialog, UNREAD_DIALOG);
const textsOf = ({ messages }: DialogState) => messages?.map(({ content }) => content);

test("an answer stands once under its question, also when a list read meanwhile has it", () => {
  const message = { ...answer, id: 12, content: "Брак" };
  const done: DialogChange = { kind: "done", payload: { ...about, message } };
  // The same end comes twice, and the second must not add another answer.
  const state = after(opened, asked, begun, done, done);
  expect(textsOf(state)).toEqual(["Какие риски?", "Брак"]);
  expect(state).toMatchObject({ isStreaming: false, status: null });
});

test.each([
  ["\n", ["Какие риски?"]],
  ["Брак найдут", ["Какие риски?", "Брак найдут\n\n[отменено пользователем]"]],
])("a stop after %j leaves what was written", (partialText, texts) => {
  // Plan and pause come first, so that the stop has a pause to clear. A partial text of nothing
  // but blanks leaves no answer; any other stays, with a note that the user cancelled it.
  const state = after(opened, asked, begun, planned, paused, {
    kind: "stopped",
    payload: { ...about, partialText, userCancelled: true },
  });
  expect(textsOf(state)).toEqual(texts);
  expect(state).toMatchObject({ isStreaming: false, pause: null });
});

test("a pause has the chapters of the plan, and does not go on by itself when that has failed", () => {
  const state = after(opened, asked, begun, planned, paused);
  // The pause itself brings null for its chapters, so these can only come from the plan.
  expect(state.pause).toEqual({ runId: 5, chapters: [{ title: "Риски" }], goesOn: true });
  const failed: DialogChange = { kind: "paused", payload: { ...paused.payload, hasFailed: true } as never };
  expect(changeDialog(state, failed).pause?.goesOn).toBe(false);
});

test("a question is shown once when it is asked again, because nothing has come of it, or has created the dialog", () => {
  // The same id 3 comes twice and is one question.
  expect(textsOf(after(opened, asked, begun, asked, begun))).toEqual(["Какие риски?"]);
  // Id 4 takes the place of 3, so one question is left.
  expect(textsOf(after(opened, asked, begun, askedAs(4, 3)))).toEqual(["Какие риски?"]);
  // Without a former id, 4 is a question of its own, although the words are the same.
  expect(textsOf(after(opened, asked, begun, askedAs(4)))).toEqual(["Какие риски?", "Какие риски?"]);
  // A new dialog shows its question before there is an id; the stored one then takes its place.
  expect(textsOf(changeDialog(beginDialog("Какие риски?"), asked))).toEqual(["Какие риски?"]);
});

test("a list read while a question is on its way neither takes it off the screen nor doubles it", () => {
  // The list that was read is empty, as the question had not reached it yet.
  expect(textsOf(after(opened, asked, begun, opened))).toEqual(["Какие риски?"]);

  const row = (id: number, role: MessageRow["role"], content: string) =>
    ({ id, role, content }) as MessageRow;
  // The dialog already has a question with the same words, so the words alone cannot tell whether
  // the list holds the new one.
  const before = [row(1, "user", "Какие риски?"), row(2, "assistant", "Брак")];
  const late = [...before, row(3, "user", "Какие риски?"), row(4, "assistant", "Из остановленного")];
  const list = (messages: MessageRow[]): DialogChange => ({
    kind: "opened",
    payload: { dialog: null, messages },
  });
  const texts = (...changes: DialogChange[]) => textsOf(after(list(before), asked, begun, ...changes));
  // Only the older question is in this list, so the new one stays as a third message.
  expect(texts(list(before))).toEqual(["Какие риски?", "Брак", "Какие риски?"]);
  // Here the list has the new question as row 3, and the result is exactly its four messages.
  expect(texts(list(late))).toEqual(late.map(({ content }) => content));
});

test("a question that was asked just now gets its time and its server id; what came from elsewhere waits", () => {
  const row = { id: 3, role: "user", content: "Какие риски?", server_id: 8 } as MessageRow;
  const described = (...messages: MessageRow[]): DialogChange => ({
    kind: "described",
    payload: { dialog: null, messages, earlierCount: 0 },
  });
  // The id 3 is the same, so the row with its server id 8 replaces what was shown.
  expect(after(opened, asked, described(row)).messages).toEqual([row]);
  expect(after(opened, asked, described(row, row)).messages).toHaveLength(1);
  // The id fits but the words do not, so the question on the screen stays.
  expect(textsOf(after(opened, asked, described({ ...row, content: "А сроки?" })))).toEqual(["Какие риски?"]);
});

test("a soft error leaves the answer to go on, and one that passes goes with it", () => {
  const soft: DialogChange = { kind: "error", payload: { ...about, message: "Не сохранено", soft: true } };
  expect(after(opened, asked, begun, soft)).toMatchObject({ isStreaming: true, error: "Не сохранено" });
  const passing: DialogChange = { kind: "error", payload: { ...soft.payload, passes: true } as never };
  // A passing error is kept as `trouble`, apart from `error`, and the end of the answer clears it.
  expect(after(opened, asked, begun, passing)).toMatchObject({ isStreaming: true, trouble: "Не сохранено" });
  const done: DialogChange = { kind: "done", payload: { ...about, message: { ...answer, content: "Брак" } } };
  expect(after(opened, asked, begun, passing, done)).toMatchObject({ error: null, trouble: null });
});

test("why the server's messages are missing is told to whoever waits for them, as long as it holds", () => {
  const row = { id: 3, role: "user", content: "Какие риски?" } as MessageRow;
  const unread = (isAwaited = false): DialogChange => ({
    kind: "opened",
    payload: { dialog: null, messages: [row], failure: "Нет связи", isAwaited },
  });
  const tried: DialogChange = { kind: "tried", payload: {} };
  // Nobody waits for this list, so its failure is not told.
  expect(after(unread()).failure).toBeUndefined();
  // Once somebody has waited, a later failure is told even without the flag.
  expect(after(unread(true), unread()).failure).toBe("Нет связи");
  // A new answer, a new attempt and a list without failure each end it.
  for (const change of [begun, tried, opened]) {
    expect(after(unread(true), change).failure).toBeUndefined();
  }
});

test("what could not be stored stays on the screen with the reason, until it comes from the server", () => {
  const row = (id: number, role: MessageRow["role"], content: string) =>
    ({ id, role, content }) as MessageRow;
  const list = (messages: MessageRow[], failure?: string): DialogChange => ({
    kind: "opened",
    payload: { dialog: null, messages, failure },
  });
  const before = [row(1, "user", "Кто поставщик?"), row(2, "assistant", "«Фанерный причал»")];
  const done: DialogChange = { kind: "done", payload: { ...about, message: { ...answer, content: "Брак" } } };
  const unstored = [list(before), askedAs(null), begun, done];
  // The list has only the two older messages, so the question and answer that were not stored must
  // stay after them.
  const full = after(...unstored, list(before, "Нет места"));
  expect(textsOf(full)).toEqual([...before.map(({ content }) => content), "Какие риски?", "Брак"]);
  expect(full.failure).toBe("Нет места");

  // The server may store an answer a moment after it has sent its end.
  const question = row(3, "user", "Какие риски?");
  // The question is now in the list, but its answer is not. The question must not be doubled, and
  // the answer stays below it.
  const late = changeDialog(full, list([...before, question]));
  expect(textsOf(late)).toEqual(textsOf(full));
  // The stored answer ends with a full stop that the shown one lacks, and must replace it all the
  // same.
  const whole = [...before, question, row(4, "assistant", "Брак.")];
  const freed = changeDialog(late, list(whole));
  expect(freed).toMatchObject({ messages: whole, failure: undefined });

  const stopped: DialogChange = {
    kind: "stopped",
    payload: { ...about, id: 4, partialText: "Бра", userCancelled: true },
  };
  // The stopped answer has the id of row 4, so reading the list again leaves the four rows and no
  // copy.
  expect(after(list(whole), stopped, list(whole)).messages).toEqual(whole);

  // The server has no stopped answer.
  const cut: DialogChange = { kind: "stopped", payload: { ...stopped.payload, id: null } as never };
  // The same question is asked twice: the first answer is stopped and has no id, the second is
  // finished. With the two older messages that makes six.
  const several = after(list(before), askedAs(null), begun, cut, askedAs(null), begun, done);
  const others = [row(5, "user", "Какие риски?"), row(6, "assistant", "Брак")];
  expect(textsOf(several)).toHaveLength(6);
  // The list has five rows, without the stopped answer. It must keep its place between the two
  // equal questions, so the six texts stay in their order.
  expect(textsOf(changeDialog(several, list([...before, question, ...others])))).toEqual(textsOf(several));
});
