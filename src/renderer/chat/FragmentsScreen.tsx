/*
 * Shows the sources of a dialog's last answer, one SourceRow for each, in the order in which they
 * came. The request is made again for another dialogId, and LoadedModal passes its result to the
 * child function. That function tells three cases apart: sources to list, an answer without
 * sources, and no answer at all.
 */
import { useCallback } from "react";
import { EmptyState } from "../kit/controls/EmptyState.tsx";
import { Loading } from "../kit/controls/Loading.tsx";
import { Fragments } from "../kit/Fragments.tsx";
import { LoadedModal } from "../kit/LoadedModal.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { OpenDocumentRef } from "../nav/OpenDocumentRef.ts";
import { SourceRow } from "./SourceRow.tsx";

type Props = { dialogId: number; onClose: () => void; onOpenDocumentRef?: OpenDocumentRef };

/** What the last answer of a dialog was made from. */
export function FragmentsScreen({ dialogId, onClose, onOpenDocumentRef }: Props) {
  // A missing result becomes null, which the text below reads as a dialog with no answers yet. An
  // answer whose list of sources is empty or absent is a different case and gets the words about
  // RAG.
  const read = useCallback(
    async () => (await callDomain("chat.getFragments", { dialogId })) ?? null,
    [dialogId],
  );
  const answer = useLiveData(read);
  return (
    <LoadedModal
      title="Фрагменты диалога"
      width={680}
      answer={answer}
      loading={<Loading rowHeight={72} />}
      onClose={onClose}
    >
      {(last) =>
        last?.sources?.length ? (
          <>
            <p className="note">
              Источники, использованные при последнем ответе AI. Нажмите на фрагмент, чтобы раскрыть его
              полностью.
            </p>
            <Fragments>
              {last.sources.map((source, index) => (
                <SourceRow
                  // biome-ignore lint/suspicious/noArrayIndexKey: the server may give them no id, and none ever moves
                  key={index}
                  source={source}
                  place={index + 1}
                  onOpenDocumentRef={onOpenDocumentRef}
                />
              ))}
            </Fragments>
          </>
        ) : (
          <EmptyState>
            {last
              ? "У последнего ответа нет источников. Возможно LLM не использовал RAG."
              : "В диалоге пока нет ответов AI."}
          </EmptyState>
        )
      }
    </LoadedModal>
  );
}
