/*
 * Passes each keystroke to the list at once, and asks for suggestions only when the typing has
 * paused. Requests may overlap, so each takes a number from `newest`, and an answer counts only
 * while its number is still the latest. Enter, an emptied field and a chosen suggestion all go
 * through `close`, which also makes pending answers stale.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { type DocumentProcessingSnapshot, documentStageFromList } from "../../domain/utils/documentStage.ts";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { Suggestions } from "../kit/controls/Suggestions.tsx";
import { useSettled } from "../kit/hooks/useSettled.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { DocumentStageBadge } from "./DocumentStageBadge.tsx";
import "./DocumentSearch.css";

type Props = {
  value: string;
  onChange: (text: string) => void;
  processing: DocumentProcessingSnapshot | undefined;
  /** Gets the local id. */
  onOpenDocument: (id: number) => void;
};

/** Searches the list, and offers what fits best at once, also documents that only the server has. */
export function DocumentSearch({ value, onChange, processing, onOpenDocument }: Props) {
  const ref = useRef<HTMLDivElement>(null);
  const [suggestItems, setSuggestItems] = useState<Answer<"docs.suggest">["items"]>([]);
  const newest = useRef(0);
  /** The user has gone on to the list, which suggestions would cover. */
  const [isEntered, setIsEntered] = useState(false);

  function close() {
    // Without this step an answer still under way would open the suggestions again.
    newest.current++;
    setSuggestItems([]);
  }

  // Trimmed first, so a space typed at the end asks for nothing new.
  const query = useSettled(value.trim(), 300);
  // Reads the current `isEntered` without being a dependency of the effect. Enter pressed within
  // the 300 ms thus still prevents the request.
  const suggest = useEffectEvent(async () => {
    if (isEntered) return;
    const turn = ++newest.current;
    // Without suggestions the list itself still answers.
    const answer = await callDomain("docs.suggest", { query }).catch(() => null);
    // If request 1 answers after request 2 has started, 1 is not 2 and the answer is dropped. It
    // is also dropped when the focus has left the search.
    const isWanted = turn === newest.current && ref.current?.contains(document.activeElement);
    if (answer && isWanted) setSuggestItems(answer.items);
  });
  useEffect(() => {
    if (query) suggest();
  }, [query]);

  return (
    <div className="document-search">
      <Suggestions
        ref={ref}
        onClose={close}
        field={
          <SearchField
            ofList
            placeholder="Поиск документов…"
            value={value}
            onKeyDown={({ key }) => {
              if (key !== "Enter") return;
              setIsEntered(true);
              close();
            }}
            onChange={(text) => {
              setIsEntered(false);
              onChange(text);
              // The effect skips an empty query, so the old suggestions have to be cleared here.
              if (!text.trim()) close();
            }}
          />
        }
      >
        {suggestItems.map(({ id, title, row }) => (
          <button
            key={id}
            type="button"
            onClick={() => {
              close();
              // An id that is not a number is no local one, and there is nothing to open by it.
              if (typeof id === "number") onOpenDocument(id);
            }}
          >
            <span className="ellipsis">{title}</span>
            <DocumentStageBadge {...documentStageFromList(row, processing)} />
          </button>
        ))}
      </Suggestions>
    </div>
  );
}
