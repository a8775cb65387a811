/*
 * Answers the graph routes from the data of the calling member's group. A question is either
 * answered within the response or played as a `Job`: queueing returns an id, and the stream,
 * cancel and resume routes find the job by it. Search and chunks read the documents directly,
 * while the trace and the tools are fixed samples.
 */
import { randomUUID } from "node:crypto";
import { answerQuestion } from "./assistant.ts";
import { chunksOf } from "./documents.ts";
import { findAnswer } from "./findAnswer.ts";
import type { Group } from "./Group.ts";
import { Job } from "./Job.ts";
import { find, type MemberCall, member, Refusal, Reply, type Routes, type Stream, text } from "./Route.ts";

export const graphRoutes: Routes = {
  "POST /api/v1/graph/query": member(answerAtOnce),
  "POST /api/v1/graph/query/direct": member(answerAtOnce),

  "POST /api/v1/graph/query/queued": member(({ group, body }) => {
    // The returned text is dropped here: the job keeps the whole body as its request, which is
    // also what a resumed run starts from.
    text(body, "query");
    return startJob(group, body);
  }),

  "GET /api/v1/graph/query/stream/:id": member((call) => {
    const job = findJob(call);
    // A stream can't be had again once it was read to its end; the refusal is the same as for an
    // unknown id.
    if (job.isReadToTheEnd) throw new Refusal(404, "Job not found");
    const stream: Stream = (response) => job.readInto(response);
    return new Reply(200, stream);
  }),

  "POST /api/v1/graph/query/cancel/:id": member((call) => cancelJob(findJob(call))),
  "POST /api/v1/graph/query/run/:id/cancel": member((call) => cancelJob(endPause(findJob(call)))),

  "POST /api/v1/graph/query/resume/:id": member((call) => resumeRun(findJob(call))),

  "GET /api/v1/graph/trace/:id": member(({ params }) => ({
    trace_id: params.id,
    routing: { mode: "graph_rag", reason: "Вопрос о содержании документов" },
    tool_calls: [{ name: "hybrid_search", input: { limit: 12 }, output: { found: 6, best: 0.91 } }],
    llm_messages: [{ role: "system", content: "Отвечай только по приложенным фрагментам." }],
  })),

  "GET /api/v1/graph/tools": member(() => [
    { name: "hybrid_search", description: "Поиск по смыслу и по словам" },
    { name: "entity_lookup", description: "Факты о человеке, компании или договоре" },
  ]),

  "GET /api/v1/graph/stats": member(({ group }) => ({
    nodes: group.documents.length * 37,
    edges: group.documents.length * 112,
  })),

  "POST /api/v1/graph/search": member(({ group, body }) => {
    const part = text(body, "query").toLowerCase();
    return group.documents
      .filter(({ content }) => content?.toLowerCase().includes(part))
      .map(({ id, title, content }) => ({
        document_id: id,
        title,
        text: content?.slice(0, 300),
        score: 0.8,
      }));
  }),

  "GET /api/v1/graph/documents/:id/chunks": member(({ group, params }) => {
    const { id, content } = find(group.documents, params.id, "Document");
    const chunks = chunksOf(content).map((chunk, index) => ({ index, text: chunk }));
    return { document_id: id, chunks_count: chunks.length, chunks };
  }),
};

/**
 * The confidence depends only on whether there are sources: 0.86 with at least one, 0.2 with none.
 */
function answerAtOnce({ group, body }: MemberCall) {
  const query = text(body, "query");
  const { answer, sources } = findAnswer(group, query);
  return { answer, sources, confidence: sources.length ? 0.86 : 0.2, query, trace_id: randomUUID() };
}

function startJob(group: Group, request: Record<string, unknown>) {
  const job = new Job(group, request);
  // The job is in the list before it plays, so `findJob` can reach it from the start.
  group.jobs.push(job);
  // Each script serves one job, in the order in which they were queued; with none left,
  // `answerQuestion` plays.
  job.play(group.scripts.shift() ?? answerQuestion);
  return { job_id: job.id, status: "queued" };
}

/** Also for whoever goes on with a paused answer in a browser. */
export function resumeRun(run: Job) {
  // The request starts over as a new job with an id of its own. The old run is no longer paused,
  // so resuming it twice is refused with 409.
  const { group, request } = endPause(run);
  return startJob(group, request);
}

function endPause(run: Job) {
  if (!run.isPaused) throw new Refusal(409, "Run is not paused");
  run.isPaused = false;
  return run;
}

function cancelJob(job: Job) {
  job.cancel();
  return { status: "cancelled" };
}

function findJob({ group, params }: MemberCall) {
  const job = group.jobs.find(({ id }) => id === params.id);
  if (!job) throw new Refusal(404, "Job not found");
  return job;
}
