/*
 * Runs the domain layer against a service that plays scripts, and checks that question and answer
 * end up once, and in order, both here and on the server. Each test starts an assistant, adds a
 * dialog, pushes a script for the coming job and sends a question. It then waits for an event of
 * that dialog and compares the rows of both sides. The cases are a stream that breaks or falls
 * silent, stopping, pausing, a restart, a second question and a lost connection.
 */
import { dirname } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { CANCEL_MARKER } from "../src/domain/utils/chat.ts";
import { addDialog } from "./service/dialogs.ts";
import type { Job, Script } from "./service/Job.ts";
import { startCommands } from "./startCommands.ts";
import { loadDomain } from "./startDomain.ts";

const QUESTION = "Когда истекает договор поставки?";
const BEGINNING = "Договор поставки № 27-П действует до конца марта 2027 года,";
const ANSWER = `${BEGINNING} если стороны не продлят его письменно.`;
/**
 * What is kept here of a stopped answer. The server gets no such row.
 */
const STOPPED = `${BEGINNING}\n\n${CANCEL_MARKER}`;

/** The domain layer with a service whose answers follow scripts. Hours of waiting pass within a second. */
async function startAssistant({ idleMs = 60_000 } = {}) {
  vi.stubEnv("KORVAN_TEST_IDLE_MS", String(idleMs));
  vi.stubEnv("KORVAN_TEST_POLLER_SCALE", "200");
  const domain = await startCommands();
  const { service, withWindowGroup, events } = domain;

  async function startDialog(groupName = "sales") {
    const group = service.groups.get(groupName);
    const anna = group?.users.find(({ email }) => email === "anna@example.org");
    if (!group || !anna) throw new Error("The sample groups have changed");
    const dialog = addDialog(group, { user_id: anna.id, title: "Договоры" });
    const inGroup = <Result>(task: () => Promise<Result>) => withWindowGroup(groupName, task);
    // The dialog has two numbers: this one for commands, events and rows here, and dialog.id on
    // the server.
    const dialogId = await inGroup(() => domain.dialogs.upsertFromServer(dialog));
    // The list of events is shared by the whole assistant. Without the filter, the "done" of an
    // earlier round would satisfy the wait of the next one.
    const eventsHere = () =>
      events.filter(
        ({ group, payload }) => group === groupName && "dialogId" in payload && payload.dialogId === dialogId,
      );
    return {
      group,
      dialog,
      dialogId,
      eventsHere,
      kinds: () => eventsHere().map(({ kind }) => kind),
      send: (text = QUESTION) => inGroup(() => domain.dispatch("chat.send", { dialogId, text })),
      /** What stands here after the next pull. */
      rowsHere: () =>
        inGroup(async () => {
          // A pull by hand: add what the server has, then drop what it lacks. An answer written
          // here that is not matched with its row on the server would now stand twice. A stopped
          // answer has to outlive the pruning, although the server does not know it.
          await domain.messages.addMany(dialogId, dialog.uuid, dialog.messages);
          await domain.messages.pruneMissingFromServer(dialogId, dialog.messages);
          return (await domain.messages.getByDialog(dialogId)).map(({ content }) => content);
        }),
      rowsOnServer: () => dialog.messages.map(({ content }) => content),
    };
  }

  // Counts over all dialogs of the assistant. The tests expect 0: no outcome may be reached by
  // deleting on the server.
  const deletions = () => service.log.filter(({ method }) => method === "DELETE").length;
  return { ...domain, startDialog, deletions };
}

const tell = (job: Job, text: string) => job.send({ type: "content", text });

/**
 * In each script the server ends up with the full answer; they differ in how much of it the stream
 * brings and how the stream ends.
 */
const ROADS: Record<string, Script> = {
  async streamed(job) {
    job.send({ type: "metadata", model: "stand-in" });
    // The blanks stay in front of their word, as in "Договор", " поставки", so the pieces join to
    // exactly the stored text.
    for (const word of ANSWER.match(/\s*\S+/g) ?? []) tell(job, word);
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
    // Nothing is sent after the cut, so the rest of the answer can only be found outside this
    // stream.
    job.cut();
    await job.wait(300);
    job.store(ANSWER);
  },
  async silent(job) {
    tell(job, BEGINNING);
    // The stream stays open but says no more, so the silence itself has to be noticed.
    await job.wait(600);
    job.store(ANSWER);
  },
};

