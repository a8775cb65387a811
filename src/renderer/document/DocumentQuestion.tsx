/*
 * Chooses the wording for a confirmation and leaves the answer to the callbacks, which it passes
 * through untouched. The questions about processing are fixed texts, while the one about deletion
 * is put together here because it names the document.
 */
import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import type { ProcessingAction } from "./useDocumentWork.ts";

/**
 * Where the label or the tone is left out, `ConfirmDialog` uses what it has for that case.
 */
type Question = { title: string; text: string; confirmLabel?: string; tone?: "danger" | "accent" };

/**
 * The key type demands a question for each processing action, so a new action without one fails
 * the type check.
 */
const DocumentProcessingActions: Record<ProcessingAction | "cancelProcessing", Question> = {
  reprocess: {
    title: "Полная переобработка?",
    text: "Документ будет распознан и проанализирован заново (OCR + анализ). Это может занять несколько минут — статус виден в разделе «Обработка ИИ».",
    confirmLabel: "Запустить",
    tone: "accent",
  },
  fastReprocess: {
    title: "Быстрая переобработка?",
    text: "Повторный анализ без повторного распознавания текста — быстрее полной переобработки.",
    confirmLabel: "Запустить",
    tone: "accent",
  },
  autoTag: {
    title: "Подобрать теги автоматически?",
    text: "AI подберёт теги по содержимому документа; существующие авто-теги будут заменены.",
    confirmLabel: "Запустить",
    tone: "accent",
  },
  cancelProcessing: {
    title: "Остановить обработку?",
    text: "Сервер прекратит распознавание и анализ документа. Документ останется на месте — обработку можно запустить заново в любой момент.",
    confirmLabel: "Остановить",
  },
};

type Props = {
  about: keyof typeof DocumentProcessingActions | "delete";
  doc: DocumentRow;
  onConfirm: () => void;
  onCancel: () => void;
};

/** Asks before the server starts or ends its work, and before the document is deleted. */
export function DocumentQuestion({ about, doc: { id, title, filename }, ...answers }: Props) {
  // The name falls from title to file name to id: with both empty, document 7 is called «#7». An
  // empty string counts as missing, not just null.
  const question: Question =
    about === "delete"
      ? {
          title: "Удалить документ?",
          text: `«${title || filename || `#${id}`}» будет удалён безвозвратно.`,
        }
      : DocumentProcessingActions[about];
  return <ConfirmDialog {...question} {...answers} />;
}
