/*
 * Turns a document's status into a badge with a fixed tone and label.
 */
import type { DocumentStatus } from "../../domain/utils/documentStage.ts";
import { Badge } from "../kit/controls/Badge.tsx";

const DocumentStatusStyles = {
  ready: { tone: "success", label: "✓ Готов" },
  processing: { tone: "warning", label: "⟳ Обрабатывается" },
  stopped: { tone: "muted", label: "■ Обработка остановлена" },
  error: { tone: "danger", label: "✕ Ошибка" },
  unknown: { tone: "muted", label: "? Неизвестно" },
} as const;

/** How far the server has come with a document. */
export function DocumentStatusBadge({ status }: { status: DocumentStatus }) {
  // Each status needs an entry in the table, "unknown" included; without one this destructuring
  // would throw.
  const { tone, label } = DocumentStatusStyles[status];
  return <Badge tone={tone}>{label}</Badge>;
}
