/*
 * Loads the fragments of one document and lists them in a modal, each with a line of facts above
 * its text. The records have no fixed shape, so the text is looked for under several field names,
 * and facts that are absent are left out.
 */
import { useCallback } from "react";
import { Loading } from "../kit/controls/Loading.tsx";
import { Fragments } from "../kit/Fragments.tsx";
import { LoadedModal } from "../kit/LoadedModal.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { relevanceOf, type ServerRecord, textIn, valueIn } from "../lib/serverRecord.ts";
import { readDocumentChunks } from "./readDocumentChunks.ts";

type Props = { documentId: number | null; onClose: () => void };

/** The pieces into which the server has cut a document for the AI. */
export function DocumentFragmentsModal({ documentId, onClose }: Props) {
  // Without an id there is nothing to ask for: the list is empty at once, and the modal says that
  // nothing was found.
  const read = useCallback(
    async () => (documentId === null ? [] : readDocumentChunks(documentId)),
    [documentId],
  );
  const fragments = useLiveData(read);
  return (
    <LoadedModal
      title={documentId === null ? "Фрагменты документа" : `Фрагменты документа #${documentId}`}
      label="Фрагменты документа"
      width={720}
      answer={fragments}
      loading={<Loading rowHeight={72} />}
      empty={<p>Фрагменты не найдены</p>}
      onClose={onClose}
    >
      {(rows) => (
        <Fragments>
          {rows.map((fragment, index) => {
            // May be empty, in which case the line above the text is not drawn at all.
            const facts = factsOf(fragment, index);
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: the server may give them no id, and none ever moves
              <li key={index}>
                {facts.length > 0 && <p className="note tabular">{facts.join(" · ")}</p>}
                <p className="fragment-text">
                  {textIn(fragment, "content", "text", "snippet", "body") || "Фрагмент пуст"}
                </p>
              </li>
            );
          })}
        </Fragments>
      )}
    </LoadedModal>
  );
}

/**
 * A rank that is no number gives way to the place in the list: at index 2 it reads "#3". A rank of
 * 0 is kept as "#0", since only null counts as absent. The filter then drops the false and empty
 * entries, so the separator never stands beside a gap.
 */
function factsOf(fragment: ServerRecord, index: number) {
  const [rank, id] = [valueIn(fragment, "rank"), valueIn(fragment, "id")];
  return [
    rank !== null && `#${typeof rank === "number" ? rank : index + 1}`,
    id !== null && `ID: ${id}`,
    relevanceOf(fragment),
  ].filter(Boolean);
}
