import { type KeyboardEvent, useId } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { stripExtension, textHint } from "./fileTitles.ts";
import { TitleInput } from "./TitleInput.tsx";
import type { NamedFile } from "./uploadState.ts";

type Props = {
  item: NamedFile;
  /** Its text may still come, and a title with it. */
  isAwaited: boolean;
  disabled: boolean;
  onTitle: (title: string) => void;
  onTexts: () => void;
};

/** The title of one file, with the two places that it can be taken from. */
export function FileTitleField({ item, isAwaited, disabled, onTitle, onTexts }: Props) {
  const { name, title, error, textPages } = item;
  const id = useId();
  const errorId = `${id}-error`;
  return (
    <div className="file-title">
      <label className="note ellipsis" htmlFor={id}>
        {name}
        {isAwaited && " · распознаём…"}
      </label>
      <TitleInput
        id={id}
        aria-invalid={error ? true : undefined}
        aria-describedby={error ? errorId : undefined}
        value={title}
        disabled={disabled}
        onTitle={onTitle}
        onKeyDown={leadToNextTitle}
      />
      <Button tone="ghost" small disabled={disabled || !textPages} title={textHint(item)} onClick={onTexts}>
        Из текста
      </Button>
      <Button
        tone="ghost"
        small
        disabled={disabled}
        title="Назвать документ так же, как называется файл"
        onClick={() => onTitle(stripExtension(name))}
      >
        Имя файла
      </Button>
      {error && (
        <span id={errorId} className="field-error">
          {error}
        </span>
      )}
    </div>
  );
}

/**
 * The buttons beside each field would make the way from title to title long. Enter sends the files from the last one only:
 * whoever presses it before has others to look at.
 */
function leadToNextTitle(event: KeyboardEvent<HTMLInputElement>) {
  if (event.repeat && event.key === "Enter") return;
  const titles = [...(event.currentTarget.closest(".file-titles")?.querySelectorAll("input") ?? [])];
  const step = { ArrowUp: -1, ArrowDown: 1, Enter: 1 }[event.key];
  const next = step && titles[titles.indexOf(event.currentTarget) + step];
  if (!next) return;
  event.preventDefault();
  // Chosen first, a long title shows its beginning.
  next.setSelectionRange(0, next.value.length);
  next.focus();
}
