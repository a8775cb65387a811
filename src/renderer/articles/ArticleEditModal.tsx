import { type KeyboardEvent, useCallback, useRef } from "react";
import type { ArticleFields, ArticleRow } from "../../domain/repositories/ArticleRepository.ts";
import { Field, Setting, TextArea, TextInput } from "../kit/controls/Field.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { FormModal } from "../kit/FormModal.tsx";
import { useKeptChoices } from "../kit/hooks/useKeptChoices.ts";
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

type Choices = Pick<ArticleFields, "status" | "access_level"> & { tagIds: number[] | null };

const keepAll = (choices: Choices) => choices;

export function ArticleEditModal({ article, onClose, onSaved }: Props) {
  const id = article?.id ?? null;
  const { values, field, draft } = useKeptFields(`article:${id ?? "new"}`, {
    title: article?.title ?? "",
    description: article?.description ?? "",
  });
  const initial: Choices = {
    status: article?.status ?? "draft",
    access_level: article?.access_level ?? "link",
    tagIds: null,
  };
  const [{ tagIds, ...choices }, choose] = useKeptChoices(draft, initial, article ? undefined : keepAll);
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
    const fields = fieldsOf({ ...values, ...choices });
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
        <Segments
          options={ArticleStatusOptions}
          value={choices.status}
          onChange={(status) => choose({ status })}
        />
      </Setting>
      <Setting label="Доступ">
        <Segments
          options={ArticleAccessOptions}
          value={choices.access_level}
          onChange={(access_level) => choose({ access_level })}
        />
      </Setting>
      <TagsField
        label="Теги"
        none="Нет тегов. Создайте их в разделе «Теги»."
        readChosen={readTags}
        value={tagIds}
        onChange={(tagIds) => choose({ tagIds })}
      />
    </FormModal>
  );
}
