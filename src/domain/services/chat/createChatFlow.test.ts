/*
 * Runs the chat flow against a test service and in-memory databases, and compares what the windows
 * are told, what is stored here and what stands on the server. `startAssistant` wires these
 * together, and its `startDialog` returns handles bound to one dialog and one group. A test queues
 * scripts that say how the service's jobs behave, adds switches that delay, refuse or drop
 * requests, then sends, stops, resumes or opens. Since answers arrive after `send` has returned,
 * results are polled for. The log of requests is shared by the dialogs of a test, and `rowsHere`
 * performs a pull, so the moment at which it is called is part of the scenario.
 */
import { setTimeout } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { fakeEncryption } from "../../../../testing/fakeEncryption.ts";
import { openTestGroupDb } from "../../../../testing/openTestGroupDb.ts";
import { addDialog, addMessage } from "../../../../testing/service/dialogs.ts";
import { resumeRun } from "../../../../testing/service/graph.ts";
import { Job, type Script } from "../../../../testing/service/Job.ts";
import type { Switch } from "../../../../testing/service/Switch.ts";
import { startClient } from "../../../../testing/startClient.ts";
import { SecureStore } from "../../../platform/SecureStore.ts";
import type { SQLiteDatabase } from "../../../platform/SQLite.ts";
import { createDialogRepository } from "../../repositories/DialogRepository.ts";
import { MessageRepository } from "../../repositories/MessageRepository.ts";
import { type BridgeEvent, type ChatEvents, emitInto } from "../../utils/bridgeEvents.ts";
import { CANCEL_MARKER, type ChatSendRequest } from "../../utils/chat.ts";
import { currentWindowGroup, requireWindowGroup, withWindowGroup } from "../groups/WindowGroupContext.ts";
import { createChatServices } from "./createChatServices.ts";

// Hoisted code runs before the imports are evaluated, so a module that reads the variable while
// loading already finds it. A plain assignment here would come after the imports.
vi.hoisted(() => {
  process.env.KORVAN_TEST_POLLER_SCALE = "50";
});

const QUESTION = "Когда истекает договор поставки?";
const BEGINNING = "Договор поставки № 27-П действует до конца марта 2027 года,";
/**
 * Starts with `BEGINNING` exactly, which `writeRest` needs when it cuts off that many characters,
 * and which lets a broken stream be matched with the whole answer later.
 */
const ANSWER = `${BEGINNING} если стороны не продлят его письменно.`;
/**
 * What must stand here when the user stops after `BEGINNING` was read: the text, a blank line and
 * the marker. It is a local row; the tests expect the server to have none.
 */
const STOPPED = `${BEGINNING}\n\n${CANCEL_MARKER}`;

/**
 * The answer to the other questions. It begins in other words than `ANSWER`, so a text that was
 * read can tell the two apart.
 */
const STOCK = "По складу в Подольске на конец недели числится сорок две паллеты плитки.";

/** The flow with a service whose answers follow scripts, and a database in memory for each group. */
async function startAssistant() {
  const { service, savrionClient: client } = await startClient();
  const databases = new Map<string, SQLiteDatabase>();
  // The databases are opened for the groups beforehand, so that two groups never share rows and a
  // test can look into either.
  for (const group of service.groups.keys()) databases.set(group, await openTestGroupDb());
  // The database is chosen at each call from the group in whose context the code runs. A flow that
  // lost the context, or worked in that of another window, would miss its rows or write them into
  // the other group, and the tests on two groups would show it.
  const openDb = async () => databases.get(requireWindowGroup()) ?? expect.unreachable();
  const dialogs = createDialogRepository(openDb);
  const messages = new MessageRepository(openDb);
  // One list for the whole test, in the order of emission. `sentTo` records the group in force
  // when the event was sent, which tells an event that reached the wrong windows.
  const events: (BridgeEvent<ChatEvents> & { sentTo: string | null })[] = [];
  const { chatFlow, activeJobs } = createChatServices({
    client,
    secureStore: new SecureStore({ dataFolder: undefined, encryption: () => fakeEncryption() }),
    dialogs,
    messages,
    emit: emitInto((event) => events.push({ ...event, sentTo: currentWindowGroup() })),
  });

  // Creates the dialog on the service first and then its row here, so both sides know it before
  // the first question. The handles returned run in the group of the dialog, whatever context the
  // test itself is in.
  async function startDialog(groupName = "sales") {
    const group = service.groups.get(groupName) ?? expect.unreachable();
    const anna = group.users.find(({ email }) => email === "anna@example.org") ?? expect.unreachable();
    const dialog = addDialog(group, { user_id: anna.id, title: "Договоры" });
    const inGroup = <Result>(task: () => Promise<Result>) => withWindowGroup(groupName, task);
    const dialogId = await inGroup(() => dialogs.upsertFromServer(dialog));
    const eventsHere = () =>
      events.filter(({ sentTo, payload }) => {
        // Both conditions are needed: ids of local rows are counted in each database, so dialogs
        // of two groups can bear the same number. Events without a `dialogId`, such as
        // `dialogs-updated`, belong to no dialog and are left out.
        return sentTo === groupName && "dialogId" in payload && payload.dialogId === dialogId;
      });
    return {
      group,
      dialog,
      choice: { dialogId },
      eventsHere,
      // What happens when a window opens the dialog. It needs the local id and that of the server,
      // and the tests expect true when there was an answer to show again.
      open: () => inGroup(() => chatFlow.resumeActiveJob({ dialogId, dialogServerId: dialog.id })),
      kinds: () => eventsHere().map(({ kind }) => kind),
      isBusy: () => inGroup(async () => chatFlow.isBusyWith(dialogId)),
      lastRow: () => inGroup(async () => (await messages.getNewest(dialogId, 1)).newest[0]),
      send: (text = QUESTION, options: Partial<ChatSendRequest> = {}) =>
        inGroup(() => chatFlow.send({ dialogId, text, ...options })),
      /** What stands here after the next pull. */
      rowsHere: () =>
        inGroup(async () => {
          // This changes the database and does not merely read it. It first adds what the server
          // has, then prunes rows that are missing there, then reads. Tests call it in the middle
          // of an answer to let a pull come between, and again in the end to see that the pull
          // spoils nothing.
          await messages.addMany(dialogId, dialog.uuid, dialog.messages);
          await messages.pruneMissingFromServer(dialogId, dialog.messages);
          return (await messages.getByDialog(dialogId)).map(({ content }) => content);
        }),
      rowsOnServer: () => dialog.messages.map(({ content }) => content),
    };
  }

  // Counts over the whole service, not one dialog. Most scenarios expect 0, because a text that
  // may belong to somebody else must stay on the server; a late rest of a stopped answer accounts
  // for exactly one.
  const deletions = () => service.log.filter(({ method }) => method === "DELETE").length;
  return { service, client, chatFlow, activeJobs, dialogs, messages, events, startDialog, deletions };
}

const tell = (job: Job, text: string) => job.send({ type: "content", text });

/**
 * Continues an answer of which `BEGINNING` has been read already. Its `done` carries no text, so
 * the whole can come out right only if the flow has kept the beginning and joins the rest to it.
 */
function writeRest(job: Job) {
  tell(job, ANSWER.slice(BEGINNING.length));
  job.send({ type: "done" });
}

/**
 * From the delay asked for to the one used, in milliseconds. Just these exact values are replaced,
 * so a wait in the flow that is changed to, say, 16 000 would run at full length here and the poll
 * for its result would give up first.
 */
const SHORTENED = new Map([
  // A stream begins only after half a second.
  [150_000, 1500],
  [15_000, 1000],
  [5000, 100],
]);

