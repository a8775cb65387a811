/*
 * Lets the user choose tags by typing. The trimmed text becomes a search, its results without the
 * tags already chosen are offered, and each choice or removal goes to the parent through
 * `onChange`. The chosen tags and the match mode live in the parent's options; only the typed text
 * and whether the list is open are kept here.
 */
import { useCallback, useRef, useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { TextInput } from "../kit/controls/Field.tsx";
import { Suggestions } from "../kit/controls/Suggestions.tsx";
import { Token } from "../kit/controls/Token.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { ChatOptions } from "./chatOptions.ts";

type Props = Pick<ChatOptions, "selectedTags" | "tagMatchMode"> & {
  onChange: (change: Partial<ChatOptions>) => void;
};

type Tag = ChatOptions["selectedTags"][number];

/** The answer comes only from documents with these tags. */
export function TagFilter({ selectedTags, tagMatchMode, onChange }: Props) {
  const field = useRef<HTMLInputElement>(null);
  const [text, setText] = useState("");
  const [isOpen, setIsOpen] = useState(false);
  const query = text.trim();
  // Stays the same function until the trimmed text changes, so a blank typed at the end makes no
  // new search. Without text nothing is asked of the domain.
  const search = useCallback(async () => (query ? callDomain("chat.searchTags", { query }) : []), [query]);
  const { data: found = [] } = useLiveData(search);

  // Tags are compared by id, so one that was renamed since it was chosen is still not offered
  // twice.
  const isFree = ({ id }: Tag) => !selectedTags.some((tag) => tag.id === id);
  const offered = isOpen ? found.filter(isFree) : [];

  // Hands over a new array and leaves the one from the props as it is. The focus returns to the
  // field so that the next tag can be typed at once.
  function choose(tag: Tag) {
    onChange({ selectedTags: [...selectedTags, tag] });
    setText("");
    setIsOpen(false);
    field.current?.focus();
  }

  return (
    <>
      <Suggestions
        onClose={() => setIsOpen(false)}
        field={
          <TextInput
            ref={field}
            aria-label="Поиск тегов"
            placeholder="Поиск тегов…"
            value={text}
            onChange={(event) => {
              setText(event.target.value);
              setIsOpen(true);
            }}
            onKeyDown={async ({ key }) => {
              // After a choice the list is closed, and Enter does nothing until new typing opens
              // it.
              if (key !== "Enter" || !isOpen) return;
              // What is offered may still be for fewer letters.
              const first = (await search()).find(isFree);
              if (first) choose(first);
            }}
          />
        }
      >
        {offered.map((tag) => (
          <button key={tag.id} type="button" onClick={() => choose(tag)}>
            <span className="ellipsis">{tag.name}</span>
          </button>
        ))}
      </Suggestions>
      <Button
        tone="ghost"
        small
        onClick={() => onChange({ tagMatchMode: tagMatchMode === "any" ? "all" : "any" })}
      >
        {tagMatchMode === "any" ? "Любой тег" : "Все теги"}
      </Button>
      {selectedTags.map(({ id, name }) => (
        <Token
          key={id}
          name={name}
          onRemove={() => onChange({ selectedTags: selectedTags.filter((tag) => tag.id !== id) })}
        />
      ))}
    </>
  );
}
