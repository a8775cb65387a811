/*
 * Lets the user change the title, description and text of a document and sends the edit to the
 * server. The typed values are kept as a draft under the document's id. On saving they are brought
 * into the row's form, checked, sent, and only then is the draft dropped and the screen told.
 */
import type { ReactNode } from "react";
import type { DocumentRow } from "../../domain/repositories/DocumentRepository.ts";
import { Field, TextArea } from "../kit/controls/Field.tsx";
import { FormModal } from "../kit/FormModal.tsx";
import { useKeptFields } from "../kit/hooks/useKeptFields.ts";
import { useRowEdit } from "../kit/hooks/useRowEdit.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { useModalDrag } from "../kit/useModalDrag.ts";
import { callDomain } from "../lib/desktopBridge.ts";

type Props = {
  /** As it was when the form was opened. */
  doc: DocumentRow;
  onClose: () => void;
  onSaved: () => void;
  /** Leads to the pages of a PDF. */
  pagesNode: ReactNode;
};

const LONGEST_TITLE = 500;

/**
 * Used on the row and on the typed values alike, so both compare in one form: a null description
 * is "" in the field and becomes null again. A description of blanks becomes null too, but the
 * content isn't trimmed, so its blanks stay.
 */
const fieldsOf = ({
  title,
  description,
  content,
}: Pick<DocumentRow, "title" | "description" | "content">) => ({
  title: title.trim(),
  description: description?.trim() || null,
  content: content || null,
});

/** Changes what a document says of itself, and its text. */
export function DocumentEditModal({ doc, onClose, onSaved, pagesNode }: Props) {
  const drag = useModalDrag();
  const { values, field, draft } = useKeptFields(`document:${doc.id}`, {
    title: doc.title,
    description: doc.description ?? "",
    content: doc.content ?? "",
  });

  // Gets the row as it was at opening, the state that the edit is measured against.
  const save = useRowEdit(doc, fieldsOf);
  const form = useSubmit(async () => {
    const fields = fieldsOf(values);
    // A title of blanks is already "" here, so it is refused before any request.
    if (!fields.title) throw new Error("Введите заголовок");
    await save(fields, (edit) => callDomain("docs.update", { id: doc.id, ...edit }));
    // Comes after the request on purpose: if that fails, this line isn't reached and what was
    // typed is kept.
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