/** As if the stream had been silent for minutes, and a dialog were looked over each moment. */
function shortenWaits() {
  // The real function is taken before it is replaced; otherwise `shortened` would call itself
  // without end. It also hides the imported `setTimeout`, which returns a promise and is not
  // affected by the replacement.
  const { setTimeout } = globalThis;
  const shortened = (run: () => void, ms = 0, ...args: []) =>
    setTimeout(run, SHORTENED.get(ms) ?? ms, ...args);
  vi.spyOn(globalThis, "setTimeout").mockImplementation(shortened as typeof setTimeout);
}

/**
 * The ways in which `ANSWER` can get from the service to the user. The names appear in failure
 * messages, and single scripts are borrowed by other tests, so a change here reaches beyond the
 * first test.
 */
const ROADS: Record<string, Script> = {
  async streamed(job) {
    job.send({ type: "metadata", model: "stand-in" });
    // Each piece keeps the blanks before its word ("Договор", " поставки", …), so the pieces
    // joined give `ANSWER` again to the letter.
    for (const word of ANSWER.match(/\s*\S+/g) ?? []) tell(job, word);
    // Stored before `done` is sent, so the message is in the dialog by the time the client hears
    // of the end and looks for it.
    job.store(ANSWER);
    job.send({ type: "done", answer: ANSWER });
  },
  async "without its text in the end"(job) {
    tell(job, ANSWER);
    job.store(ANSWER);
    job.send({ type: "done" });
  },
  async broken(job) {
    tell(job, BEGINNING);
    job.cut();
    // Between the cut and the answer there are 300 ms in which the dialog holds nothing new. The
    // flow must keep looking and not give up at the first look.
    await job.wait(300);
    job.store(ANSWER);
  },
  async silent(job) {
    tell(job, BEGINNING);
    // The stream stays open but says no more, and no `done` follows. The answer can be noticed
    // only by looking into the dialog after a silence, for which `shortenWaits` is needed.
    await job.wait(700);
    job.store(ANSWER);
  },
};

test("an answer stands once in both places, however it comes", async () => {
  // Has to come before the first `send`, since a timer that is already running keeps its full
  // length.
  shortenWaits();
  const { startDialog, deletions } = await startAssistant();
  for (const [road, script] of Object.entries(ROADS)) {
    const { group, send, kinds, eventsHere, lastRow, rowsHere, rowsOnServer } = await startDialog();
    group.scripts.push(script);
    await send();
    // `send` resolves before the answer is complete, so the end is polled for.
    await expect.poll(kinds, { message: road }).toContain("done");
    // A window that has read the answer from the database knows it by that.
    const { id } = (await lastRow()) ?? expect.unreachable();
    expect(eventsHere().at(-1)?.payload, road).toMatchObject({ message: { id } });
    // The pull inside `rowsHere` brings the server's copy of the same answer. If the flow's own
    // row were not recognised as that message, the answer would stand twice.
    expect(await rowsHere(), road).toEqual([QUESTION, ANSWER]);
    expect(rowsOnServer(), road).toEqual([QUESTION, ANSWER]);
  }
  expect(deletions()).toBe(0);
});

test.each([{ read: BEGINNING }, { read: "" }])(
  "an answer that came while the computer slept is there at once, behind a stopped one, after «$read»",
  async ({ read }) => {
    const { startDialog, chatFlow } = await startAssistant();
    const { group, send, kinds, rowsHere } = await startDialog();
    // Both jobs outlast the test, so no stream ever tells the end. The second may say how the
    // answer begins; without it there is no text that could tell this answer from a late one to
    // the stopped question.
    group.scripts.push(
      (job) => job.wait(60_000),
      async (job) => {
        if (read) tell(job, read);
        await job.wait(60_000);
      },
    );
    await send("Что на складе?");
    await chatFlow.stop();
    await send();
    if (read) await expect.poll(kinds).toContain("token");
    group.jobs[1]?.store(ANSWER);
    // The waits are not shortened in this test, so the answer can be found in time just through
    // this call.
    chatFlow.lookAfterSleep();
    await expect.poll(kinds).toContain("done");
    // Nothing had been written of the first answer when it was stopped, so it leaves no row with a
    // marker.
    expect(await rowsHere()).toEqual(["Что на складе?", QUESTION, ANSWER]);
  },
);

/** What the user can be waiting for when he stops, and what is written by then. */
const MOMENTS = [
  { request: "POST /g/sales/api/v1/dialogs/", written: [] },
  { request: "POST /g/sales/api/v1/graph/query/queued", written: [] },
  { request: "GET /g/sales/api/v1/dialogs?", written: [] },
  { request: "GET /g/sales/api/v1/graph/query/stream", written: [] },
  { request: null, written: [STOPPED] },
];

test("an answer can be stopped at every moment, and its job ends", async () => {
  const { startDialog, service, chatFlow, deletions } = await startAssistant();
  for (const { request, written } of MOMENTS) {
    const moment = String(request);
    const { group, send, eventsHere, kinds, rowsHere, rowsOnServer } = await startDialog();
    group.scripts.push(async (job) => {
      tell(job, BEGINNING);
      await job.wait(60_000);
    });
    // The service's log covers the earlier rounds too; from this length on it holds the requests
    // of this round alone.
    const asked = service.log.length;
    // The request is held for 400 ms, which leaves room to stop while it is under way. The last
    // round has no request: there the stop comes after the first token.
    if (request) service.switches.push({ match: request, times: 1, delayMs: 400 });
    // Not awaited yet, because the stop must fall into the middle of it.
    const sending = send();
    if (request) {
      const isAsked = () =>
        service.log.slice(asked).some(({ method, path }) => `${method} ${path}`.startsWith(request));
      await expect.poll(isAsked, { message: moment }).toBe(true);
    } else await expect.poll(kinds, { message: moment }).toContain("token");
    // From a window of another group.
    await withWindowGroup("logistika", () => chatFlow.stop());
    // The user must be told as soon as `stop` returns, although the request that is held up has
    // not come back yet.
    expect(kinds().at(-1), moment).toBe("stopped");
    // Lets the interrupted `send` run out before the checks. Whatever it still does after the
    // stop, such as queueing a job, then shows in them.
    await sending;
    // `every` is also true for an empty list, which covers a stop before a job existed. Where one
    // was queued after all, it must be cancelled in the end.
    await expect
      .poll(() => group.jobs.every(({ isCancelled }) => isCancelled), { message: moment })
      .toBe(true);
    // The stop leaves the question on both sides. A row with the marker appears only if some of
    // the answer had been read, and it stays local.
    expect(await rowsHere(), moment).toEqual([QUESTION, ...written]);
    expect(rowsOnServer(), moment).toEqual([QUESTION]);
    // Checked a second time, after everything has run out: no token or `done` may follow the stop.
    expect(eventsHere().at(-1)?.kind, moment).toBe("stopped");
  }
  expect(deletions()).toBe(0);
});

test("a paused answer goes on, also when the first try fails", async () => {
  const { startDialog, service, chatFlow, deletions } = await startAssistant();
  const { group, send, kinds, eventsHere, rowsHere, rowsOnServer } = await startDialog();
  // The first script plays until the pause, the second when the run is resumed. The chapter events
  // must be turned into the headings that the stored text has, or the two copies would not match.
  group.scripts.push(
    (job) => {
      job.send({ type: "chapter_plan", chapters: [{ title: "Сроки" }, { title: "Итог" }] });
      job.send({ type: "chapter_start", title: "Сроки", index: 0, total: 2 });
      tell(job, BEGINNING);
      job.pause();
    },
    (job) => {
      job.send({ type: "chapter_start", title: "Итог", index: 1, total: 2 });
      tell(job, "Продлить.");
      job.store(`## Сроки\n${BEGINNING}\n\n## Итог\nПродлить.`);
      job.send({ type: "done" });
    },
  );
  await send();
  await expect.poll(kinds).toContain("paused");
  // Fails the first resume. The answer must then be offered again as paused, with `hasFailed`,
  // instead of being lost.
  service.switches.push({ match: "/resume/", times: 1, status: 503 });
  await withWindowGroup("logistika", () => chatFlow.resumePaused());
  expect(eventsHere().slice(-2)).toMatchObject([
    { kind: "error", payload: { soft: true } },
    { kind: "paused", payload: { hasFailed: true } },
  ]);
  await withWindowGroup("logistika", () => chatFlow.resumePaused());
  await expect.poll(kinds).toContain("done");
  // The other windows take their question away, too.
  expect(kinds()).toContain("pause-ended");
  const answer = `## Сроки\n${BEGINNING}\n\n## Итог\nПродлить.`;
  // Blanks around the local text do not matter here, while the text on the server must agree
  // exactly.
  expect((await rowsHere()).map((text) => text.trim())).toEqual([QUESTION, answer]);
  expect(rowsOnServer()).toEqual([QUESTION, answer]);
  expect(deletions()).toBe(0);
});

