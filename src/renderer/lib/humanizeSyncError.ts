import { failureText } from "../../domain/utils/humanizeError.ts";

const SyncAreaLabels: Record<string, string> = {
  tags: "Теги",
  articles: "Статьи",
  conferences: "Видеоконференции",
  dialogs: "Диалоги",
  documents: "Документы",
  cycle: "Цикл",
};

/**
 * Translates the joined failures of a sync, each with the name of its area. Without a connection they all say the same,
 * so that is said once.
 */
export function humanizeSyncError(error: string | null | undefined) {
  if (!error) return error;
  // The messages may have semicolons of their own.
  const parts = error.split(/; (?=[a-z]+(?:-push)?: )/).map(humanizePart);
  const failures = Map.groupBy(parts, ({ text }) => text);
  return Array.from(failures, ([text, alike]) => {
    const areas = alike.flatMap(({ area }) => area ?? []);
    return areas.length ? `${areas.join(", ")}: ${text}` : text;
  }).join("; ");
}

function humanizePart(part: string) {
  const [, area, isPush, message = ""] = /^([a-z]+)(-push)?: (.+)$/s.exec(part) ?? [];
  if (!area) return { text: failureText(part) };
  return {
    area: `${SyncAreaLabels[area] ?? area}${isPush ? " (отправка)" : ""}`,
    text: failureText(message),
  };
}
