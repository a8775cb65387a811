import { humanizeError } from "../../domain/utils/humanizeError.ts";

const AREA_LABELS: Record<string, string> = {
  tags: "Теги",
  articles: "Статьи",
  conferences: "Видеоконференции",
  dialogs: "Диалоги",
  documents: "Документы",
  cycle: "Цикл",
};

/** Translates the joined failures of a sync, each with the name of its area. What is not known stays as it is. */
export function humanizeSyncError(error: string | null | undefined) {
  if (!error) return error;
  return error.split("; ").map(humanizePart).join("; ");
}

function humanizePart(part: string) {
  const [, area = "", message = ""] = /^([a-z]+): (.+)$/s.exec(part) ?? [];
  const humanized = humanizeError(message);
  return humanized === message ? humanizeError(part) : `${AREA_LABELS[area] ?? area}: ${humanized}`;
}
