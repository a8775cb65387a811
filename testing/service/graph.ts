import { randomUUID } from "node:crypto";
import { find, type MemberCall, member, Refusal, type Routes, text } from "./Route.ts";

/** A question that waits for its answer, or a run that stands still between two chapters. */
export type Job = { id: string; query: string; status: "running" | "cancelled" };

export const graphRoutes: Routes = {
  "POST /api/v1/graph/query": member(answerAtOnce),
  "POST /api/v1/graph/query/direct": member(answerAtOnce),

  "POST /api/v1/graph/query/queued": member(({ group, body }) => startJob(group.jobs, text(body, "query"))),

  "POST /api/v1/graph/query/cancel/:id": member((call) => {
    findJob(call).status = "cancelled";
    return { status: "cancelled" };
  }),

  "POST /api/v1/graph/query/resume/:id": member((call) => startJob(call.group.jobs, findJob(call).query)),

  "POST /api/v1/graph/query/run/:id/cancel": member((call) => {
    findJob(call).status = "cancelled";
    return { status: "cancelled" };
  }),

  "GET /api/v1/graph/trace/:id": member(({ params }) => ({
    trace_id: params.id,
    routing: { mode: "graph_rag", reason: "Вопрос о содержании документов" },
    tool_calls: [{ tool: "hybrid_search", duration_seconds: 0.42, results: 6 }],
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
    const chunks = (content ?? "").split(/\n{2,}/).map((chunk, index) => ({ index, text: chunk }));
    return { document_id: id, chunks_count: chunks.length, chunks };
  }),
};

/** Finds the documents that share a word with the question; the real service thinks longer. */
function answerAtOnce({ group, body }: MemberCall) {
  const query = text(body, "query");
  const words = query.toLowerCase().match(/[а-яё\w]{5,}/g) ?? [];
  const sources = group.documents.filter(({ content }) =>
    words.some((word) => content?.toLowerCase().includes(word.slice(0, 5))),
  );
  const answer = sources.length
    ? `Об этом говорится в документах: ${sources.map(({ title }) => `«${title}»`).join(", ")}.`
    : "В документах группы об этом ничего нет.";
  return {
    answer,
    sources: sources.map(({ id, title }) => ({ document_id: id, title })),
    confidence: sources.length ? 0.86 : 0.2,
    query,
    trace_id: randomUUID(),
  };
}

function startJob(jobs: Job[], query: string) {
  const job: Job = { id: randomUUID(), query, status: "running" };
  jobs.push(job);
  return { job_id: job.id, status: "queued" };
}

function findJob({ group, params }: MemberCall) {
  const job = group.jobs.find(({ id }) => id === params.id);
  if (!job) throw new Refusal(404, "Job not found");
  return job;
}