/** Somebody has pressed «Генерировать» or «Отмена», and the run has gone on without this computer. */
test.each<{ how: string; press: "resumePaused" | "cancelPaused" | "open"; isLost?: boolean }>([
  { how: "in a browser", press: "open" },
  { how: "in a browser", press: "resumePaused" },
  { how: "in a browser", press: "cancelPaused" },
  { how: "here, though nobody heard of it", press: "resumePaused", isLost: true },
  { how: "here, though nobody heard of it", press: "cancelPaused", isLost: true },
])("a paused answer that went on $how stays, whole and once, after $press", async ({ press, isLost }) => {
  shortenWaits();
  const { startDialog, service, chatFlow, deletions } = await startAssistant();
  const { group, send, open, kinds, rowsHere, rowsOnServer } = await startDialog();
  group.scripts.push(
    (job) => job.pause(),
    (job) => void job.store(ANSWER),
  );
  await send();
  await expect.poll(kinds).toContain("paused");
  // With `drop-in-header` the service does resume, as the check of `rowsOnServer` below shows, but
  // its reply is lost and the flow believes that it failed. Otherwise the run is resumed on the
  // service directly, and the flow hears nothing at all.
  if (isLost) {
    service.switches.push({ match: "/resume/", times: 1, fault: "drop-in-header" });
    await chatFlow.resumePaused();
  } else resumeRun(group.jobs[0] ?? expect.unreachable());
  // The precondition of all these cases: the answer is complete on the server before the user
  // presses anything.
  expect(rowsOnServer()).toEqual([QUESTION, ANSWER]);

  if (press === "open") {
    // The pull comes before the opening, so the answer already stands in the database when the
    // flow looks at its paused job.
    await rowsHere();
    await open();
  } else await chatFlow[press]();
  // Cancelling ends the wait with `stopped`, but it comes too late to undo the answer: the checks
  // below expect it whole on both sides.
  await expect.poll(kinds).toContain(press === "cancelPaused" ? "stopped" : "done");
  // Nobody is asked once more whether it shall go on.
  expect(kinds().filter((kind) => kind === "paused")).toHaveLength(isLost ? 2 : 1);
  // Gives a clearing that would wrongly remove the answer time to happen before the rows are
  // compared.
  await setTimeout(500);
  expect(await rowsHere()).toEqual([QUESTION, ANSWER]);
  expect(rowsOnServer()).toEqual([QUESTION, ANSWER]);
  expect(deletions()).toBe(0);
});

test("the wait for a paused answer ends also when it went on elsewhere, and something else was asked there", async () => {
  const { startDialog, chatFlow } = await startAssistant();
  const { group, dialog, send, kinds } = await startDialog();
  // On resuming, the dialog gets a question from elsewhere and then two answers, so `ANSWER` no
  // longer stands directly behind its own question. What is tested is that the wait ends, not
  // which of the two is shown.
  group.scripts.push(
    (job) => job.pause(),
    (job) => {
      addMessage(group, dialog, { role: "user", content: "Что на складе?" });
      job.store(ANSWER);
      job.store(STOCK);
    },
  );
  await send();
  await expect.poll(kinds).toContain("paused");
  resumeRun(group.jobs[0] ?? expect.unreachable());
  await chatFlow.resumePaused();
  await expect.poll(kinds).toContain("done");
});

test("opened dialogs show their answers again side by side, and each is stopped or goes on by itself", async () => {
  const { startDialog, activeJobs, chatFlow } = await startAssistant();
  const first = await startDialog();
  const second = await startDialog();
  const { group, dialog } = second;
  // The first script serves `first.send()` and runs on; `writeRest` is kept for the resumed run of
  // the second dialog. The order of the two matters.
  group.scripts.push(async (job) => {
    tell(job, BEGINNING);
    await job.wait(60_000);
  }, writeRest);
  await first.send();
  await expect.poll(first.kinds).toContain("token");
  // As it is found after a restart.
  const run = new Job(group, { dialog_id: dialog.id });
  group.jobs.push(run);
  run.pause();
  // Writes what a run of the program would have left behind: the job with its id, then that it is
  // paused and how much had been read. `BEGINNING` reaches the second dialog this way and not
  // through a stream.
  await withWindowGroup("sales", async () => {
    await activeJobs.setActiveJob(dialog.id, { jobId: run.id, label: "Соединение", askedAt: null });
    await activeJobs.setActiveJobPaused(dialog.id, BEGINNING, run.id);
  });

  expect(await second.open()).toBe(true);
  // The stored beginning is shown as a token before the question whether to go on. A window that
  // opens the dialog has nothing else from which to show it.
  expect(second.kinds()).toEqual(["streaming-start", "status", "token", "paused"]);
  expect(await first.open()).toBe(true);
  expect(first.kinds().slice(-3)).toEqual(["streaming-start", "status", "token"]);

  // A dialog of another group bears the same number.
  await withWindowGroup("logistika", () => chatFlow.stop(first.choice));
  await withWindowGroup("sales", () => chatFlow.resumePaused(second.choice));
  // `BEGINNING` from the stored job and the rest from `writeRest` must add up to `ANSWER`.
  await expect
    .poll(() => second.eventsHere().at(-1))
    .toMatchObject({ kind: "done", payload: { message: { content: ANSWER } } });
  // Resuming the one must not stop the other, nor may the stop that was meant for the other
  // group's dialog of the same number.
  expect(first.kinds()).not.toContain("stopped");
  await withWindowGroup("sales", () => chatFlow.stop(first.choice));
  expect(first.kinds().at(-1)).toBe("stopped");
  expect(second.kinds()).not.toContain("stopped");
});

test("a paused answer waits while something is asked in another dialog, not in its own", async () => {
  const { startDialog } = await startAssistant();
  const paused = await startDialog();
  const other = await startDialog();
  const { group } = paused;
  group.scripts.push((job) => job.pause(), ROADS.streamed as Script);
  await paused.send();
  await expect.poll(paused.kinds).toContain("paused");
  // A question in a second dialog does not end the pause in the first: opened again, that one
  // still ends its events with `paused`.
  await other.send("А кто везёт?");
  await expect.poll(other.kinds).toContain("done");
  expect(await paused.open()).toBe(true);
  expect(paused.kinds().at(-1)).toBe("paused");

  // In its own dialog a new question does end the pause, and the paused answer counts as stopped.
  await paused.send("И с кем он?");
  expect(paused.kinds()).toContain("stopped");
});

test("a dialog waits for its question to be sent, also when the answer has been stopped", async () => {
  const { startDialog, service } = await startAssistant();
  const first = await startDialog();
  const second = await startDialog();
  // Holds the first question on its way for 400 ms, so that the second dialog can ask in the
  // meantime.
  service.switches.push({ match: "/messages", times: 1, delayMs: 400 });
  const sending = first.send();
  await expect.poll(first.kinds).toContain("streaming-start");
  const next = second.send("А кто везёт?");
  await expect.poll(first.kinds).toContain("stopped");
  // Two things that are easy to confuse: the answer is stopped at once, but the dialog stays busy
  // until its question has been sent. Reporting it as free earlier would let other work touch the
  // dialog while the server may still store the question.
  expect(await first.isBusy()).toBe(true);
  await sending;
  expect(await first.isBusy()).toBe(false);
  // Awaited so that the second question does not run on into the next test.
  await next;
});

