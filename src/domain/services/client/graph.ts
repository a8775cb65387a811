/*
 * Sends questions to the assistant, controls their runs and reads the trace and the graph, all
 * through the one request function handed in. A question either waits for its answer in querySync
 * or becomes a job through createQueuedQuery, which returns only the job's id. Cancelling and
 * resuming go through logged, which records the call and its outcome and leaves the result
 * unchanged. The two kinds of question build their bodies separately and treat unset options
 * differently.
 */
import { errorMessage } from "../../utils/errorMessage.ts";
import type { Request } from "./groupRequests.ts";
import { path } from "./paths.ts";

type Id = number | string;

export type BlockingAnswer = {
  answer: string;
  sources: unknown;
  confidence: number | null;
  query: string;
  trace_id: string | null;
};

/** Its answer is read from the event stream of the job. */
export type QueuedJob = { job_id: string };

type Question = {
  query: string;
  mode?: string;
  dialogId?: Id | null;
  maxHistory?: number;
  multiStage?: number;
  tagIds?: number[] | null;
  tagMatchMode?: string;
};

/**
 * Setting any one of these five fields makes queuedBody send them all.
 */
type QueuedQuestion = Question & {
  splitSubtasks?: boolean;
  maxChapters?: number | null;
  analyzeDocIds?: number[] | null;
  modifyDocIds?: number[] | null;
  retrievalGranularity?: string | null;
};

const LOGGED_LENGTH = 200;

/** Questions to the assistant, and a look into the knowledge graph behind it. */
export function graphCalls(request: Request) {
  return {
    /** Waits for the whole answer; the way out when its stream cannot be read. */
    querySync: (question: Question) => {
      const { query, mode = "agent_pattern", dialogId, maxHistory = 10 } = question;
      // These defaults replace undefined only; a null tagIds is sent as null.
      const { multiStage = 1, tagIds = [], tagMatchMode = "any" } = question;
      // A null dialogId becomes undefined, so the key is left out and the question belongs to no
      // dialog.
      const common = { dialog_id: dialogId ?? undefined, max_history_messages: maxHistory };
      // The address alone says that this is direct mode; mode, multi_stage and the tag fields are
      // not sent, even if the caller set them.
      if (mode === "direct") {
        const body = { query, ...common };
        return request<BlockingAnswer>("POST", "/api/v1/graph/query/direct", { body });
      }
      const tags = { tag_ids: tagIds, tag_match_mode: tagMatchMode };
      // multi_stage and the tag fields are always written out here, whereas queuedBody leaves them
      // out when unset.
      const body = { query, mode, ...common, multi_stage: multiStage, ...tags };
      return request<BlockingAnswer>("POST", "/api/v1/graph/query", { body });
    },

    createQueuedQuery: (question: QueuedQuestion) =>
      request<QueuedJob>("POST", "/api/v1/graph/query/queued", { body: queuedBody(question) }),

    cancelQueuedQuery: (jobId: Id) =>
      logged(`cancelQueuedQuery jobId=${jobId}`, "cancel", () =>
        request<unknown>("POST", path`/api/v1/graph/query/cancel/${jobId}`),
      ),

    /** Answers a new job for the rest of a paused run. */
    resumeQueuedRun: (runId: Id) =>
      logged(`resumeQueuedRun runId=${runId}`, "resume", () =>
        request<QueuedJob>("POST", path`/api/v1/graph/query/resume/${runId}`),
      ),

    cancelQueuedRun: (runId: Id) =>
      logged(`cancelQueuedRun runId=${runId}`, "cancelRun", () =>
        request<unknown>("POST", path`/api/v1/graph/query/run/${runId}/cancel`),
      ),

    getTrace: (traceId: Id) => request<unknown>("GET", path`/api/v1/graph/trace/${traceId}`),

    getGraphTools: () => request<unknown>("GET", "/api/v1/graph/tools"),

    /** `error` is set when the graph is unavailable. */
    getGraphStats: () =>
      request<{ nodes: number; edges: number; error?: string | null }>("GET", "/api/v1/graph/stats"),

    graphSearch: ({ query, tool = "hybrid_search" }: { query: string; tool?: string }) =>
      request<unknown>("POST", "/api/v1/graph/search", { body: { query, tool } }),

    getDocumentChunks: (documentId: Id) =>
      request<{ document_id: number; chunks_count: number; chunks: unknown[] }>(
        "GET",
        path`/api/v1/graph/documents/${documentId}/chunks`,
      ),
  };
}

/**
 * Options left undefined vanish from the JSON, so { query: "?" } is sent as query, mode and
 * max_history_messages 10 only.
 */
function queuedBody(question: QueuedQuestion) {
  const {
    query,
    mode = "agent_pattern",
    dialogId,
    maxHistory = 10,
    multiStage,
    tagIds,
    tagMatchMode,
  } = question;
  const { splitSubtasks, maxChapters, analyzeDocIds, modifyDocIds, retrievalGranularity } = question;
  // Null counts as set here; only undefined does not. With maxChapters 5 alone the group becomes
  // false, 5, [], [] and "off". If another field triggers it, an undefined maxChapters becomes 10,
  // while null stays null.
  const split = [splitSubtasks, maxChapters, analyzeDocIds, modifyDocIds, retrievalGranularity];
  return {
    query,
    mode,
    max_history_messages: maxHistory,
    multi_stage: multiStage,
    tag_ids: tagIds,
    tag_match_mode: tagMatchMode,
    dialog_id: dialogId ?? undefined,
    // The server takes these five together or not at all.
    ...(split.some((value) => value !== undefined) && {
      split_subtasks: Boolean(splitSubtasks),
      max_chapters: maxChapters === undefined ? 10 : maxChapters,
      analyze_doc_ids: analyzeDocIds ?? [],
      modify_doc_ids: modifyDocIds ?? [],
      retrieval_granularity: retrievalGranularity || "off",
    }),
  };
}

/** Stopping and resuming runs is rare and hard to see through afterwards, so the log keeps both ends. */
async function logged<Answer>(call: string, name: string, send: () => Promise<Answer>) {
  // Written before sending, so a call that never gets an answer still shows in the log.
  console.log(`[SavrionClient] ${call}`);
  try {
    const answer = await send();
    // Cut to 200 characters to keep a long answer from filling the log; the caller gets it whole.
    console.log(`[SavrionClient] ${name} response:`, JSON.stringify(answer).slice(0, LOGGED_LENGTH));
    return answer;
  } catch (error) {
    console.warn(`[SavrionClient] ${name} FAILED:`, errorMessage(error));
    // Logging does not handle the failure; the caller still receives the same error.
    throw error;
  }
}
