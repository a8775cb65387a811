import { useCallback } from "react";
import { Loading } from "../kit/controls/Loading.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import "./DocumentFragmentsModal.css";

/** What the service sends of a piece differs with the way it was found. */
type Fragment = Partial<Record<"id" | "rank" | "score" | "content" | "text" | "snippet" | "body", unknown>>;

type Props = { documentId: number | null; onClose: () => void };

/** The pieces into which the server has cut a document for the AI. */
export function DocumentFragmentsModal({ documentId, onClose }: Props) {
  const read = useCallback(
    async () =>
      documentId === null ? [] : fragmentsOf(await callDomain("chat.getDocumentChunks", { documentId })),
    [documentId],
  );
  const { error, ...fragments } = useLiveData(read);
  return (
    <ModalFrame
      title={documentId === null ? "Фрагменты документа" : `Фрагменты документа #${documentId}`}
      label="Фрагменты документа"
      width={720}
      grows
      closeOnEscape={false}
      closeOnBackdrop={false}
      onClose={onClose}
    >
      <LoadState
        {...fragments}
        error={error && `Ошибка: ${error}`}
        loading={<Loading rowHeight={72} />}
        empty={<p>Фрагменты не найдены</p>}
      >
        {(rows) => (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: from here the keyboard scrolls them
          <ol className="fragments" tabIndex={0}>
            {rows.map((fragment, index) => {
              const facts = factsOf(fragment, index);
              return (
                // biome-ignore lint/suspicious/noArrayIndexKey: the server may give them no id, and none ever moves
                <li key={index}>
                  {facts.length > 0 && <p className="note tabular">{facts.join(" · ")}</p>}
                  <p className="fragment-text">{textOf(fragment) || "Фрагмент пуст"}</p>
                </li>
              );
            })}
          </ol>
        )}
      </LoadState>
    </ModalFrame>
  );
}

function fragmentsOf(answer: unknown): Fragment[] {
  const { chunks, items } = (answer ?? {}) as { chunks?: unknown; items?: unknown };
  return [answer, chunks, items].find(Array.isArray) ?? [];
}

function factsOf({ id, rank, score }: Fragment, index: number) {
  const facts: string[] = [];
  if (isGiven(rank)) facts.push(`#${typeof rank === "number" ? rank : index + 1}`);
  if (isGiven(id)) facts.push(`ID: ${id}`);
  if (isGiven(score)) facts.push(`Релевантность: ${Number(score).toFixed(3)}`);
  return facts;
}

function textOf({ content, text, snippet, body }: Fragment) {
  return [content, text, snippet, body].find((part) => typeof part === "string" && part !== "") as
    | string
    | undefined;
}

const isGiven = (value: unknown) => value !== undefined && value !== null;