test("a question in another group stops the answer, which stays in its own", async () => {
  const { startDialog, deletions } = await startAssistant();
  const sales = await startDialog("sales");
  const logistika = await startDialog("logistika");
  sales.group.scripts.push(async (job) => {
    tell(job, BEGINNING);
    await job.wait(60_000);
  });
  logistika.group.scripts.push(ROADS.streamed as Script);
  await sales.send();
  await expect.poll(sales.kinds).toContain("token");
  await logistika.send("А кто везёт?");
  await expect.poll(logistika.kinds).toContain("done");

  expect(sales.kinds().at(-1)).toBe("stopped");
  // The stopped text must land in the database of the group it was asked in, though the stop was
  // caused by a question in the context of the other.
  expect(await sales.rowsHere()).toEqual([QUESTION, STOPPED]);
  expect(await logistika.rowsHere()).toEqual(["А кто везёт?", ANSWER]);
  expect(deletions()).toBe(0);
});

test.each([
  { question: "И с кем он?", reply: {}, expected: [QUESTION, "И с кем он?", ANSWER] },
  { question: QUESTION, reply: {}, expected: [QUESTION, ANSWER] },
  { question: QUESTION, reply: { status: 503 }, expected: [QUESTION, ANSWER] },
])(
  "$question, asked while another question is being sent ($reply), is kept at once and comes behind it, unless it is the same",
  async ({ question, reply, expected }) => {
    const { startDialog, service } = await startAssistant();
    const { group, send, kinds, eventsHere, rowsHere, rowsOnServer } = await startDialog();
    // The first question is under way for 400 ms and then, in one case, fails with 503. The second
    // is asked within that time.
    service.switches.push({ match: "/messages", times: 1, delayMs: 400, ...reply });
    const first = send();
    // Meant for the second question: the first is stopped while it is being sent, so just one
    // answer is expected.
    group.scripts.push(ROADS.streamed as Script);
    const second = send(question);
    // The second question must be visible at once, while the server, as checked below, has neither
    // of them yet.
    await expect.poll(() => kinds().filter((kind) => kind === "user-message")).toHaveLength(2);
    expect(await rowsHere()).toContain(question);
    expect(rowsOnServer()).toEqual([]);
    await Promise.all([first, second]);
    await expect.poll(kinds).toContain("done");
    // The same question asked twice stands once, also when sending it failed the first time. A
    // different one stands behind the first, and just the last gets its answer.
    expect(await rowsHere()).toEqual(expected);
    expect(rowsOnServer()).toEqual(expected);
    // A payload with `question` gives the text back to the user. Neither may be given back, as one
    // of them is answered and the other is stored or taken up by its repetition.
    expect(eventsHere().filter(({ payload }) => "question" in payload)).toEqual([]);
  },
);

test("a dialog that only this computer has is created once, and named after its first question", async () => {
  const { service, chatFlow, dialogs, events } = await startAssistant();
  await withWindowGroup("sales", async () => {
    const { id: dialogId } = await dialogs.create({ title: "Новый диалог" });
    // Both are started together, while the dialog has no counterpart on the server. Without an
    // agreement between them each could create one.
    await Promise.all([QUESTION, "И с кем он?"].map((text) => chatFlow.send({ dialogId, text })));
    await expect.poll(() => events.at(-1)?.kind).toBe("done");
    expect(await dialogs.getById(dialogId)).toMatchObject({ title: QUESTION });
  });
  const created = service.groups.get("sales")?.dialogs.filter(({ title }) => title === QUESTION);
  // `{}` matches any object, but the length of the list must agree: one dialog, holding three
  // messages, which are the two questions and one answer.
  expect(created).toMatchObject([{ mode: "auto", messages: [{}, {}, {}] }]);
  expect(events).toContainEqual({ kind: "dialogs-updated", payload: { groupId: "sales" }, sentTo: "sales" });
});

test("a question that the server refuses ends there; one that it only fails to store is answered", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, send, eventsHere, kinds, rowsHere } = await startDialog();
  // Used one after the other: the first `send` meets the 403 and the second the 500.
  service.switches.push(
    { match: "/messages", times: 1, status: 403 },
    { match: "/messages", times: 1, status: 500 },
  );
  await send();
  expect(eventsHere().at(-1)).toMatchObject({
    kind: "error",
    payload: { message: "Отправка невозможна — этот диалог создал другой пользователь.", question: QUESTION },
  });
  // After a refusal nothing may be queued, since the question is handed back to the user and
  // nobody would wait for the answer.
  expect(group.jobs).toEqual([]);

  group.scripts.push(ROADS.streamed as Script);
  await send();
  await expect.poll(kinds).toContain("done");
  // A failure to store is told softly and the answer comes all the same; that question is not
  // given back.
  expect(eventsHere()).toContainEqual(
    expect.objectContaining({ kind: "error", payload: expect.objectContaining({ soft: true }) }),
  );
  await send();
  // The refused question has left no row, so the first here is the one that was answered without
  // being stored. Asked once more after its answer, it counts as new and gets a second row.
  expect(await rowsHere()).toEqual([QUESTION, ANSWER, QUESTION]);
});

test.each([
  { begun: "По складу", rest: "По складу сведений нет.", isBroken: false },
  { begun: STOCK, rest: STOCK, isBroken: false },
  { begun: STOCK, rest: STOCK, isBroken: true },
  { begun: "По складу", rest: "По складу сведений нет.", isBroken: true },
])(
  "$rest stored after a stop goes from beside the next answer, its stream being broken: $isBroken",
  async (late) => {
    shortenWaits();
    const { startDialog, chatFlow, deletions } = await startAssistant();
    const { group, send, kinds, rowsHere, rowsOnServer } = await startDialog();
    // Counts the tokens of both answers together: 1 means the first has begun, 2 the second.
    const countTokens = () => kinds().filter((kind) => kind === "token").length;
    group.scripts.push(
      async (job) => {
        tell(job, late.begun);
        await job.wait(60_000);
      },
      async (job) => {
        if (!late.isBroken) return ROADS.streamed?.(job);
        tell(job, BEGINNING);
        // The cut comes only after the beginning has been read, since that text is what later
        // tells `ANSWER` from the late one.
        await expect.poll(countTokens).toBe(2);
        job.cut();
        // The late text is stored before the answer that is waited for. Taking the newest message
        // would be wrong for a while, so its words have to show that it belongs to the stopped
        // question.
        group.jobs[0]?.store(late.rest);
        await job.wait(300);
        job.store(ANSWER);
      },
    );
    await send("Что на складе?");
    await expect.poll(countTokens).toBe(1);
    await chatFlow.stop();
    await send();
    await expect.poll(kinds).toContain("done");
    // In the other cases the late text comes after the second answer has ended, so it must still
    // be recognised when nobody waits any more.
    if (!late.isBroken) group.jobs[0]?.store(late.rest);
    await rowsHere();
    await expect.poll(rowsOnServer).toEqual(["Что на складе?", QUESTION, ANSWER]);
    // One DELETE for the late text, and none for the real answer, however near it stands.
    expect(deletions()).toBe(1);
    const stopped = `${late.begun}\n\n${CANCEL_MARKER}`;
    // On this side the stopped answer remains as the user saw it: what was read, with the marker.
    // The longer version from the server must not replace it or join it.
    expect(await rowsHere()).toEqual(["Что на складе?", stopped, QUESTION, ANSWER]);
  },
);