test("an answer stands once in both places, however it comes", async () => {
  // Shorter than the 600 that the silent script waits. With the default of 60,000 that road would
  // not reach the limit.
  const { startDialog, deletions } = await startAssistant({ idleMs: 300 });
  for (const [road, script] of Object.entries(ROADS)) {
    const { group, send, kinds, rowsHere, rowsOnServer } = await startDialog();
    // The script has to be in place before the question is sent, because the job takes it from
    // here.
    group.scripts.push(script);
    await send();
    await expect.poll(kinds, { message: road }).toContain("done");
    expect(await rowsHere(), road).toEqual([QUESTION, ANSWER]);
    expect(rowsOnServer(), road).toEqual([QUESTION, ANSWER]);
  }
  expect(deletions()).toBe(0);
});

/** What the user can be waiting for when he stops, and what is written by then. */
const MOMENTS = [
  { request: "POST /g/sales/api/v1/dialogs/", written: [] },
  { request: "POST /g/sales/api/v1/graph/query/queued", written: [] },
  { request: "GET /g/sales/api/v1/dialogs?", written: [] },
  { request: "GET /g/sales/api/v1/graph/query/stream", written: [] },
  { request: null, written: [STOPPED] },
];

// Four rounds hold back one request and stop while it is under way. The last waits for the first
// words, and is the only one that leaves a text behind.
test("an answer can be stopped at every moment, and its job ends", async () => {
  const { startDialog, service, dispatch, deletions } = await startAssistant();
  for (const { request, written } of MOMENTS) {
    const moment = String(request);
    const { group, send, eventsHere, kinds, rowsHere, rowsOnServer } = await startDialog();
    group.scripts.push(async (job) => {
      tell(job, BEGINNING);
      await job.wait(60_000);
    });
    // Earlier rounds have made the same requests, so only what is logged from here on counts.
    const asked = service.log.length;
    // The delay keeps the request open long enough for the poll to see it and for the stop to
    // arrive before its reply.
    if (request) service.switches.push({ match: request, times: 1, delayMs: 400 });
    // Not awaited yet, because the stop has to come while the question is still being sent.
    const sending = send();
    if (request) {
      const isAsked = () =>
        service.log.slice(asked).some(({ method, path }) => `${method} ${path}`.startsWith(request));
      await expect.poll(isAsked, { message: moment }).toBe(true);
    } else await expect.poll(kinds, { message: moment }).toContain("token");
    // From a window of another group.
    await dispatch("chat.stop", {}, { pageId: 1, shownGroup: "logistika" });
    // Read without polling: the event must be there when the stop command returns.
    expect(kinds().at(-1), moment).toBe("stopped");
    await sending;
    // The list covers the earlier rounds of this group too. It may also be empty when the stop
    // came before a job was made, and every is then true.
    await expect
      .poll(() => group.jobs.every(({ isCancelled }) => isCancelled), { message: moment })
      .toBe(true);
    expect(await rowsHere(), moment).toEqual([QUESTION, ...written]);
    // The question reaches the server even when the stop comes while it is being posted.
    expect(rowsOnServer(), moment).toEqual([QUESTION]);
    // Looked at again after the sending has ended: nothing that arrives late may follow "stopped".
    expect(eventsHere().at(-1)?.kind, moment).toBe("stopped");
  }
  expect(deletions()).toBe(0);
});

test("a paused answer goes on, also when the first try fails", async () => {
  const { startDialog, service, dispatch, deletions } = await startAssistant();
  const { group, send, kinds, eventsHere, rowsHere, rowsOnServer } = await startDialog();
  // The first script answers the question, the second the run that goes on after the pause.
  // Nothing is stored before the second, so the server has no half answer in between.
  group.scripts.push(
    (job) => {
      job.send({ type: "chapter_plan", chapters: [{ title: "Сроки" }, { title: "Итог" }] });
      job.send({ type: "chapter_start", title: "Сроки", index: 0, total: 2 });
      tell(job, BEGINNING);
      job.send({ type: "paused", run_id: job.id });
    },
    (job) => {
      job.send({ type: "chapter_start", title: "Итог", index: 1, total: 2 });
      tell(job, "Продлить.");
      // The headings were sent only as chapter events, and the text here must still match this
      // one.
      job.store(`## Сроки\n${BEGINNING}\n\n## Итог\nПродлить.`);
      job.send({ type: "done" });
    },
  );
  await send();
  await expect.poll(kinds).toContain("paused");
  // Fails one request only, so the second try below gets through.
  service.switches.push({ match: "/resume/", times: 1, status: 503 });
  await dispatch("chat.resumePaused");
  // After the failure the answer is paused again and not lost, which is what makes another try
  // possible.
  expect(eventsHere().slice(-2)).toMatchObject([
    { kind: "error", payload: { soft: true } },
    { kind: "paused", payload: { hasFailed: true } },
  ]);
  await dispatch("chat.resumePaused");
  await expect.poll(kinds).toContain("done");
  const answer = `## Сроки\n${BEGINNING}\n\n## Итог\nПродлить.`;
  // Blanks around the text are forgiven here, but not on the server.
  expect((await rowsHere()).map((text) => text.trim())).toEqual([QUESTION, answer]);
  expect(rowsOnServer()).toEqual([QUESTION, answer]);
  expect(deletions()).toBe(0);
});

