/*
 * Plays the default answer to a question as a timed series of stream events, from search through
 * chapters and words to `done`. The pauses go through `job.wait`, which throws once the job is
 * cancelled, so whatever follows is left out: a run cancelled while writing stores no answer.
 */
import { randomUUID } from "node:crypto";
import { findAnswer } from "./findAnswer.ts";
import { timeOfChange } from "./Group.ts";
import type { Job } from "./Job.ts";

const WORD_MS = 25;
const NAMING_MS = 60_000;

/** The assistant as people know it: it looks around, thinks, and writes word by word. */
export async function answerQuestion(job: Job) {
  const query = String(job.request.query);
  const { answer, sources, question = query } = findAnswer(job.group, query);
  const trace_id = randomUUID();
  const startMs = Date.now();

  job.send({ type: "router", method: "auto", query_type: "rag", probe_score: 0.8 });
  await job.wait(400);
  job.send({ type: "tool_start", tool: "hybrid_search" });
  await job.wait(800);
  job.send({ type: "tool_result", sources });
  await job.wait(600);
  const chapters = chaptersOf(answer);
  const total = chapters.length;
  // An answer in one piece gets no plan.
  if (total > 1) job.send({ type: "chapter_plan", chapters: chapters.map(({ title }) => ({ title })) });
  job.send({ type: "metadata", model: "stand-in" });
  job.send({ type: "generation_start" });
  for (const [index, { title, text }] of chapters.entries()) {
    if (title) job.send({ type: "chapter_start", title, index, total });
    // Each word keeps the white space before it, so joining the events of a chapter gives back its
    // text.
    for (const word of text.match(/\s*\S+/g) ?? []) {
      job.send({ type: "content", text: word });
      await job.wait(WORD_MS);
    }
  }
  // Stored before `done`, so whoever reads the dialog on that event finds the answer there.
  if (job.dialog) job.store(answer, { sources: { graphSources: sources, trace_id }, trace_id });
  job.send({
    type: "done",
    answer,
    sources,
    trace_id,
    confidence: sources.length ? 0.86 : 0.2,
    prompt_tokens: 1800 + query.length,
    completion_tokens: Math.ceil(answer.length / 3),
    total_duration_ms: Date.now() - startMs,
  });
  // Closes the stream now; otherwise it would stay open until the naming below is over.
  job.end();

  await job.wait(NAMING_MS);
  // A dialog renamed or deleted in the meantime is left alone.
  if (job.dialog?.title !== "Новый диалог") return;
  Object.assign(job.dialog, { title: question.replace(/\?$/, ""), updated_at: timeOfChange(job.group) });
}

/** An answer without chapters is one without a title. */
function chaptersOf(answer: string) {
  // The lookahead leaves each heading in its part: "Hi\n## A\nText" becomes an untitled "Hi" and
  // "Text" with the title "A".
  return answer.split(/^(?=## )/m).map((part) => {
    const [, title = "", text = ""] = part.match(/^(?:## ([^\n]*))?\s*(.*?)\s*$/s) ?? [];
    return { title, text };
  });
}
