/*
 * Plays answers of a test service to GraphRagClient and checks which callbacks come of them, in
 * what order and with what. For a queued question a script is handed to the group "sales", the
 * question makes the job, and its stream is opened in the same group; the callbacks end up as
 * entries of one list. A stream goes on after the call that opens it, so the tests poll for the
 * last entry they expect before they look at the rest.
 */
import { expect, test } from "vitest";
import type { Script } from "../../../../testing/service/Job.ts";
import { startClient } from "../../../../testing/startClient.ts";
import { ServerError } from "../../utils/serviceErrors.ts";
import { withWindowGroup } from "../groups/WindowGroupContext.ts";
import type { AnswerStreamCallbacks } from "./answerEvents.ts";
import { GraphRagClient } from "./GraphRagClient.ts";

/** Each call of a stream as its name with what it was given. */
function recordCalls() {
  const calls: [name: string, told?: unknown][] = [];
  // Any name that is asked for yields a recorder, so no optional callback is missing, and a call
  // that nobody expects shows up as well. A call without an argument leaves only its name, as
  // onHeartbeat does.
  const callbacks = new Proxy<AnswerStreamCallbacks>(
    {},
    {
      get: (_, name) => (told: unknown) =>
        void calls.push(told === undefined ? [String(name)] : [String(name), told]),
    },
  );
  return { calls, callbacks };
}

async function startStreams() {
  const { service, savrionClient } = await startClient();
  // A stream takes the session as it is stored. Without this it would end with "No active group or
  // session cookie".
  await savrionClient.login();
  const streams = new GraphRagClient(savrionClient);

  /** Opens the stream of a job that follows the script. */
  async function play(script: Script) {
    service.groups.get("sales")?.scripts.push(script);
    const { job_id } = await savrionClient.createQueuedQuery({ query: "Когда?" });
    const { calls, callbacks } = recordCalls();
    // The address is put together in a microtask, after streamQueuedJob has returned, and the
    // group must still be "sales" by then.
    const stream = withWindowGroup("sales", () => streams.streamQueuedJob(job_id, callbacks));
    return { stream, calls };
  }
  return { service, savrionClient, streams, play };
}

test("each event of an answer makes its call", async () => {
  const { play } = await startStreams();
  const { stream, calls } = await play((job) => {
    // The score is text here, not a number, and is told as null.
    job.send({ type: "router", query_type: "rag", probe_score: "0.8" });
    job.send({ type: "chapter_decision", answer_type: "short" });
    job.send({ type: "tool_result", sources: [] });
    job.send({ type: "all_citations", citations: [] });
    job.send({ type: "multi_stage_start", iteration: 2 });
    // Makes no call, but counts in totalEvents.
    job.send({ type: "unheard_of" });
    job.heartbeat();
    job.send({ type: "chapter_plan", chapters: [{ title: "Сроки" }] });
    job.send({ type: "piece_start", section_title: "Сроки", index: 0 });
    // An empty text gives way to content. The next event has neither, and no onToken comes of it.
    job.send({ type: "content", text: "", content: "До марта." });
    job.send({ type: "content", text: "" });
    job.send({ type: "edit_plan", round: 2 });
    job.send({ type: "paused" });
    // Nothing is told at this point. The stream remembers the zero and hands it over as
    // docPlanEmpty with onDone.
    job.send({ type: "document_plan", piece_count: 0 });
    job.send({ type: "complete", answer: "До марта.", tag_filter_empty: "true", total_duration_ms: 12 });
    // The stream closes itself on "complete" before it calls onDone, so this is neither told nor
    // counted.
    job.send({ type: "content", text: "Это уже никому." });
  });
  await expect.poll(() => calls.at(-1)?.[0]).toBe("onDone");

  expect(calls).toEqual([
    ["onStatus", "connecting"],
    ["onStatus", "Подключение..."],
    ["onStatus", "Маршрутизация..."],
    ["onRouter", { method: null, queryType: "rag", probeScore: null }],
    ["onProgress", { phase: "auto_decision", answerType: "short", reason: null }],
    ["onSources", []],
    ["onStatus", "Анализ..."],
    ["onProgress", { phase: "multi_stage", iteration: 2, totalIterations: 2, chunksCount: undefined }],
    ["onHeartbeat"],
    ["onPlan", { chapters: [{ title: "Сроки" }] }],
    ["onChapterHeading", { title: "Сроки", index: 0, total: null }],
    ["onToken", "До марта."],
    ["onEditPhase", { phase: "edit_plan", data: { type: "edit_plan", round: 2 } }],
    ["onPaused", { runId: null }],
    [
      "onDone",
      {
        answer: "До марта.",
        sources: [],
        traceId: null,
        confidence: null,
        tagFilterEmpty: false,
        docPlanEmpty: true,
        tokens: { prompt: null, completion: null },
        durationMs: 12,
      },
    ],
  ]);
  // Fifteen messages are sent and the last comes too late, which leaves 14. The heartbeat is an
  // event of another name and does not count.
  expect(stream.getDebugInfo()).toMatchObject({ opened: true, totalEvents: 14, lastType: "complete" });
});

