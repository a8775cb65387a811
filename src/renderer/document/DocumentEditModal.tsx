import type { ReactNode } from "react";
import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";
import { Field, TextArea } from "../kit/controls/Field.tsx";
import { FormModal } from "../kit/FormModal.tsx";
import { useKeptFields } from "../kit/hooks/useKeptFields.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { useModalDrag } from "../kit/useModalDrag.ts";
import { callDomain, watchGroup } from "../lib/desktopBridge.ts";

type Props = {
  /** As it was when the form was opened. */
  doc: DocumentRow;
  onClose: () => void;
  onSaved: () => void;
  /** Leads to the pages of a PDF. */
  pagesNode: ReactNode;
};

const LONGEST_TITLE = 500;

/** Changes what a document says of itself, and its text. */
export function DocumentEditModal({ doc, onClose, onSaved, pagesNode }: Props) {
  const drag = useModalDrag();
  const { values, field, draft } = useKeptFields(`document:${doc.id}`, {
    title: doc.title,
    description: doc.description ?? "",
    content: doc.content ?? "",
  });

  const isTouched = (name: keyof typeof values) => values[name] !== (doc[name] ?? "");

  const form = useSubmit(async () => {
    const title = values.title.trim();
    if (!title) throw new Error("Введите заголовок");
    const isSameGroup = watchGroup();
    // Others may have changed what was left alone here: it is sent as it is by now.
    const { doc: newest } = await callDomain("docs.get", { id: doc.id });
    if (!isSameGroup()) throw new Error("Открыта другая группа — документ не сохранён");
    if (!newest) throw new Error("Документ не найден");
    const typed = { title, description: values.description.trim() || null, content: values.content || null };
    await callDomain("docs.update", {
      id: doc.id,
      fields: {
        title: isTouched("title") ? typed.title : newest.title,
        description: isTouched("description") ? typed.description : newest.description,
        content: isTouched("content") ? typed.content : newest.content,
      },
    });
    draft.forget();
    onSaved();
  });

  return (
    <FormModal
      {...form}
      title="Изменить документ"
      submitLabel="Сохранить"
      busyLabel="Сохранение…"
      width={640}
      grows={false}
      drag={drag}
      draft={draft}
      onClose={onClose}
    >
      <Field label="Заголовок *">
        <TextArea {...field("title")} rows={2} maxLength={LONGEST_TITLE} placeholder="Название документа" />
      </Field>
      <Field label="Описание">
        <TextArea {...field("description")} rows={3} placeholder="Краткое описание" />
      </Field>
      <Field label="Содержание">
        <TextArea {...field("content")} rows={10} placeholder="Текст документа (после OCR)" />
      </Field>
      {pagesNode}
      <p className="note">
        Внимание: очищенное содержание уйдёт как null. Сервер обновит только изменённые поля.
      </p>
    </FormModal>
  );
}