test.each(["broken", "stopped"])(
  "the answer to a question from elsewhere, which comes behind one that was %s, stays and is not taken for its answer",
  async (end) => {
    shortenWaits();
    const { startDialog, chatFlow, deletions } = await startAssistant();
    const { group, dialog, send, kinds, eventsHere, rowsOnServer } = await startDialog();
    // Put directly on the service, so the flow has no job for it and cannot know whether somebody
    // waits for its answer.
    addMessage(group, dialog, { role: "user", content: "Что на складе?" });
    group.scripts.push(async (job) => {
      tell(job, BEGINNING);
      if (end === "stopped") return job.wait(60_000);
      job.cut();
      // It can be read at once.
      await expect.poll(kinds).toContain("messages-changed");
      // By now `STOCK` has been read behind our question. It must not have ended the wait, so
      // `ANSWER` can still be taken.
      job.store(ANSWER);
    });
    await send();
    await expect.poll(kinds).toContain("token");
    if (end === "stopped") await chatFlow.stop();
    await setTimeout(200);
    addMessage(group, dialog, { role: "assistant", content: STOCK });
    if (end === "broken") {
      await expect.poll(kinds).toContain("done");
      // Not `STOCK`, although that came first and stands directly behind our question: the
      // beginning that was read fits `ANSWER` alone.
      expect(eventsHere().at(-1)?.payload).toMatchObject({ message: { content: ANSWER } });
    } else await setTimeout(500);
    // The comparison stops after three messages, because `ANSWER` follows just in the broken case.
    expect(rowsOnServer().slice(0, 3)).toEqual(["Что на складе?", QUESTION, STOCK]);
    // Behind a stopped answer the flow clears late rests away. `STOCK` does not begin like what
    // was read, so it must be left to the one who asked for it.
    expect(deletions()).toBe(0);
  },
);

test("why the server could not go on is told at once, while its answer is still looked for", async () => {
  const { startDialog } = await startAssistant();
  const { group, send, kinds, eventsHere } = await startDialog();
  group.scripts.push(async (job) => {
    // The stream reports an error, yet the answer is stored 300 ms later. The user must learn of
    // the first without losing the second.
    job.send({ type: "error", message: "Upstream timed out" });
    await job.wait(300);
    job.store(ANSWER);
  });
  await send();
  await expect.poll(kinds).toContain("error");
  // `soft` appears where the wait goes on or the answer may still come; here `done` does follow
  // the error.
  expect(eventsHere().find(({ kind }) => kind === "error")?.payload).toMatchObject({
    message: "Сервер сообщил об ошибке, но ответ ещё может прийти.",
    soft: true,
    passes: true,
  });
  await expect.poll(kinds).toContain("done");
});

test("a question stands once, whether it was lost on its way or only nobody heard that it had arrived", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, send, kinds, rowsHere, rowsOnServer } = await startDialog();
  // The first question comes without a session, and is not stored.
  for (const question of [QUESTION, "И с кем он?", "А кто везёт?"]) {
    group.scripts.push(ROADS.streamed as Script);
    // As on a real line, the server gets it some time after it was asked.
    service.switches.push({ match: "/messages", times: 1, delayMs: 20, fault: "drop-in-header" });
    // Delays the look whether the question has arrived, so that the pull below brings the question
    // in first. The flow must then see that the pulled message and its own row are the same.
    if (question === "А кто везёт?") service.switches.push({ match: "/dialogs/", times: 1, delayMs: 300 });
    // Not awaited, because the pull has to happen while the flow is still unsure.
    const sending = send(question);
    await expect.poll(rowsOnServer).toContain(question);
    // The last one is pulled before it is looked for.
    await rowsHere();
    await sending;
    await expect.poll(() => kinds().at(-1)).toBe("done");
  }
  const expected = [QUESTION, ANSWER, "И с кем он?", ANSWER, "А кто везёт?", ANSWER];
  expect(rowsOnServer()).toEqual(expected);
  expect(await rowsHere()).toEqual(expected);
});

test("a question that was lost on its way is sent again, though the same was asked and answered elsewhere", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, dialog, send, kinds, rowsOnServer } = await startDialog();
  // The same text with an answer already stands in the dialog. Looking for the lost question by
  // its text alone would find this one and never send the new one.
  addMessage(group, dialog, { role: "user", content: QUESTION });
  addMessage(group, dialog, { role: "assistant", content: STOCK });
  group.scripts.push(ROADS.streamed as Script);
  // Here the question really is lost: with the 503 it is not stored, and the client does not hear
  // that either.
  service.switches.push({ match: "/messages", times: 1, status: 503, fault: "drop-in-header" });
  await send();
  await expect.poll(kinds).toContain("done");
  expect(rowsOnServer()).toEqual([QUESTION, STOCK, QUESTION, ANSWER]);
});

test("a question that does not reach the server is given back, and asked again it stands here once", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, send, kinds, eventsHere, rowsHere } = await startDialog();
  await service.goAway();
  await send();
  // The text goes back to the user through `question`. The row that the attempt may have left must
  // not double the question when it is asked again.
  expect(eventsHere().at(-1)).toMatchObject({
    kind: "error",
    payload: { question: QUESTION, message: expect.stringContaining("Нет соединения с сервером") },
  });
  await service.comeBack();
  group.scripts.push(ROADS.streamed as Script);
  await send();
  await expect.poll(kinds).toContain("done");
  expect(await rowsHere()).toEqual([QUESTION, ANSWER]);
});

test("what the server writes after an answer was stopped offline goes, though the next question was lost at first", async () => {
  shortenWaits();
  const { startDialog, service, chatFlow } = await startAssistant();
  const { group, send, kinds, rowsOnServer } = await startDialog();
  group.scripts.push(async (job) => {
    // The first 40 characters are several words, enough to know the rest again when it is stored
    // much later.
    tell(job, STOCK.slice(0, 40));
    await job.wait(60_000);
  });
  await send("Что на складе?");
  await expect.poll(kinds).toContain("token");
  await service.goAway();
  // Nobody can tell the service of this stop, so its job goes on and can still write the answer.
  await chatFlow.stop();
  // Fails for want of a connection. What is remembered of the stopped answer has to survive this
  // attempt as well as the one after it.
  await send();
  await service.comeBack();
  group.scripts.push(ROADS.streamed as Script);
  await send();
  await expect.poll(kinds).toContain("done");
  // Comes after the next answer has ended, and must still be cleared away from behind it.
  group.jobs[0]?.store(STOCK);
  await expect.poll(rowsOnServer).toEqual(["Что на складе?", QUESTION, ANSWER]);
});

/** The server gets the question some time after it was asked, as on a real line, and nothing comes of it. */
const IN_VAIN: { how: string; switches: Switch[] }[] = [
  {
    how: "nobody heard that it had arrived",
    switches: [
      { match: "/messages", times: 1, delayMs: 20, fault: "drop-in-header" },
      { match: "GET /g/sales/api/v1/dialogs/", times: 1, fault: "drop-in-header" },
    ],
  },
  {
    how: "the work at it was refused",
    switches: [
      { match: "/messages", times: 1, delayMs: 20 },
      { match: "/query/queued", times: 1, status: 503 },
    ],
  },
  {
    how: "the session ended before the work at it",
    switches: [
      { match: "/messages", times: 1, delayMs: 20 },
      { match: "/query/queued", times: 2, status: 401 },
    ],
  },
  {
    how: "the server took too long to accept it",
    switches: [
      { match: "/messages", times: 1, delayMs: 20 },
      { match: "/query/queued", times: 1, delayMs: 1500, status: 503 },
    ],
  },
];