test("a stream that fails says so once, one that is given up says nothing", async () => {
  const { service, play } = await startStreams();
  const failed = await play((job) => job.send({ type: "error" }));
  await expect
    .poll(() => failed.calls.at(-1))
    .toEqual(["onError", new ServerError("Сервер сообщил об ошибке")]);

  // The request is refused before the stream opens. A queued job has no fallBack, so the failed
  // connection goes straight to onError, with "unknown" for want of a message.
  service.switches.push({ match: "/query/stream/", times: 1, status: 404 });
  const missing = await play(() => {});
  await expect.poll(() => missing.calls.at(-1)).toEqual(["onError", new Error("SSE error: unknown")]);

  const { stream, calls } = await play((job) => job.send({ type: "content", text: "До марта." }));
  await stream.waitForOpenOrError;
  // No await stands between this and the abort, so no call can slip in uncounted.
  const heard = calls.length;
  stream.abort();
  // Another job is followed to its end to give the first stream time for a stray call.
  const next = await play((job) => job.send({ type: "done" }));
  await expect.poll(() => next.calls.at(-1)?.[0]).toBe("onDone");
  expect(calls).toHaveLength(heard);
});

test("a stream without end is given up long after the longest answer, and says why", async () => {
  const { play } = await startStreams();
  const { calls } = await play((job) => {
    // The JSON around the text counts too, so the eighth event passes the limit of 8,000,000
    // characters at the latest, and no more than seven are told.
    for (let count = 0; count < 20; count += 1) job.send({ type: "content", text: "я".repeat(1_000_000) });
  });
  await expect
    .poll(() => calls.at(-1))
    .toEqual(["onError", new ServerError("Ответ слишком длинный — показано его начало")]);
  expect(calls.filter(([name]) => name === "onToken").length).toBeGreaterThan(4);
});

test("a question without a queue is answered at once when its stream fails", async () => {
  const { service, streams } = await startStreams();
  const { calls, callbacks } = recordCalls();
  withWindowGroup("sales", () => streams.query({ query: "Договор", dialogId: 7, tagIds: [3] }, callbacks));
  await expect.poll(() => calls.at(-1)?.[0]).toBe("onDone");
  // The stream has not opened, so the second status is the switch to the fallback. The whole
  // answer then comes as a single token.
  expect(calls.map(([name]) => name)).toEqual(["onStatus", "onStatus", "onToken", "onDone"]);
  const [streamed, whole] = service.log.slice(-2).map(({ path, body }) => [path, JSON.parse(body)]);
  const question = { query: "Договор", mode: "graph_rag", dialog_id: 7, tag_ids: [3], multi_stage: 1 };
  expect(streamed).toMatchObject([
    "/g/sales/api/v1/graph/query/stream",
    { ...question, graph_mode: "hybrid" },
  ]);
  expect(whole).toMatchObject(["/g/sales/api/v1/graph/query", question]);
});
