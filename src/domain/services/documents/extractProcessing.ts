import type { DocumentProcessingSnapshot } from "../../utils/documentStage.ts";
import type { DocumentPage, ServiceDocument } from "../client/documents.ts";

/** What a page of the server's list tells of the work on its documents. */
export function extractProcessing({ items, processing_status }: DocumentPage): DocumentProcessingSnapshot {
  const failed = items.filter(({ graph_error }) => graph_error);
  return {
    at: Date.now(),
    jobs: processing_status && typeof processing_status === "object" ? processing_status : {},
    gavPending: items.filter(isGavPending).map(({ id }) => id),
    knownIds: items.map(({ id }) => id),
    graphErrors: Object.fromEntries(failed.map(({ id, graph_error }) => [id, String(graph_error)])),
  };
}

/** Indexed, but not yet studied by the assistant. */
export function isGavPending({ has_embedding, graph_indexed, gav_indexed_at }: ServiceDocument) {
  return Boolean(has_embedding && graph_indexed && !gav_indexed_at);
}
