import type { GraphMode, TagMatchMode } from "../../utils/chat.ts";
import { groupAddress } from "../client/CallConnections.ts";
import { path } from "../client/paths.ts";
import type { SavrionClient } from "../client/SavrionClient.ts";
import { currentWindowGroup } from "../groups/WindowGroupContext.ts";
import { AnswerStreamHandle } from "./AnswerStreamHandle.ts";
import type { AnswerStreamCallbacks } from "./answerEvents.ts";

type Client = Pick<SavrionClient, "serverAddress" | "activeSessionCookie" | "querySync">;

type Question = {
  query: string;
  useGraphRag?: boolean;
  graphMode?: GraphMode;
  dialogId?: number | null;
  maxHistory?: number;
  multiStage?: number;
  /** Server ids. */
  tagIds?: number[];
  tagMatchMode?: TagMatchMode;
  useFallback?: boolean;
};

/** Reads answers of the assistant as they are written, from the server of the calling group. */
export class GraphRagClient {
  readonly #client: Client;

  constructor(client: Client) {
    this.#client = client;
  }

  /** The answer to a question that waits in the server's queue. */
  streamQueuedJob(jobId: number | string, callbacks: AnswerStreamCallbacks) {
    const findRequest = () => this.#find(path`/api/v1/graph/query/stream/${jobId}`);
    return new AnswerStreamHandle({ findRequest }, callbacks);
  }

  /** Asks without a queue. When the stream fails the question is asked once more, for the whole answer at once. */
  query(question: Question, callbacks: AnswerStreamCallbacks) {
    const { query, useGraphRag = true, graphMode = "hybrid", dialogId = null } = question;
    const { maxHistory = 10, multiStage = 1, tagIds = [], tagMatchMode = "any" } = question;
    const common = { query, max_history_messages: maxHistory, dialog_id: dialogId ?? undefined };
    const search = { multi_stage: multiStage, tag_ids: tagIds, tag_match_mode: tagMatchMode };
    const body = useGraphRag ? { ...common, mode: "graph_rag", graph_mode: graphMode, ...search } : common;
    const address = useGraphRag ? "/api/v1/graph/query/stream" : "/api/v1/graph/query/direct/stream";

    const fallBack = async () => {
      const mode = useGraphRag ? "graph_rag" : "direct";
      const options = { mode, dialogId, maxHistory, multiStage, tagIds, tagMatchMode };
      const { answer, sources, trace_id, confidence } = await this.#client.querySync({ query, ...options });
      return { answer: answer || "", sources: sources || [], traceId: trace_id || null, confidence };
    };
    return new AnswerStreamHandle(
      {
        findRequest: () => this.#find(address),
        body,
        fallBack: question.useFallback === false ? undefined : fallBack,
      },
      callbacks,
    );
  }

  /** With the session as it is stored: a refused one is an error of the stream, and nobody signs in for it. */
  async #find(address: string) {
    const group = currentWindowGroup();
    const [baseUrl, cookie] = group
      ? await Promise.all([this.#client.serverAddress(), this.#client.activeSessionCookie()])
      : [];
    if (!group || !baseUrl || !cookie) throw new Error("No active group or session cookie");
    return { address: groupAddress(baseUrl, group) + address, headers: { Cookie: cookie } };
  }
}
