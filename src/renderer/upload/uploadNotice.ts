import type { UploadResult } from "../../domain/services/documents/DirectUploads.ts";
import { pluralRu } from "../../domain/utils/pluralRu.ts";

/** How an upload went, as far as it went well; null when nothing did. */
export function uploadNotice(results: UploadResult[]) {
  const underWay = results.filter(({ ok }) => ok);
  const queued = underWay.filter((result) => "queued" in result).length;
  const uploaded = underWay.length - queued;
  const notes = [
    uploaded > 0 &&
      `Загружено: ${uploaded} ${pluralRu(uploaded, "документ", "документов", "документов")}. ИИ обрабатывает их в фоне.`,
    queued > 0 && `Отправятся при появлении сети: ${queued}.`,
  ];
  return notes.filter(Boolean).join(" ") || null;
}
