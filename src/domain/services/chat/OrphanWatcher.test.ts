/*
 * Lets OrphanWatcher look after a dialog whose server is an array of messages, while the local
 * messages are in a test database and the clock is a fake one. A test writes questions and answers
 * into the array, starts the watch for a stopped answer and moves the time on; then it compares
 * what is left in the array, which events were told and, where it matters, the local row. The
 * function given to start says which answer of the dialog ended last, or undefined while another
 * is on its way.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openTestGroupDb } from "../../../../testing/openTestGroupDb.ts";
import { createDialogRepository } from "../../repositories/DialogRepository.ts";
import { MessageRepository } from "../../repositories/MessageRepository.ts";
import { CANCEL_MARKER } from "../../utils/chat.ts";
import { ClientError } from "../../utils/serviceErrors.ts";
import type { ServiceMessage } from "../client/dialogs.ts";
import { Answer } from "./Answer.ts";
import { AnswerText } from "./AnswerText.ts";
import { OrphanWatcher } from "./OrphanWatcher.ts";

const START = Date.UTC(2027, 0, 4, 10);
/**
 * The same answer twice: as the user saw it when it was stopped, and as the server stores it.
 * AnswerText turns "■ " at the start of a line into "## ", and after that this text is the exact
 * beginning of FULL. FOREIGN shares no beginning with either.
 */
const PARTIAL = "■ Сроки\nДоговор поставки № 27-П действует до конца марта 2027 года,";
const FULL = "## Сроки\nДоговор поставки № 27-П действует до конца марта 2027 года, если его не продлят.";
const FOREIGN = "По складу сведений нет.";

beforeEach(() => {
  // Only these three are faked. The function returned below runs after each test and brings the
  // real clock back.
  vi.useFakeTimers({ now: START, toFake: ["Date", "setTimeout", "clearTimeout"] });
  vi.spyOn(console, "log").mockImplementation(() => {});
  return () => vi.useRealTimers();
});

/** A dialog on the server whose last question has had its answer stopped. */
async function startWatcher() {
  const db = await openTestGroupDb();
  const messages = new MessageRepository(async () => db);
  const { id: localDialogId } = await createDialogRepository(async () => db).create();
  const onServer: ServiceMessage[] = [];
  // Each look gets a copy of the list, so a deletion does not change what a look has already
  // fetched.
  const fetch = vi.fn(async () => ({ messages: [...onServer] }));
  const events: string[] = [];
  const note = (kind: string) => void events.push(kind);
  const deleted: number[] = [];
  const client = {
    getDialog: fetch,
    async deleteDialogMessage(_dialogId: number, id: number) {
      deleted.push(id);
      onServer.splice(
        onServer.findIndex((message) => message.id === id),
        1,
      );
    },
  };
  // The watcher is given no emit of its own. The events that the tests see come through the
  // Answer, which ask creates with note.
  const watcher = new OrphanWatcher({ client, messages } as unknown as ConstructorParameters<
    typeof OrphanWatcher
  >[0]);

  /** The answer to a question that is written down. */
  function ask(question: string, what: Partial<Answer>) {
    const questionId = write("user", question);
    // The local id of the dialog goes to the constructor, while 5 is its id on the server. What
    // the test passes comes last and wins.
    return Object.assign(new Answer(localDialogId, question, note), {
      dialogServerId: 5,
      questionId,
      ...what,
    });
  }

  function write(role: ServiceMessage["role"], content: string) {
    // Deleted messages still count, so no id is given twice: with two messages left and one
    // deleted, the next is 4.
    const id = onServer.length + deleted.length + 1;
    onServer.push({ id, uuid: `u${id}`, role, content, created: new Date().toISOString() });
    return id;
  }
  const texts = () => onServer.map(({ content }) => content);
  return { db, messages, onServer, fetch, events, watcher, localDialogId, ask, write, texts };
}

const stoppedAfter = (text: string) => ({ isStopped: true, text: new AnswerText(text) });

test("takes away what the server still writes behind a stopped question, and nothing while the next is answered", async () => {
  const { watcher, ask, write, texts, events } = await startWatcher();
  const stopped = ask("Когда?", stoppedAfter(""));
  write("assistant", "Был здесь раньше.");
  let last: Answer | undefined = stopped;
  watcher.start(stopped, () => last);
  // Time for the first look. What stands behind the question by then was not written after the
  // stop, and stays.
  await vi.advanceTimersByTimeAsync(1000);

  write("assistant", FOREIGN);
  await vi.advanceTimersByTimeAsync(5000);
  expect(texts()).toEqual(["Когда?", "Был здесь раньше."]);
  expect(events).toEqual(["orphan-deleted"]);

  // As AnswersInFlight has it while the next answer is being written. The message that follows
  // might be that answer, so all four stay through 20 seconds of looks.
  last = undefined;
  ask("А кто?", {});
  write("assistant", FOREIGN);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(texts()).toHaveLength(4);
});

test("leaves the answer to an earlier question that has failed here: it may still be wanted", async () => {
  const { watcher, ask, write, texts } = await startWatcher();
  // This question has no answer yet, so the text that turns up behind both questions may belong to
  // it, and the watcher must not delete it.
  watcher.giveUp(ask("А кто?", {}));
  const stopped = ask("Когда?", stoppedAfter(""));
  watcher.start(stopped, () => stopped);
  await vi.advanceTimersByTimeAsync(1000);
  write("assistant", FOREIGN);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(texts()).toEqual(["А кто?", "Когда?", FOREIGN]);
});