test.each([{ paused: false }, { paused: true }])(
  "an answer is found again after a restart, paused: $paused",
  async ({ paused }) => {
    const before = await startAssistant();
    const { group, dialog, dialogId, send, kinds, rowsOnServer } = await before.startDialog();
    // Serves twice: called by the first script when nothing is paused, or run as the second script
    // after the pause. The slice begins with the blank after the comma, so both parts join to the
    // whole answer.
    const end: Script = (job) => {
      tell(job, ANSWER.slice(BEGINNING.length));
      job.store(ANSWER);
      job.send({ type: "done" });
    };
    group.scripts.push(async (job) => {
      tell(job, BEGINNING);
      await job.wait(1000);
      if (paused) job.send({ type: "paused", run_id: job.id });
      else await job.wait(1500).then(() => end(job));
    }, end);
    await send();
    await expect.poll(kinds).toContain(paused ? "paused" : "token");
    await before.activeJobs.getActiveJob(dialog.id);

    // A second domain over the same folder and encryption plays the restart. It can know of the
    // job only by what the first one stored and what the server tells.
    const after = await loadDomain(dirname(process.env.KORVAN_DATA_DIR ?? ""), before.desktop.encryption);
    // Imported after loadDomain, so that the sink is set in the module through which the new
    // domain sends its events.
    const { setChatEventSink } = await import("../src/main-domain/sinks.ts");
    const events: { kind: string; payload: object }[] = [];
    setChatEventSink((event) => events.push(event));
    onTestFinished(() => setChatEventSink(null));
    const opened = { dialogId, dialogServerId: dialog.id };
    expect(await after.dispatch("chat.resumeActiveJob", opened)).toBe(true);
    // What was written before the restart comes back as one token, ahead of anything new.
    expect(events.slice(0, 4)).toMatchObject([
      { kind: "streaming-start" },
      { kind: "status", payload: { label: "Проверяем ответ…" } },
      { kind: "token", payload: { text: BEGINNING } },
      { kind: paused ? "paused" : "status" },
    ]);
    if (paused) await after.dispatch("chat.resumePaused");
    await expect
      .poll(() => events.at(-1))
      .toMatchObject({ kind: "done", payload: { message: { content: ANSWER } } });
    expect(rowsOnServer()).toEqual([QUESTION, ANSWER]);
  },
);

test("a question in another group stops the answer, which stays in its own", async () => {
  const { startDialog, deletions } = await startAssistant();
  const sales = await startDialog("sales");
  const logistika = await startDialog("logistika");
  // This job would not end by itself during the test, so its "stopped" can only come from the
  // question in the other group.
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
  expect(await sales.rowsHere()).toEqual([QUESTION, STOPPED]);
  expect(await logistika.rowsHere()).toEqual(["А кто везёт?", ANSWER]);
  expect(deletions()).toBe(0);
});

test("a question asked while another is being sent comes behind it", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, send, kinds, rowsHere, rowsOnServer } = await startDialog();
  // Holds the first question on its way, so that the second is asked before it has arrived.
  service.switches.push({ match: "/messages", times: 1, delayMs: 400 });
  const first = send();
  // One script and one answer for two questions: the answer belongs behind both.
  group.scripts.push(ROADS.streamed as Script);
  await Promise.all([first, send("И с кем он?")]);
  await expect.poll(kinds).toContain("done");
  expect(await rowsHere()).toEqual([QUESTION, "И с кем он?", ANSWER]);
  expect(rowsOnServer()).toEqual([QUESTION, "И с кем он?", ANSWER]);
});

test("a question that does not reach the server is given back, and asked again it stands here once", async () => {
  const { startDialog, service } = await startAssistant();
  const { group, send, kinds, eventsHere, rowsHere } = await startDialog();
  await service.goAway();
  await send();
  // The text comes back with the error, so that it can be offered for sending again.
  expect(eventsHere().at(-1)).toMatchObject({
    kind: "error",
    payload: { question: QUESTION, message: expect.stringContaining("Нет соединения с сервером") },
  });
  await service.comeBack();
  group.scripts.push(ROADS.streamed as Script);
  await send();
  await expect.poll(kinds).toContain("done");
  // The failed try must leave no second copy of the question behind.
  expect(await rowsHere()).toEqual([QUESTION, ANSWER]);
});
