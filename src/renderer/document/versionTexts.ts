import type { DocumentVersion } from "../../domain/services/client/versions.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";

const EDIT_ROUND = "after_edit_round_";

const UndoSkipReasonLabels = new Map([
  ["not_chainable", "правки этого раунда нельзя убрать по отдельности"],
  ["no_applied_pairs", "в этом раунде нет применённых правок"],
  ["chain_diverged", "история версий разошлась"],
  ["base_missing", "исходный файл раунда недоступен"],
  ["after_undo", "правки уже убраны"],
  ["chain_gap", "в истории версий пропуск"],
  ["already_undone", "правки уже убраны"],
]);

/** How a version came to be. The service names its reasons by codes; a new one is shown as it is. */
export function versionReasonLabel(
  { reason, detail }: Pick<DocumentVersion, "reason" | "detail">,
  filename: string | null,
) {
  if (reason.startsWith(EDIT_ROUND)) {
    return `После раунда правки ${detail?.round ?? reason.slice(EDIT_ROUND.length)}`;
  }
  const isTextFile = /\.(txt|md)$/i.test(filename ?? "");
  switch (reason) {
    case "upload_original":
      return "Загрузка оригинала";
    case "before_edit":
      return "Перед ИИ-правкой";
    case "before_reupload":
      return isTextFile ? "Перед правкой текста в файле" : "Перед заменой файла";
    case "after_reupload":
      return isTextFile ? "После правки текста в файле" : "Замена файла";
    case "before_restore":
      return "Перед восстановлением";
    case "after_restore":
      return `Восстановлено из v${detail?.restored_to_version ?? "—"}`;
    case "after_undo":
      return "После отмены правок";
    default:
      return reason || "—";
  }
}

export function versionActorLabel({ actor, actor_kind }: Pick<DocumentVersion, "actor" | "actor_kind">) {
  return actor_kind === "ai" ? "ИИ" : actor?.name?.trim() || "—";
}

export function undoSkipReasonLabel(reason: string) {
  return UndoSkipReasonLabels.get(reason) ?? "правки этой версии нельзя убрать";
}

/** Whether the edits of a round can be taken back one by one; null for a version that is no such round. */
export function versionUndoHint({ reason, undoable, undo_block_reason }: DocumentVersion) {
  if (!reason.startsWith("after_edit_round")) return null;
  if (undoable) return { isUndoable: true, text: "Правки ИИ можно убрать в сравнении версий" };
  if (!undo_block_reason) return null;
  return { isUndoable: false, text: `Убрать правки нельзя: ${undoSkipReasonLabel(undo_block_reason)}` };
}

/** Why a version could not be brought back, deleted or rid of edits. */
export function versionActionErrorText(error: unknown) {
  // The sentence for the user no longer tells the status.
  const original = error instanceof Error && error.cause ? errorMessage(error.cause) : "";
  if (/^Client 409[: ]/.test(original)) {
    return "Документ ещё обрабатывается — подождите немного и попробуйте снова";
  }
  if (original.includes("Нельзя удалить версию текущего состояния")) {
    return "Эта версия совпадает по содержанию с текущей — удалить её нельзя";
  }
  return errorMessage(error) || "Не удалось выполнить действие";
}
