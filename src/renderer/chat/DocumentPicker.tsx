/*
 * Lets the user search for documents, tick them, and turn the ticked ones into references inside
 * the question. The choice itself belongs to the parent: a tick sends a whole new list through
 * onChange and comes back as chosen. Only the query, the hint and the open confirmation live here.
 * The question's text is read on every render to tell which chosen documents it already names, and
 * just the rest are inserted.
 */
import { useCallback, useState } from "react";
import type { AnalyzedDocument } from "../../domain/utils/chat.ts";
import { formatDocumentRefList, referencedDocumentIds } from "../documents/documentRef.ts";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { Checkbox } from "../kit/controls/Checkbox.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { SearchField } from "../kit/controls/SearchField.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { Said } from "../kit/Said.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import "./DocumentPicker.css";

type Props = {
  chosen: AnalyzedDocument[];
  onChange: (chosen: AnalyzedDocument[]) => void;
  /** The question so far. */
  messageText: string;
  /** Gets references to the chosen documents as a text. They are then part of the question, and no longer chosen. */
  onInsert: (references: string) => void;
  onClose: () => void;
};

/** Reading more than this keeps the server busy for a while. */
const LONG_LIST = 10;

/** Chooses the documents that a question is about. */
export function DocumentPicker({ chosen, onChange, messageText, onInsert, onClose }: Props) {
  const [query, setQuery] = useState("");
  // A new query makes a new function, and that is how the hook learns that other suggestions are
  // wanted.
  const suggest = useCallback(() => callDomain("chat.suggestDocuments", { query }), [query]);
  const suggestions = useLiveData(suggest);
  // Tells why a press on the insert button did nothing. The next change of a tick clears it.
  const [hint, setHint] = useState<string | null>(null);
  const [isAsking, setIsAsking] = useState(false);

  const referenced = referencedDocumentIds(messageText);
  // With documents 3 and 7 chosen and 3 already named in the text, only 7 is left, so no reference
  // is put in twice.
  const missing = chosen.filter(({ id }) => !referenced.has(id));

  // Runs straight from the button for a short list, or from the confirmation for a long one. The
  // references come from the list computed in this render, so emptying the choice first does not
  // empty them.
  function insert() {
    onChange([]);
    onClose();
    onInsert(formatDocumentRefList(missing));
  }

  return (
    <ModalFrame
      title="Документы для анализа"
      width={520}
      onClose={onClose}
      aside={hint && <p role="status">{hint}</p>}
      actions={
        <>
          <Button
            tone="accent"
            title="Добавить ссылки на выбранные документы в текст сообщения"
            disabled={chosen.length === 0}
            onClick={() => {
              // The button is disabled while nothing is chosen, so zero here means that the text
              // names every chosen document. Of the others, 10 go in at once and 11 ask first.
              // Documents already named do not count towards the limit.
              if (missing.length === 0) setHint("Эти документы уже вставлены в сообщение.");
              else if (missing.length > LONG_LIST) setIsAsking(true);
              else insert();
            }}
          >
            Вставить в сообщение
          </Button>
          <Button onClick={onClose}>Готово</Button>
        </>
      }
    >
      <SearchField ofList autoFocus placeholder="Поиск документов..." value={query} onChange={setQuery} />
      <div className="document-picker">
        <LoadState
          {...suggestions}
          loading={<Loading rows={6} rowHeight={36} />}
          empty={
            <EmptyState>
              <Said>Ничего не найдено</Said>
            </EmptyState>
          }
        >
          {(documents) =>
            documents.map((document) => (
              <Checkbox
                key={document.id}
                checked={chosen.some(({ id }) => id === document.id)}
                onChange={(isChosen) => {
                  setHint(null);
                  // The document is taken out before it is added again, so it cannot be in the
                  // list twice. A newly ticked one goes to the end, which keeps the order of
                  // choosing.
                  const others = chosen.filter(({ id }) => id !== document.id);
                  onChange(isChosen ? [...others, document] : others);
                }}
              >
                <span className="ellipsis">{document.title}</span>
              </Checkbox>
            ))
          }
        </LoadState>
      </div>
      {isAsking && (
        <ConfirmDialog
          title="Длинный список документов"
          text={`Выбрано ${missing.length} — серверу потребуется время на разбор. Продолжить?`}
          confirmLabel="Вставить"
          onConfirm={insert}
          onCancel={() => setIsAsking(false)}
        />
      )}
    </ModalFrame>
  );
}
