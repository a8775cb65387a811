import { type KeyboardEvent, useCallback, useRef, useState } from "react";
import type { ArticleFields, ArticleRow } from "../../domain/repositories/ArticleRepository.ts";
import { Field, Setting, TextArea, TextInput } from "../kit/controls/Field.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { FormModal } from "../kit/FormModal.tsx";
import { useKeptFields } from "../kit/hooks/useKeptFields.ts";
import { useRowEdit } from "../kit/hooks/useRowEdit.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { TagsField } from "../tags/TagsField.tsx";
import { ArticleAccessOptions, ArticleStatusOptions } from "./articleOptions.ts";

type Props = {
  /** Null for a new one. */
  article: ArticleRow | null;
  onClose: () => void;
  onSaved: () => void;
};

const fieldsOf = ({ title, description, status, access_level }: ArticleFields): ArticleFields => ({
  title: title.trim(),
  description: description?.trim() || null,
  status,
  access_level,
});

export function ArticleEditModal({ article, onClose, onSaved }: Props) {
  const id = article?.id ?? null;
  const { values, field, draft } = useKeptFields(`article:${id ?? "new"}`, {
    title: article?.title ?? "",
    description: article?.description ?? "",
  });
  const [status, setStatus] = useState(article?.status ?? "draft");
  const [access, setAccess] = useState(article?.access_level ?? "link");
  const [tagIds, setTagIds] = useState<number[] | null>(null);
  const readTags = useCallback(
    async () => (id === null ? [] : (await callDomain("articles.get", { id })).tags),
    [id],
  );
  const text = useRef<HTMLTextAreaElement>(null);
  function leadIntoText(event: KeyboardEvent) {
    if (event.key !== "Enter") return;
    // It would save an article that has only a title.
    event.preventDefault();
    text.current?.focus();
  }
  const save = useRowEdit(article, fieldsOf);
  const form = useSubmit(async () => {
    const fields = fieldsOf({ ...values, status, access_level: access });
    if (!fields.title) throw new Error("Введите заголовок");
    await save(fields, (edit) => callDomain("articles.save", { id, ...edit, tagIds }));
    draft.forget();
    onSaved();
  });

  return (
    <FormModal
      {...form}
      title={article ? "Изменить статью" : "Новая статья"}
      submitLabel={article ? "Сохранить" : "Создать"}
      width={680}
      draft={draft}
      onClose={onClose}
    >
      <Field label="Заголовок *">
        <TextInput
          {...field("title")}
          autoFocus={!article}
          placeholder="О чём статья"
          maxLength={255}
          onKeyDown={article ? undefined : leadIntoText}
        />
      </Field>
      <Field label="Содержание">
        <TextArea {...field("description")} ref={text} rows={6} placeholder="Текст статьи" />
      </Field>
      <Setting label="Статус">
        <Segments options={ArticleStatusOptions} value={status} onChange={setStatus} />
      </Setting>
      <Setting label="Доступ">
        <Segments options={ArticleAccessOptions} value={access} onChange={setAccess} />
      </Setting>
      <TagsField
        label="Теги"
        none="Нет тегов. Создайте их в разделе «Теги»."
        readChosen={readTags}
        value={tagIds}
        onChange={setTagIds}
      />
    </FormModal>
  );
}