const NEXT = "Отвечает Анна Иванова, а в её отпуск Дмитрий Соколов из отдела продаж.";

// The two questions have the ids 1 and 2, so what is behind them starts at 3. In the second row id
// 5 is therefore NEXT, and in the last row id 3 is PARTIAL. Others are deleted only if the next
// answer is recognised among them, by id or by content: where it has not arrived, or where result
// is null, everything stays. It also stays when both questions read the same.
test.each<{ next: string; question?: string; result: Answer["result"]; behind: string[]; left: string[] }>([
  { next: "was streamed", result: { content: NEXT }, behind: [FULL, NEXT, FOREIGN], left: [NEXT] },
  { next: "was found there", result: { id: 5 }, behind: [FULL, FOREIGN, NEXT], left: [NEXT] },
  { next: "is not there yet", result: { content: NEXT }, behind: [FULL, FOREIGN], left: [FULL, FOREIGN] },
  { next: "may be any of them", result: null, behind: [FULL, NEXT], left: [FULL, NEXT] },
  {
    next: "was found behind the same question",
    question: "Когда?",
    result: { id: 3 },
    behind: [PARTIAL, FULL],
    left: [PARTIAL, FULL],
  },
])("what stands beside the next answer, which $next, goes when it cannot be that", async (situation) => {
  const { question = "А кто?", result, behind, left } = situation;
  const { watcher, ask, write, texts } = await startWatcher();
  const stopped = ask("Когда?", stoppedAfter(PARTIAL));
  const next = ask(question, { result });
  watcher.start(stopped, () => next);
  // Done by AnswersInFlight.end when an answer is over.
  watcher.noteEnd(next);
  for (const text of behind) write("assistant", text);
  await vi.advanceTimersByTimeAsync(60_000);
  // Leaves out the two questions.
  expect(texts().slice(2)).toEqual(left);
});

test("leaves the whole of a stopped answer in place of its beginning, and an older one like it alone", async () => {
  const { db, messages, watcher, localDialogId, ask, write, texts, events } = await startWatcher();
  // An earlier round with the same question and the same full answer, ids 1 and 2. It must
  // survive, though its text also begins like the stopped answer.
  ask("Когда?", {});
  write("assistant", FULL);
  const stopped = ask("Когда?", stoppedAfter(PARTIAL));
  watcher.start(stopped, () => stopped);
  await vi.advanceTimersByTimeAsync(1000);
  // The server has stored the beginning first, with its own kind of heading. It gets id 4, which
  // is why the local row below has the uuid "u4".
  const serverId = write("assistant", PARTIAL.replace("■", "##"));
  const content = `${PARTIAL}\n\n${CANCEL_MARKER}`;
  await messages.add({
    dialogId: localDialogId,
    dialogUuid: "d",
    role: "assistant",
    content,
    uuid: "u4",
    serverId,
  });
  await vi.advanceTimersByTimeAsync(5000);
  // The whole answer arrives as id 5. The next look deletes number 4 on the server, and the local
  // row ends up with the full text, without the cancel marker, and with "u5".
  write("assistant", FULL);
  await vi.advanceTimersByTimeAsync(5000);
  expect(texts()).toEqual(["Когда?", FULL, "Когда?", FULL]);
  expect(await db.getAllAsync("SELECT content, uuid FROM messages")).toEqual([{ content: FULL, uuid: "u5" }]);
  expect(events).toEqual(["orphan-fixed"]);
});

test("gives the stopped answer its place back when a pull has put there what the server wrote instead", async () => {
  const { db, messages, onServer, watcher, localDialogId: dialogId, ask, write } = await startWatcher();
  const stopped = ask("Когда?", stoppedAfter(PARTIAL));
  await messages.addMany(dialogId, "d", onServer);
  const content = `${stopped.text.serverText}\n\n${CANCEL_MARKER}`;
  const { id } = await messages.add({ dialogId, dialogUuid: "d", role: "assistant", content });
  // The pull below overwrites text and uuid of this row, but its local id stays the same.
  stopped.stoppedId = id;
  watcher.start(stopped, () => stopped);
  await vi.advanceTimersByTimeAsync(1000);

  write("assistant", FOREIGN);
  await messages.addMany(dialogId, "d", onServer);
  const readAnswer = () => db.getFirstAsync("SELECT content, uuid FROM messages WHERE id = ?", [id]);
  // Makes sure that the pull really has taken the row, or the last check would prove nothing.
  expect(await readAnswer()).toEqual({ content: FOREIGN, uuid: "u2" });
  await vi.advanceTimersByTimeAsync(5000);
  // The uuid is null again, so the row no longer passes for the server's message.
  expect(await readAnswer()).toEqual({ content, uuid: null });
});

test("ends after 15 minutes, and at once when the dialog is gone", async () => {
  const { watcher, ask, fetch } = await startWatcher();
  const stopped = ask("Когда?", stoppedAfter(""));
  watcher.start(stopped, () => stopped);
  // An hour is four times as long as the watch, so a look after its end would be counted too.
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  // The first look, 24 in two minutes and 26 in the thirteen after them.
  expect(fetch).toHaveBeenCalledTimes(51);

  // Sets only the count back to zero; the next line replaces the reply.
  fetch.mockClear();
  fetch.mockRejectedValue(new ClientError("Client 404: Dialog not found", { status: 404 }));
  watcher.start(stopped, () => stopped);
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  expect(fetch).toHaveBeenCalledTimes(2);
});
