import type { DocumentProcessingSnapshot } from "../../utils/documentStage.ts";
import type { DocumentPage, ServiceDocument } from "../client/documents.ts";

type Listed = Omit<ServiceDocument, "content">;

/** What the server's list tells of the work on its documents. */
export function extractProcessing(
  items: Listed[],
  jobs: NonNullable<DocumentPage["processing_status"]>,
): DocumentProcessingSnapshot {
  const failed = items.filter(({ graph_error }) => graph_error);
  return {
    at: Date.now(),
    jobs,
    gavPending: items.filter(isGavPending).map(({ id }) => id),
    knownIds: items.map(({ id }) => id),
    graphErrors: Object.fromEntries(failed.map(({ id, graph_error }) => [id, String(graph_error)])),
  };
}

/** Indexed, but not yet studied by the assistant. */
export function isGavPending({ has_embedding, graph_indexed, gav_indexed_at }: Listed) {
  return Boolean(has_embedding && graph_indexed && !gav_indexed_at);
}