// Each of the four ways runs twice, with and without a pull in between, which makes eight cases.
// The pull matters because it can turn the local row into one that the server knows too.
test.each(IN_VAIN.flatMap((vain) => [false, true].map((isRead) => ({ ...vain, isRead }))))(
  "a question comes back when $how, and keeps its place when it is asked again, its dialog being read meanwhile: $isRead",
  async ({ switches, isRead }) => {
    // One of the ways answers after 1500 ms, which is too long only because the waits are
    // shortened.
    shortenWaits();
    const { startDialog, service, client } = await startAssistant();
    const { group, send, kinds, eventsHere, rowsHere, rowsOnServer } = await startDialog();
    // Without a session nothing is stored.
    await client.getProfile();
    // The list is shared by the cases here and by a later test, so each gets its own copies, and
    // nothing that is noted on a switch while it is used carries over.
    service.switches.push(...structuredClone(switches));
    await send();
    expect(eventsHere().at(-1)).toMatchObject({ kind: "error", payload: { question: QUESTION } });
    // The question is given back to the user and yet stands on the server. Asking again must take
    // up that message and not add one.
    expect(rowsOnServer()).toEqual([QUESTION]);
    if (isRead) expect(await rowsHere()).toEqual([QUESTION]);

    // The first round answers the question that stands there already, so it adds just an answer.
    // By the second round it has been answered, so the same text is a new question: two messages
    // become four.
    for (const expected of [
      [QUESTION, ANSWER],
      [QUESTION, ANSWER, QUESTION, ANSWER],
    ]) {
      group.scripts.push(ROADS.streamed as Script);
      await send();
      await expect.poll(() => kinds().at(-1)).toBe("done");
      expect(await rowsHere()).toEqual(expected);
      expect(rowsOnServer()).toEqual(expected);
    }
  },
);

test.each([{ content: null }, { content: [{ text: QUESTION }] }])(
  "a question is asked again and answered though the server sends $content in its place",
  async ({ content }) => {
    const { startDialog, service } = await startAssistant();
    const { group, dialog, send, eventsHere, rowsOnServer } = await startDialog();
    service.switches.push({ match: "/query/queued", times: 1, status: 503 });
    await send();
    // Puts a message of the assistant with the same unreadable content before the real answer,
    // then breaks the stream. The flow has to get past it while it looks for `ANSWER`.
    group.scripts.push((job) => {
      Object.assign(addMessage(group, dialog, { role: "assistant", content: "" }), { content });
      return ROADS.broken?.(job);
    });
    // Replaces the text of the stored question, so it can no longer be known by its words.
    Object.assign(dialog.messages[0] ?? {}, { content });
    await send();
    await expect
      .poll(() => eventsHere().at(-1))
      .toMatchObject({ kind: "done", payload: { message: { content: ANSWER } } });
    // In order: the question, the odd message, the answer. Asking again has stored no second
    // question.
    expect(rowsOnServer()).toEqual([content, content, ANSWER]);
  },
);

test("a question that was asked offline is one of the moment when it is asked again, and stands last", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, send, kinds, rowsHere, rowsOnServer } = await startDialog();
  await service.goAway();
  await send();
  await send("А на складе?");
  await service.comeBack();
  // The first is for the question asked right after the connection is back, the second for the
  // very last `send`.
  group.scripts.push(ROADS.streamed as Script, ROADS.streamed as Script);
  await send();
  await expect.poll(() => kinds().at(-1)).toBe("done");
  // `QUESTION` was asked first while offline but is the last one asked now, so its row moves
  // behind the other instead of keeping its old place.
  expect(await rowsHere()).toEqual(["А на складе?", QUESTION, ANSWER]);

  // Just the clock is replaced and set nine minutes ahead; it goes on with real time. Timers stay
  // real, so polls and delays work as usual.
  vi.useFakeTimers({ toFake: ["Date"], shouldAdvanceTime: true, now: Date.now() + 9 * 60_000 });
  // Registered at once, so the clock is put back also when a check below fails.
  onTestFinished(() => void vi.useRealTimers());
  // The first switch changes nothing and merely uses up one look at the dialog. That way the last
  // one drops the look that follows the sending, and nobody hears that the question has arrived.
  service.switches.push(
    { match: "GET /g/sales/api/v1/dialogs/", times: 1 },
    { match: "/messages", times: 1, delayMs: 20, fault: "drop-in-header" },
    { match: "GET /g/sales/api/v1/dialogs/", times: 1, fault: "drop-in-header" },
  );
  await send("А на складе?");
  const expected = [QUESTION, ANSWER, "А на складе?"];
  // Though it came back again, the question now stands at the place of its latest asking, behind
  // the answer that was given in the meantime.
  expect(await rowsHere()).toEqual(expected);
  await send("А на складе?");
  await expect.poll(() => kinds().at(-1)).toBe("done");
  // The server took the question at the attempt before, so this one adds nothing but the answer.
  expect(rowsOnServer()).toEqual([...expected, ANSWER]);
});

test.each<{ how: string; switches: Switch[]; isOffline?: boolean }>([
  ...IN_VAIN,
  { how: "it was asked offline", switches: [], isOffline: true },
])(
  "a question that came back when $how stands once, though the answer before it has arrived since",
  async ({ switches, isOffline }) => {
    shortenWaits();
    const { startDialog, service } = await startAssistant();
    const { group, send, kinds, eventsHere, rowsHere, rowsOnServer } = await startDialog();
    group.scripts.push((job) => job.wait(60_000));
    // The service takes the job but its reply is lost, so the flow does not learn which job it is.
    service.switches.push({ match: "/query/queued", times: 1, fault: "drop-in-header" });
    await send("Что на складе?");
    // Not given back, because its answer may still come; otherwise the user might ask a second
    // time for nothing.
    expect(eventsHere().at(-1)?.payload).not.toHaveProperty("question");

    if (isOffline) await service.goAway();
    service.switches.push(...structuredClone(switches));
    await send();
    expect(eventsHere().at(-1)?.payload).toMatchObject({ question: QUESTION });
    if (isOffline) await service.comeBack();
    // Stands behind `QUESTION` on the server wherever that was stored. So `QUESTION` is followed
    // by an answer that is not its own, and must not be thought answered.
    group.jobs[0]?.store(STOCK);
    await rowsHere();

    // The stream ends without a word, so no text can tell the two answers apart. The second before
    // the store gives the flow time to take `STOCK` by mistake.
    group.scripts.push(async (job) => {
      job.cut();
      await job.wait(1000);
      job.store(ANSWER);
    });
    await send();
    await expect.poll(kinds).toContain("done");
    const done = eventsHere().find(({ kind }) => kind === "done");
    expect(done?.payload).toMatchObject({ message: { content: ANSWER } });
    // Sorted, because the order depends on the way: a question that was stored stands before
    // `STOCK`, one asked offline comes after it. That each stands once is what counts; the next
    // check compares the order on both sides.
    expect(rowsOnServer().toSorted()).toEqual(["Что на складе?", STOCK, QUESTION, ANSWER].toSorted());
    expect(await rowsHere()).toEqual(rowsOnServer());
  },
);

test("a question is asked anew when its answer has come unnoticed, and once when that was the answer to another", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, send, kinds, rowsOnServer } = await startDialog();
  const countDone = () => kinds().filter((kind) => kind === "done").length;
  // Two scripts for two sends: the first job is never heard of, and the second answers the
  // question that follows.
  const askUnheard = async () => {
    group.scripts.push((job) => job.wait(60_000), ROADS.streamed as Script);
    service.switches.push({ match: "/query/queued", times: 1, fault: "drop-in-header" });
    await send("Что на складе?");
  };
  await askUnheard();
  group.jobs.at(-1)?.store(STOCK);
  // The answer to the first asking is on the server by now, though nobody noticed. So this counts
  // as a new question and not as a repetition of the open one.
  await send("Что на складе?");
  await expect.poll(countDone).toBe(1);
  const first = ["Что на складе?", STOCK, "Что на складе?", ANSWER];
  expect(rowsOnServer()).toEqual(first);

  await askUnheard();
  // The reply to the question is lost and the look for it takes 500 ms. In that gap `STOCK` is
  // stored directly behind it, which makes `QUESTION` look answered.
  service.switches.push(
    { match: "/messages", times: 1, fault: "drop-in-header" },
    { match: "GET /g/sales/api/v1/dialogs/", times: 1, delayMs: 500 },
  );
  const sending = send();
  await expect.poll(rowsOnServer).toContain(QUESTION);
  group.jobs.at(-1)?.store(STOCK);
  await sending;
  await expect.poll(countDone).toBe(2);
  // `STOCK` belongs to the earlier question, so `QUESTION` must not be sent again on its account:
  // it stands once, with its own answer last.
  expect(rowsOnServer()).toEqual([...first, "Что на складе?", QUESTION, STOCK, ANSWER]);
});

