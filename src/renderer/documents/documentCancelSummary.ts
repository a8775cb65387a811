import type { CancelReport } from "../../domain/services/client/documents.ts";

/** What came of stopping the server's work on documents. */
export function documentCancelSummary({ jobs_cancelled: jobs, queue_items_cancelled: queued }: CancelReport) {
  if (!jobs && !queued) return "Активной обработки не было — останавливать нечего";
  return `Обработка остановлена — снято задач: ${jobs || 0}${queued ? `, из очереди: ${queued}` : ""}`;
}
