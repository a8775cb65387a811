/*
 * Shows the form that creates a tag or edits an existing one, with its name, description and
 * parent tags. The text fields go through kept fields and are normalised on submit, while the
 * parents are held apart and sent beside them. A successful save drops the draft and then tells
 * the owner.
 */
import { useCallback, useState } from "react";
import type { TagRow } from "../../domain/repositories/TagRepository.ts";
import { Field, TextArea, TextInput } from "../kit/controls/Field.tsx";
import { FormModal } from "../kit/FormModal.tsx";
import { useKeptFields } from "../kit/hooks/useKeptFields.ts";
import { useRowEdit } from "../kit/hooks/useRowEdit.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { TagsField } from "./TagsField.tsx";

type Props = {
  /** Null for a new one. */
  tag: TagRow | null;
  onClose: () => void;
  onSaved: () => void;
};

/**
 * Brings a stored row and typed values to one form: a description of blanks becomes null.
 */
const fieldsOf = ({ name, description }: Pick<TagRow, "name" | "description">) => ({
  name: name.trim(),
  description: description?.trim() || null,
});

export function TagEditModal({ tag, onClose, onSaved }: Props) {
  const id = tag?.id;
  const { values, field, draft } = useKeptFields(`tag:${id ?? "new"}`, {
    name: tag?.name ?? "",
    description: tag?.description ?? "",
  });
  // Stays null until the user ticks something, which tells the save to leave the parents as they
  // are.
  const [parentIds, setParentIds] = useState<number[] | null>(null);
  // TagsField reads again whenever this function changes, so it is memoised by id. A new tag has
  // no parents to ask for.
  const readParents = useCallback(
    async () => (id === undefined ? [] : callDomain("tags.parents", { id })),
    [id],
  );
  const save = useRowEdit(tag, fieldsOf);
  const form = useSubmit(async () => {
    const fields = fieldsOf(values);
    if (!fields.name) throw new Error("Введите название тега");
    await save(fields, ({ fields, seen }) => callDomain("tags.save", { id, ...fields, seen, parentIds }));
    // Reached only when the save did not throw, so a failed save does not discard the draft.
    draft.forget();
    onSaved();
  });

  return (
    <FormModal
      {...form}
      title={tag ? "Изменить тег" : "Новый тег"}
      submitLabel={tag ? "Сохранить" : "Создать"}
      width={520}
      draft={draft}
      onClose={onClose}
    >
      <Field label="Название *">
        <TextInput {...field("name")} autoFocus={!tag} placeholder="Название тега" maxLength={100} />
      </Field>
      <Field label="Описание">
        <TextArea {...field("description")} rows={3} placeholder="Что этот тег означает" />
      </Field>
      <TagsField
        label="Родительские теги"
        none="Нет других тегов для выбора"
        hints
        except={id}
        readChosen={readParents}
        value={parentIds}
        onChange={setParentIds}
      />
    </FormModal>
  );
}