test("a question that was lost before a restart stands once, though an older answer has arrived behind it", async () => {
  const { startDialog, messages } = await startAssistant();
  const { group, dialog, choice, send, kinds, rowsHere, rowsOnServer } = await startDialog();
  addMessage(group, dialog, { role: "user", content: "Что на складе?" });
  // Pulls before the lost question is added, so the question from elsewhere gets its row first.
  await rowsHere();
  // A minute older than the lost question, though it is pulled after it.
  const created = new Date(Date.now() - 60_000).toISOString();
  addMessage(group, dialog, { role: "assistant", content: STOCK, created });
  const lost = { ...choice, dialogUuid: dialog.uuid, role: "user", content: QUESTION } as const;
  // Written past the flow, as a row that a former run left behind without a counterpart on the
  // server.
  await withWindowGroup("sales", () => messages.add(lost));
  expect(await rowsHere()).toEqual(["Что на складе?", QUESTION, STOCK]);

  group.scripts.push(ROADS.streamed as Script);
  await send();
  await expect.poll(kinds).toContain("done");
  // The server gets the question now, so it stands behind `STOCK` there, and the local row has to
  // move to the same place.
  expect(rowsOnServer()).toEqual(["Что на складе?", STOCK, QUESTION, ANSWER]);
  expect(await rowsHere()).toEqual(rowsOnServer());
});

test("a question that came back stays where it stands when another was answered since, or itself all the same", async () => {
  const { startDialog, service, client, messages } = await startAssistant();
  const { group, choice, send, kinds, rowsHere, rowsOnServer } = await startDialog();
  // Without a session nothing is stored.
  await client.getProfile();
  service.switches.push({ match: "/query/queued", times: 1, status: 503 });
  await send();
  // First another question is answered, then the one that came back is asked again. As something
  // was answered since, it is stored anew instead of taking up its old place.
  for (const question of ["Что на складе?", QUESTION]) {
    group.scripts.push(ROADS.streamed as Script);
    await send(question);
    await expect.poll(() => kinds().at(-1)).toBe("done");
  }
  // Read without a pull, so this is the order the flow itself has made and not one that the pull
  // has put right.
  const rows = await withWindowGroup("sales", () => messages.getByDialog(choice.dialogId));
  const expected = [QUESTION, "Что на складе?", ANSWER, QUESTION, ANSWER];
  expect(rows.map(({ content }) => content)).toEqual(expected);
  expect(rowsOnServer()).toEqual(expected);

  // The question is not stored, and nobody hears that its job was accepted. Its answer does come,
  // so the row here is followed by `STOCK` with no question for it on the server.
  service.switches.push(
    { match: "/messages", times: 1, status: 500 },
    { match: "/query/queued", times: 1, fault: "drop-in-header" },
  );
  group.scripts.push(
    (job) => void job.store(STOCK),
    (job) => job.wait(60_000),
  );
  await send("А сегодня?");
  await rowsHere();
  await send("А сегодня?");
  // The pull has shown that the first asking was answered. The second therefore gets a row of its
  // own, and the first stays where it is.
  expect(await rowsHere()).toEqual([...expected, "А сегодня?", STOCK, "А сегодня?"]);
});

test("a question that was asked elsewhere is asked anew: there it may have been stopped", async () => {
  const { startDialog } = await startAssistant();
  const { group, dialog, send, kinds, rowsHere, rowsOnServer } = await startDialog();
  addMessage(group, dialog, { role: "user", content: QUESTION });
  // With the pull the question has a row here too. That alone must not make it one that was asked
  // from here.
  await rowsHere();
  group.scripts.push(ROADS.streamed as Script);
  await send();
  await expect.poll(kinds).toContain("done");
  // Taking up the existing message would risk waiting for an answer that was stopped elsewhere, so
  // a second one is stored.
  expect(rowsOnServer()).toEqual([QUESTION, QUESTION, ANSWER]);
  expect(await rowsHere()).toEqual([QUESTION, QUESTION, ANSWER]);
});

/**
 * Options that make a question the analysis of a document. Such a stream brings preliminary text
 * at most; the answer has to be looked for in the dialog.
 */
const ANALYSIS: Partial<ChatSendRequest> = { strategy: "manual", analyzeDocIds: [7] };

/** The answer itself comes into the dialog later, and no stream tells whose it is. */
const analyse: Script = (job) => job.send({ type: "done", answer: "Сейчас посмотрю." });

/**
 * No pieces to work on and a `done` without an answer: this ends the wait with an error instead of
 * a search.
 */
const findNothing: Script = (job) => {
  job.send({ type: "document_plan", piece_count: 0 });
  job.send({ type: "done" });
};

test.each([{ stopped: "Что на складе?" }, { stopped: QUESTION }])(
  "behind «$stopped», which was stopped, the first answer ends the wait, and the right one is shown when it comes",
  async ({ stopped }) => {
    shortenWaits();
    const { startDialog, service, chatFlow, deletions } = await startAssistant();
    const { group, send, kinds, rowsOnServer } = await startDialog();
    // As on a real line, questions arrive some time after they were asked.
    service.switches.push({ match: "/messages", times: 3, delayMs: 20 });
    // The first two jobs end their streams at once and leave their answers to be stored by the
    // test; the third is for the question that is stopped later.
    group.scripts.push(analyse, analyse, (job) => job.wait(60_000));
    await send(stopped, ANALYSIS);
    await chatFlow.stop();
    await send(QUESTION, ANALYSIS);
    group.jobs[0]?.store(STOCK);
    // Nothing tells whether `STOCK` answers the stopped question or this one. One answer for the
    // one question somebody waits for is enough to end the wait.
    await expect.poll(kinds).toContain("done");

    await send("А кто везёт?");
    await chatFlow.stop();
    // What comes later than the stop, and stands there for a while, could be cleared away.
    await setTimeout(500);
    group.jobs[1]?.store(ANSWER);
    // The wait is over and yet another question was asked and stopped, but the late answer must
    // still reach the windows.
    await expect.poll(kinds).toContain("messages-changed");
    await setTimeout(500);
    // The set drops the second mention when the stopped question was the same one, which then
    // stands once: five messages in the first case and four in the second.
    expect(rowsOnServer()).toEqual([...new Set([stopped, QUESTION]), STOCK, "А кто везёт?", ANSWER]);
    // As nobody can be sure whose the first text was, clearing it away could destroy the right
    // answer.
    expect(deletions()).toBe(0);
  },
);

