import { useState } from "react";
import type { ListedDocument } from "../../domain/repositories/DocumentRepository.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { documentCancelSummary } from "./documentCancelSummary.ts";

type Needs = {
  /** Local ids. */
  selected: ReadonlySet<number>;
  deselect: (ids: number[]) => void;
  /** Reads the list again. */
  reload: () => Promise<void>;
  /** Has the server asked for it. */
  refresh: () => void;
};

export const NOT_ON_SERVER = "Выбранные документы ещё не загружены на сервер.";

/** Deletes documents and stops the server's work on them, one or all selected, each time after a question. */
export function useDocumentActions({ selected, deselect, reload, refresh }: Needs) {
  const removal = useQuestion();
  /** For what goes on only once at a time. */
  const work = useQuestion();
  const [massNote, setMassNote] = useState<string | null>(null);
  const [leaving, setLeaving] = useState<ReadonlySet<number>>(new Set());

  /** The server may take its time, so the rows show at once that they are going. */
  async function remove(ids: number[], send: () => Promise<unknown>) {
    setLeaving((old) => new Set([...old, ...ids]));
    try {
      await send();
      deselect(ids);
      await reload();
    } finally {
      setLeaving((old) => old.difference(new Set(ids)));
    }
  }

  async function stop(cancel: () => Promise<string>) {
    const outcome = await cancel().catch((error) => `Не удалось остановить: ${errorMessage(error)}`);
    setMassNote(outcome);
    refresh();
  }

  return {
    errors: [removal.error, work.error],
    massBusy: work.isBusy,
    questions: [removal.question, work.question],
    leaving,
    massNote,
    setMassNote,

    askToDelete({ id, ...document }: ListedDocument) {
      removal.ask({
        title: "Удалить документ?",
        text: `«${nameOf({ id, ...document })}» будет удалён безвозвратно.`,
        act: () => remove([id], () => callDomain("docs.delete", { id })),
      });
    },

    askToDeleteSelected() {
      const ids = [...selected];
      work.ask({
        title: "Удалить выбранные документы?",
        text: `Выбрано ${ids.length} — удалим их безвозвратно.`,
        async act() {
          await remove(ids, async () => {
            const { deletedCount } = await callDomain("docs.deleteMany", { ids });
            setMassNote(
              deletedCount < ids.length
                ? `Удалено ${deletedCount} из ${ids.length}. Остальные удалятся, когда появится сеть.`
                : `Удалено документов: ${ids.length}`,
            );
          });
          refresh();
        },
      });
    },

    askToStop(document: ListedDocument) {
      work.ask({
        title: "Остановить обработку?",
        text: `«${nameOf(document)}» — сервер прекратит распознавание и анализ. Документ останется на месте, обработку можно запустить заново.`,
        confirmLabel: "Остановить",
        act: () =>
          stop(async () => documentCancelSummary(await callDomain("docs.cancelProcessing", document))),
      });
    },

    askToStopSelected() {
      const ids = [...selected];
      work.ask({
        title: "Остановить обработку выбранных?",
        text: `Выбрано ${ids.length} — сервер прекратит распознавание и анализ этих документов. Документы останутся на месте, обработку можно запустить заново.`,
        confirmLabel: "Остановить",
        act: () =>
          stop(async () => {
            const report = await callDomain("docs.cancelProcessingMany", { ids });
            if (report.noServerDocs) return NOT_ON_SERVER;
            deselect(ids);
            return documentCancelSummary(report);
          }),
      });
    },
  };
}

const nameOf = ({ id, title, filename }: ListedDocument) => title || filename || `#${id}`;
