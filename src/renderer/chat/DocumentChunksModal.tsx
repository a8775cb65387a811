/*
 * Reads the pieces of one document and lists them in a modal that GraphSearchScreen opens over
 * itself. The id goes into a read function, useLiveData runs it, and its result passes whole to
 * LoadedModal, along with what to show for loading and for an empty list. The child function has
 * just the found pieces to draw.
 */
import { useCallback } from "react";
import { readDocumentChunks } from "../document/readDocumentChunks.ts";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { Fragments } from "../kit/Fragments.tsx";
import { LoadedModal } from "../kit/LoadedModal.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { textIn, valueIn } from "../lib/serverRecord.ts";

type Props = {
  /** The server's. */
  docId: number;
  onClose: () => void;
};

/** The pieces of a document that was found, over the search that has found it. */
export function DocumentChunksModal({ docId, onClose }: Props) {
  // Keeps its identity while docId stays the same, so a redraw alone gives the hook no new
  // function to read with.
  const read = useCallback(() => readDocumentChunks(docId), [docId]);
  const chunks = useLiveData(read);
  return (
    <LoadedModal
      title={`Фрагменты документа #${docId}`}
      layer="upper"
      width={680}
      answer={chunks}
      loading={<Loading rowHeight={72} />}
      empty={<EmptyState>У документа нет фрагментов</EmptyState>}
      onClose={onClose}
    >
      {(found) => (
        <Fragments>
          {found.map((chunk, index) => {
            // Null leaves the caption with the place alone: index 0 gives "Фрагмент 1", and with
            // an id of 57 "Фрагмент 1 · ID: 57".
            const id = valueIn(chunk, "id");
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: the server may give them no id, and none ever moves
              <li key={index}>
                <p className="note tabular">
                  Фрагмент {index + 1}
                  {id !== null && ` · ID: ${id}`}
                </p>
                <p className="fragment-text">{textIn(chunk, "content", "text")}</p>
              </li>
            );
          })}
        </Fragments>
      )}
    </LoadedModal>
  );
}