test("for what may follow an answer the list is asked, and nothing while the next question is answered", async () => {
  const { startDialog, service, chatFlow } = await startAssistant();
  const { group, send, kinds } = await startDialog();
  const count = (kind: string) => kinds().filter((other) => other === kind).length;
  const requests = () => service.log.map(({ method, path }) => `${method} ${path.replace(/\?.*/, "")}`);
  const LIST = "GET /g/sales/api/v1/dialogs";
  // Empties the log before waiting, so earlier requests do not count. With the poller scaled by
  // 50, 1500 ms amount to 75 seconds.
  async function expectSilence() {
    service.log.length = 0;
    // More than a minute, as the poller counts.
    await setTimeout(1500);
    expect(requests()).toEqual([]);
  }

  const write: Script = async (job) => {
    tell(job, STOCK);
    await job.wait(60_000);
  };
  // Six jobs in the order of the sends, and the test refers to them by place: 0 finds nothing, 1
  // is stopped while writing, 2 to 4 are analyses, 5 writes again.
  group.scripts.push(findNothing, write, analyse, analyse, analyse, write);
  await send(QUESTION, ANALYSIS);
  await expect.poll(kinds).toContain("error");
  await send("Что на складе?");
  await expect.poll(kinds).toContain("token");
  await chatFlow.stop();
  await send(QUESTION, ANALYSIS);
  group.jobs[2]?.store(ANSWER);
  await expect.poll(() => count("done")).toBe(1);
  // To the first question nothing comes, and the answer to the second begins in other words.
  await expectSilence();

  await send("Кто везёт?", ANALYSIS);
  await chatFlow.stop();
  await send("Кто платит?", ANALYSIS);
  // Stored for the question that was stopped, but it ends the wait for "Кто платит?", as neither
  // stream tells whose it is. One answer therefore remains due.
  group.jobs[3]?.store("Везёт Пётр.");
  await expect.poll(() => count("done")).toBe(2);
  service.log.length = 0;
  await expect.poll(() => requests().length).toBeGreaterThan(1);
  // While an answer is due the list of dialogs is enough to notice a change, so the dialogs
  // themselves are not fetched each time.
  expect(new Set(requests())).toEqual(new Set([LIST]));

  service.log.length = 0;
  await send("А на складе?");
  await expect.poll(() => count("token")).toBe(2);
  // One more look at the list may fall into the start of the question; only after that must there
  // be silence.
  await expect.poll(requests).toContain(LIST);
  await expectSilence();
  await chatFlow.stop();
  // These are the jobs whose answers have not been stored so far: 0 had nothing to say, and 2 and
  // 3 were stored above.
  for (const place of [1, 4, 5]) group.jobs[place]?.store(`${place} паллеты.`);
  await expect.poll(kinds).toContain("messages-changed");
  // With these nothing more is due, so the asking has to end.
  await expectSilence();
});

test("an analysis shows no preliminary text, and waits for the answer that comes into the dialog", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, send, kinds, eventsHere, rowsHere } = await startDialog();
  group.scripts.push(async (job) => {
    job.send({ type: "generation_start" });
    tell(job, "Сейчас посмотрю.");
    job.send({ type: "done", answer: "Сейчас посмотрю." });
    job.end();
    // The stream is over by now, so the answer can be noticed only in the dialog.
    await job.wait(300);
    job.store(ANSWER);
  });
  await send(QUESTION, ANALYSIS);
  await expect.poll(kinds).toContain("done");
  // The preliminary text was sent as content. A token would show the user an answer that is
  // replaced a moment later.
  expect(kinds()).not.toContain("token");
  expect(eventsHere().at(-1)?.payload).toMatchObject({ message: { content: ANSWER } });
  expect(await rowsHere()).toEqual([QUESTION, ANSWER]);
  const asked = service.log.find(({ path }) => path.endsWith("/query/queued"));
  // The whole body is compared, so an option that is added or dropped is noticed. The document ids
  // come from `ANALYSIS`, and the retrieval is switched off with them.
  expect(JSON.parse(asked?.body ?? "")).toEqual({
    query: QUESTION,
    mode: "hybrid",
    dialog_id: 3,
    max_history_messages: 10,
    tag_ids: [],
    tag_match_mode: "any",
    split_subtasks: false,
    max_chapters: 10,
    analyze_doc_ids: [7],
    modify_doc_ids: [],
    retrieval_granularity: "off",
  });
});

test("an answer to an analysis that came before its dialog was counted is found at the first look", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, send, kinds } = await startDialog();
  const LIST = "GET /g/sales/api/v1/dialogs?";
  // Holds the first look at the list for 200 ms, while the job stores its answer at once. The
  // count that the flow starts from thus already includes the answer, and waiting for it to grow
  // would be in vain.
  service.switches.push({ match: LIST, times: 1, delayMs: 200 });
  group.scripts.push(async (job) => {
    job.store(ANSWER);
    await job.wait(400);
    job.send({ type: "done", answer: "Сейчас посмотрю." });
  });
  await send(QUESTION, ANALYSIS);
  await expect.poll(kinds).toContain("done");
  // The question mark in `LIST` keeps requests for a single dialog out. Two looks are the one for
  // the count and the one after the stream; a third would mean that the answer was overlooked at
  // first.
  const looks = service.log.filter(({ method, path }) => `${method} ${path}`.startsWith(LIST));
  expect(looks).toHaveLength(2);
});

test("an analysis that is found again after a restart shows no preliminary text either", async () => {
  const { startDialog, activeJobs, client } = await startAssistant();
  // Only a session of before the restart lets the stream be read again.
  await client.login();
  const { group, dialog, open, kinds, rowsHere } = await startDialog();
  addMessage(group, dialog, { role: "user", content: QUESTION });
  await rowsHere();
  const job = new Job(group, { dialog_id: dialog.id });
  group.jobs.push(job);
  // Starts the script without a question having been sent, as for a job that was under way before
  // the restart.
  job.play(async () => {
    tell(job, "Сейчас посмотрю.");
    job.send({ type: "done", answer: "Сейчас посмотрю." });
    job.end();
    await job.wait(1000);
    job.store(ANSWER);
  });
  // `isAnalysis` is kept with the job because the stream does not show it: without the mark, the
  // preliminary text would pass for the answer.
  await withWindowGroup("sales", () =>
    activeJobs.setActiveJob(dialog.id, { jobId: job.id, label: "", askedAt: null, isAnalysis: true }),
  );
  expect(await open()).toBe(true);
  await expect.poll(kinds).toContain("done");
  expect(kinds()).not.toContain("token");
  expect(await rowsHere()).toEqual([QUESTION, ANSWER]);
});

test("an analysis of a document without text ends at once", async () => {
  const { startDialog } = await startAssistant();
  const { group, send, eventsHere } = await startDialog();
  group.scripts.push(findNothing);
  // The waits are not shortened here, so the error must come from the stream itself and not after
  // a search that found nothing.
  await send(QUESTION, ANALYSIS);
  await expect
    .poll(() => eventsHere().at(-1))
    .toMatchObject({ kind: "error", payload: { message: expect.stringContaining("Документ пуст") } });
});

test("an answer that a pull brings before it ends stands here once; one like an older one is an answer", async () => {
  const { startDialog, chatFlow } = await startAssistant();
  const { group, dialog, send, kinds, rowsHere } = await startDialog();
  const count = (kind: string) => kinds().filter((other) => other === kind).length;
  // Three rounds in one dialog with the same question and the same answer, so from the second on
  // an older message with equal text stands there and must not be taken for the new one.
  for (const [index, end] of ["done", "done", "stopped"].entries()) {
    // Holds the script until the pull has happened, which fixes the order: stored, pulled, ended.
    const { promise: pulled, resolve: notePull } = Promise.withResolvers<void>();
    group.scripts.push(async (job) => {
      tell(job, ANSWER);
      job.store(ANSWER);
      // Somebody else's question behind the answer, so that the answer is not simply the last
      // message of the dialog.
      addMessage(group, dialog, { role: "user", content: "А на складе?" });
      await pulled;
      if (end === "done") job.send({ type: "done", answer: ANSWER });
    });
    await send();
    await expect.poll(() => count("token")).toBe(index + 1);
    // Brings the stored answer into the database while its stream is still open. The flow must
    // later find that row and not add its own.
    await rowsHere();
    if (end === "stopped") await chatFlow.stop();
    notePull();
    await expect.poll(() => count("done") + count("stopped")).toBe(index + 1);
  }
  const each = [QUESTION, ANSWER, "А на складе?"];
  // In the stopped round too the answer stands whole and without a marker, since the server had it
  // complete before the stop.
  expect(await rowsHere()).toEqual([...each, ...each, ...each]);
});
