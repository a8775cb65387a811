/*
 * Turns the raw events of an answer's stream into calls on optional callbacks. A table keyed by
 * event type holds one small function for each type that leaves the stream open, and a separate
 * reader turns the closing event into a result with fixed fields. Fields arrive untyped, so texts
 * and numbers pass through two narrowing helpers that give null for what does not fit. Nothing is
 * remembered between events: collecting text, sources and pauses is up to whoever supplies the
 * callbacks.
 */
import type { ServerId } from "../../utils/bridgeEvents.ts";

/** One event of an answer's stream as the server sends it; `type` tells what it is. */
export type AnswerStreamEvent = Record<string, unknown>;

export type AnswerStreamDone = {
  /** Empty when the text is what was streamed. */
  answer: string;
  sources: unknown;
  traceId: string | null;
  confidence: unknown;
  /** The tags chosen for the question fit no document. */
  tagFilterEmpty?: boolean;
  /** The document that the question is about has no text. */
  docPlanEmpty?: boolean;
  tokens?: { prompt: number | null; completion: number | null };
  durationMs?: number | null;
};

export type AnswerProgress =
  | { phase: "auto_decision"; answerType: string | null; reason: string | null }
  | { phase: "multi_stage"; iteration: unknown; totalIterations: unknown; chunksCount: unknown }
  | {
      phase: "multi_stage_done";
      iteration: unknown;
      chunksKept: unknown;
      chunksTotal: unknown;
      queriesGenerated: unknown;
      newResults: unknown;
      finalCount: unknown;
      durationMs: unknown;
    };

/** What an event that concerns nobody calls may be left out. */
export type AnswerStreamCallbacks = {
  onStatus?: (label: string) => void;
  onToken?: (text: string) => void;
  onSources?: (sources: unknown) => void;
  onDone?: (done: AnswerStreamDone) => void;
  onError?: (error: unknown) => void;
  onProgress?: (progress: AnswerProgress) => void;
  onHeartbeat?: () => void;
  onRouter?: (route: { method: string | null; queryType: string | null; probeScore: number | null }) => void;
  onPlan?: (plan: { chapters: unknown[] }) => void;
  /** `index` counts from 0. */
  onChapterHeading?: (heading: { title: string; index: number | null; total: number | null }) => void;
  onPaused?: (pause: { runId: ServerId | null }) => void;
  onAffordance?: (event: AnswerStreamEvent) => void;
  onEditPhase?: (phase: { phase: string; data: AnswerStreamEvent }) => void;
};

type Tell = (event: AnswerStreamEvent, to: AnswerStreamCallbacks) => void;

/**
 * One function serves all four edit types, since the type itself goes on as the phase. The whole
 * event goes with it, because the label for edit_plan also needs its `round`.
 */
const tellEditPhase: Tell = (event, to) => to.onEditPhase?.({ phase: String(event.type), data: event });

/** What is told of each type that leaves the stream open. */
export const ANSWER_EVENTS: Record<string, Tell> = {
  // The stream reader compares this label literally and begins a new pass of the text on it, so
  // the wording must stay the same there, here and in generation_start.
  metadata: (_event, to) => to.onStatus?.("Генерация..."),
  router(event, to) {
    to.onStatus?.("Маршрутизация...");
    to.onRouter?.({
      method: textOf(event.method),
      queryType: textOf(event.query_type),
      probeScore: numberOf(event.probe_score),
    });
  },
  chapter_decision: (event, to) =>
    to.onProgress?.({
      phase: "auto_decision",
      answerType: textOf(event.answer_type),
      reason: textOf(event.reason),
    }),
  chapter_plan: (event, to) => to.onPlan?.({ chapters: Array.isArray(event.chapters) ? event.chapters : [] }),
  // An index of 0 with a total of 5 is shown as chapter 1 of 5. An empty title makes the stream
  // reader skip the heading.
  chapter_start: (event, to) =>
    to.onChapterHeading?.({
      title: textOf(event.title) ?? "",
      index: numberOf(event.index),
      total: numberOf(event.total),
    }),
  piece_start: (event, to) =>
    to.onChapterHeading?.({
      title: textOf(event.heading) ?? textOf(event.section_title) ?? "",
      index: numberOf(event.index),
      total: null,
    }),
  // The id may be a text or a number. Without either the answer still pauses, but with null there
  // is no run to resume.
  paused: (event, to) => to.onPaused?.({ runId: textOf(event.run_id) ?? numberOf(event.run_id) }),
  affordance: (event, to) => to.onAffordance?.(event),
  tool_start: (_event, to) => to.onStatus?.("Поиск источников..."),
  tool_result(event, to) {
    if (event.sources) to.onSources?.(event.sources);
    to.onStatus?.("Анализ...");
  },
  generation_start: (_event, to) => to.onStatus?.("Генерация..."),
  // An empty `text` falls through to `content`, while a token of blanks alone is passed on, as it
  // may separate words.
  content(event, to) {
    const text = textOf(event.text) ?? textOf(event.content);
    if (text) to.onToken?.(text);
  },
  // `||` replaces 0 as well as a missing value, so an event without counters is shown as 1/2.
  multi_stage_start: (event, to) =>
    to.onProgress?.({
      phase: "multi_stage",
      iteration: event.iteration || 1,
      totalIterations: event.total_iterations || 2,
      chunksCount: event.chunks_count,
    }),
  multi_stage_result: (event, to) =>
    to.onProgress?.({
      phase: "multi_stage_done",
      iteration: event.iteration || 1,
      chunksKept: event.chunks_kept,
      chunksTotal: event.chunks_total,
      queriesGenerated: event.queries_generated,
      newResults: event.new_results,
      finalCount: event.final_count,
      durationMs: event.duration_ms,
    }),
  // The stream reader replaces its sources with each call, so an empty list is held back here to
  // keep those found earlier.
  all_citations(event, to) {
    if (Array.isArray(event.citations) && event.citations.length) to.onSources?.(event.citations);
  },
  edit_resolve: tellEditPhase,
  edit_plan: tellEditPhase,
  edit_execute: tellEditPhase,
  edit_result: tellEditPhase,
};

/**
 * Missing numbers become null rather than 0, which lets the stats be left out when none is known.
 */
export function readDone(event: AnswerStreamEvent): AnswerStreamDone {
  return {
    answer: textOf(event.answer) ?? "",
    sources: event.sources || [],
    traceId: textOf(event.trace_id),
    confidence: event.confidence ?? null,
    tagFilterEmpty: event.tag_filter_empty === true,
    tokens: { prompt: numberOf(event.prompt_tokens), completion: numberOf(event.completion_tokens) },
    durationMs: numberOf(event.total_duration_ms),
  };
}

/** Null for an empty text as well. */
function textOf(value: unknown) {
  return typeof value === "string" && value !== "" ? value : null;
}

function numberOf(value: unknown) {
  // Numeric strings are not converted: "3" gives null. A real 0 is kept, which the index of a
  // first chapter relies on.
  return typeof value === "number" ? value : null;
}
