/*
 * Shows the form for a new or existing article and saves it through the domain. Texts and choices
 * live in two kept states that share one draft; together they make up the fields to save. An
 * existing article is asked for again when the form opens, and the newer row replaces the shown
 * one only while nothing in its fields has been changed. After a successful save the draft is
 * dropped and the caller is told.
 */
import { useCallback, useEffect, useEffectEvent, useState } from "react";
import type { ArticleFields, ArticleRow } from "../../domain/repositories/ArticleRepository.ts";
import { Field, Setting, TextArea, TextInput } from "../kit/controls/Field.tsx";
import { Segments } from "../kit/controls/Segments.tsx";
import { FormModal } from "../kit/FormModal.tsx";
import { useKeptChoices } from "../kit/hooks/useKeptChoices.ts";
import { useKeptFields } from "../kit/hooks/useKeptFields.ts";
import { changedFields, useRowEdit } from "../kit/hooks/useRowEdit.ts";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { leadOn } from "../kit/leadOn.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { TagsField } from "../tags/TagsField.tsx";
import { ArticleAccessOptions, ArticleStatusOptions } from "./articleOptions.ts";

type Props = {
  /** Null for a new one. */
  article: ArticleRow | null;
  onClose: () => void;
  onSaved: () => void;
};

/**
 * The form as it is stored: "  Title " becomes "Title", and a description of nothing but spaces
 * becomes null.
 */
const fieldsOf = ({ title, description, status, access_level }: ArticleFields): ArticleFields => ({
  title: title.trim(),
  description: description?.trim() || null,
  status,
  access_level,
});

/**
 * tagIds stays null until tags are chosen here, which differs from an empty list, the choice of no
 * tags.
 */
type Choices = Pick<ArticleFields, "status" | "access_level"> & { tagIds: number[] | null };

const NEW_ARTICLE: ArticleFields = { title: "", description: null, status: "draft", access_level: "link" };

const textsOf = ({ title, description }: ArticleFields) => ({ title, description: description ?? "" });

const choicesOf = ({ status, access_level }: ArticleFields): Choices => ({
  status,
  access_level,
  tagIds: null,
});

const keepAll = (choices: Choices) => choices;

export function ArticleEditModal({ article: listed, onClose, onSaved }: Props) {
  // The prop is just the starting value; a later one is ignored while the form stays open, so
  // another article needs a new mount.
  const [article, setArticle] = useState(listed);
  const id = article?.id ?? null;
  const shown = article ?? NEW_ARTICLE;
  // Each article has a key of its own, such as "article:7"; new ones share "article:new".
  const { values, field, renew, draft } = useKeptFields(`article:${id ?? "new"}`, textsOf(shown));
  const [choices, choose] = useKeptChoices(draft, choicesOf(shown), article ? undefined : keepAll);
  const fields = fieldsOf({ ...values, ...choices });

  // An effect event sees the values at the time the answer arrives, not those from when the
  // request was sent. The raw texts are spread over the trimmed fields on both sides, so "Text\n"
  // differs from "Text" and isn't overwritten under the cursor.
  const showNewest = useEffectEvent((newest: ArticleRow) => {
    // What was changed by now is compared when it is saved. A new line at the end is the beginning of more.
    const changed = changedFields({ ...fields, ...values }, { ...fieldsOf(shown), ...textsOf(shown) });
    if (Object.keys(changed).length > 0) return;
    // Row, texts and choices change together, or the next comparison would take the server's
    // changes for the user's. Tags aren't part of that comparison, so a choice already made is
    // carried over.
    setArticle(newest);
    renew(textsOf(newest));
    choose({ ...choicesOf(newest), tagIds: choices.tagIds });
  });
  // The list may have stood open for long.
  useEffect(() => {
    if (id === null) return;
    const asking = callDomain("articles.get", { id, refresh: true });
    // One that nobody finds any more is told of when it is saved.
    asking.then((answer) => showNewest(answer.article)).catch(() => {});
  }, [id]);

  const readTags = useCallback(
    async () => (id === null ? [] : (await callDomain("articles.get", { id })).tags),
    [id],
  );
  const save = useRowEdit(article, fieldsOf);
  const form = useSubmit(async () => {
    if (!fields.title) throw new Error("Введите заголовок");
    // The draft is forgotten after this has succeeded; when saving fails, what was typed is still
    // kept.
    await save(fields, (edit) => callDomain("articles.save", { id, ...edit, tagIds: choices.tagIds }));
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
          onKeyDown={article ? undefined : leadOn}
        />
      </Field>
      <Field label="Содержание">
        <TextArea {...field("description")} rows={6} placeholder="Текст статьи" />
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
        value={choices.tagIds}
        onChange={(tagIds) => choose({ tagIds })}
      />
    </FormModal>
  );
}
