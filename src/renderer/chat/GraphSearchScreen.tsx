/*
 * Sends a typed query to the server and lists the hits, from which the pieces of a document can be
 * opened in a second modal. The text, the hits and the opened document are separate states, so
 * closing that second modal leaves the results as they were. Submitting the form starts the search
 * through useSubmit, whose busy flag and error, together with the hits, decide which of the
 * notices or the list is drawn.
 */
import { useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { TextInput } from "../kit/controls/Field.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { Fragments } from "../kit/Fragments.tsx";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { relevanceOf, type ServerRecord, textIn, valueIn } from "../lib/serverRecord.ts";
import { DocumentChunksModal } from "./DocumentChunksModal.tsx";
import "./GraphSearchScreen.css";

/** Searches the texts of the group's documents, without asking the assistant. */
export function GraphSearchScreen({ onClose }: { onClose: () => void }) {
  const [text, setText] = useState("");
  // Null means that there is no result to show: nothing was searched yet, a search is running, or
  // it failed. An empty array is a finished search that found nothing, and gets its own words.
  const [hits, setHits] = useState<ServerRecord[] | null>(null);
  const [openDocumentId, setOpenDocumentId] = useState<number | null>(null);
  // Spaces alone give an empty query, which disables the button and stops the submit below.
  const query = text.trim();
  const { isBusy, error, submit } = useSubmit(async () => {
    // The old hits go before the request starts, so they are not shown beside the loading rows. If
    // the request fails they stay null, and the error line stands alone.
    setHits(null);
    setHits(await callDomain("graph.search", { query }));
  });

  return (
    <ModalFrame
      title="Поиск по группе"
      width={680}
      grows
      closeOnEscape={false}
      closeOnBackdrop={false}
      onClose={onClose}
      onSubmit={() => {
        // Checked here as well as on the button, so a submit that comes in another way starts
        // neither an empty search nor a second one beside the first.
        if (query && !isBusy) submit();
      }}
      actions={
        <>
          <span className="graph-search-query">
            <TextInput
              autoFocus
              aria-label="Запрос"
              placeholder="Запрос..."
              value={text}
              onChange={(event) => setText(event.target.value)}
            />
          </span>
          <Button type="submit" tone="accent" disabled={!query} busy={isBusy}>
            Искать
          </Button>
        </>
      }
    >
      <div className="graph-search">
        {error && <ErrorLine>Ошибка: {error}</ErrorLine>}
        {isBusy && <Loading rowHeight={96} label="Поиск..." />}
        {!hits && !isBusy && !error && (
          <EmptyState icon="search">Введите запрос для поиска по группе</EmptyState>
        )}
        {hits?.length === 0 && <EmptyState>Нет результатов</EmptyState>}
        {hits && hits.length > 0 && (
          <Fragments>
            {hits.map((hit, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a hit may have no id, and none ever moves
              <Hit key={index} hit={hit} place={index + 1} onOpen={setOpenDocumentId} />
            ))}
          </Fragments>
        )}
      </div>
      {openDocumentId !== null && (
        <DocumentChunksModal docId={openDocumentId} onClose={() => setOpenDocumentId(null)} />
      )}
    </ModalFrame>
  );
}

type HitProps = { hit: ServerRecord; place: number; onOpen: (documentId: number) => void };

function Hit({ hit, place, onOpen }: HitProps) {
  // The hit's plain id is accepted as the document's too. Without a number the hit still shows its
  // text, but has no button to open the pieces. The value is made a number only on the click,
  // since openDocumentId holds one.
  const documentId = valueIn(hit, "document_id", "doc_id", "id");
  // Facts that are missing drop out before the joining, so no separator is left hanging: a hit
  // from document 42 without a relevance reads "Документ #42".
  const facts = [relevanceOf(hit), documentId !== null && `Документ #${documentId}`].filter(Boolean);
  return (
    <li>
      <b>{textIn(hit, "title", "name") || `Результат ${place}`}</b>
      {facts.length > 0 && <p className="note tabular">{facts.join(" · ")}</p>}
      <p className="fragment-text">{textIn(hit, "content", "text", "snippet")}</p>
      {documentId !== null && (
        <div className="fragment-commands">
          <Button tone="ghost" small icon="layers" onClick={() => onOpen(Number(documentId))}>
            Показать фрагменты
          </Button>
        </div>
      )}
    </li>
  );
}
