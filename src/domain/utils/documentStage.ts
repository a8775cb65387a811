/** What a row tells of the server's work on its document. */
type DocumentState = {
  server_id: number | null;
  graph_indexed: 0 | 1 | boolean;
  has_embedding: 0 | 1 | boolean;
  updated_at: string | null;
};

export type DocumentStatus = "ready" | "processing" | "stopped" | "error" | "unknown";

export type DocumentStageInfo = {
  stage: "local" | "pending" | "processing" | "gav" | "partial" | "error" | "ready" | "unknown";
  label: string;
  /** What the server says of a failure. */
  detail?: string;
};

export type ProcessingJob = { status: string };

/** The server's work on documents as its list last told of it. All ids are those of the server. */
export type DocumentProcessingSnapshot = {
  /** In milliseconds; 0 before the first list. */
  at: number;
  /** Only documents that have some. */
  jobs: Record<string, ProcessingJob[]> | null;
  /** Those which the assistant is still studying. */
  gavPending: number[];
  /** The documents that the list told of. Of any other nothing is known, not even that it has no jobs. */
  knownIds?: number[];
  graphErrors: Record<string, string>;
};

/** While a document of a list is in one of these, the list is worth asking for again. */
export const PollingDocumentStages: readonly DocumentStageInfo["stage"][] = ["processing", "gav"];

/** The server begins soon after a change, so one that is older than this and has come to nothing has failed. */
const PROCESSING_MS = 10 * 60 * 1000;

/** For a document of which nothing but its row is known. */
export function documentStatusFromRow(
  row: DocumentState | null | undefined,
): Exclude<DocumentStatus, "stopped"> {
  if (!row?.server_id) return "unknown";
  if (row.graph_indexed) return "ready";
  const isOld = Date.now() - Date.parse(row.updated_at ?? "") >= PROCESSING_MS;
  if (!isOld) return "processing";
  return row.has_embedding ? "unknown" : "error";
}

export function documentStageFromList(
  row: DocumentState | null | undefined,
  snapshot: DocumentProcessingSnapshot | null | undefined,
): DocumentStageInfo {
  const id = row?.server_id;
  if (!snapshot || !id) return documentProcessingStage(row);
  const jobs = snapshot.knownIds?.includes(id) ? (snapshot.jobs?.[id] ?? []) : null;
  return documentProcessingStage(row, jobs, snapshot.gavPending, snapshot.graphErrors[id]);
}

/** How many documents of the group the server is working on, as far as its list told. */
export function countBusyDocuments(snapshot: DocumentProcessingSnapshot | null | undefined) {
  if (!snapshot) return 0;
  const isBusy = ({ status }: ProcessingJob) => status === "running" || status === "pending";
  const withJobs = Object.entries(snapshot.jobs ?? {}).filter(([, jobs]) => jobs.some(isBusy));
  return new Set([...withJobs.map(([id]) => Number(id)), ...snapshot.gavPending]).size;
}

/** Without `jobs`, which an idle document has too, only the row can tell. */
export function documentProcessingStage(
  row: DocumentState | null | undefined,
  jobs?: ProcessingJob[] | null,
  gavPending?: number[] | null,
  graphError?: string | null,
): DocumentStageInfo {
  if (!row) return { stage: "local", label: "—" };
  if (!row.server_id) return { stage: "local", label: "Ещё не на сервере" };
  if (!jobs) return STAGES_OF_ROWS[documentStatusFromRow(row)];

  const has = (wanted: string) => jobs.some(({ status }) => status === wanted);
  if (has("running")) return { stage: "processing", label: "Анализируем документ…" };
  if (has("pending")) return { stage: "processing", label: "В очереди на обработку" };
  if (has("failed")) return { stage: "error", label: "Ошибка обработки" };
  if (row.graph_indexed && row.has_embedding) {
    const isStudied = !gavPending?.includes(row.server_id);
    return isStudied ? { stage: "ready", label: "Готов" } : { stage: "gav", label: "ИИ изучает документ" };
  }
  if (!row.graph_indexed && !row.has_embedding) return { stage: "pending", label: "Ожидает обработки" };
  if (graphError) return { stage: "error", label: "Ошибка обработки", detail: graphError };
  return { stage: "partial", label: "Частично обработан" };
}

const STAGES_OF_ROWS = {
  ready: { stage: "ready", label: "Готов" },
  processing: { stage: "processing", label: "Обрабатывается…" },
  error: { stage: "error", label: "Ошибка" },
  unknown: { stage: "unknown", label: "—" },
} as const;
