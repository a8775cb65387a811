import { useState } from "react";
import type { ListedDocument } from "../../domain/repositories/DocumentRepository.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { failureText } from "../../domain/utils/humanizeError.ts";
import { createLateNote } from "../kit/hooks/createLateNote.ts";
import { useIsHere } from "../kit/hooks/useIsHere.ts";
import { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { documentCancelSummary } from "./documentCancelSummary.ts";
import { endReadingAnew } from "./readAnew.ts";

/** Stands over the list of documents, and tells of work that was begun there or on the card of one. */
export const documentNote = createLateNote();

type Needs = {
  group: string | null;
  /** Local ids. */
  selected: ReadonlySet<number>;
  deselect: (ids: number[]) => void;
  /** Tells how many of them search and filters hide. */
  countHidden: (ids: ReadonlySet<number>) => Promise<number>;
  /** Reads the list again. */
  reload: () => Promise<void>;
  /** Has the server asked for it. */
  refresh: () => void;
};

export const NOT_ON_SERVER = "Выбранные документы ещё не загружены на сервер.";

/** Deletes documents and stops the server's work on them, one or all selected, each time after a question. */
export function useDocumentActions({ group, selected, deselect, countHidden, reload, refresh }: Needs) {
  const removal = useQuestion();
  /** For what goes on only once at a time. */
  const work = useQuestion();
  const massNote = documentNote.useNote(group);
  const setMassNote = (text: string | null) => documentNote.set(group, text);
  const isHere = useIsHere();
  const [leaving, setLeaving] = useState<ReadonlySet<number>>(new Set());

  /** The server may take its time, so the rows show at once that they are going. */
  async function remove(ids: number[], send: () => Promise<unknown>) {
    setLeaving((old) => new Set([...old, ...ids]));
    try {
      await send();
      deselect(ids);
    } finally {
      // What was refused is back in it. Read after the refusal was told, the list would take the reason away again.
      await reload();
      setLeaving((old) => old.difference(new Set(ids)));
    }
  }

  async function stop(ids: number[], cancel: () => Promise<string>) {
    try {
      setMassNote(await cancel());
      endReadingAnew(group, ids);
    } catch (error) {
      setMassNote(`Не удалось остановить: ${errorMessage(error)}`);
    }
    refresh();
  }

  return {
    errors: [removal.error, work.error],
    massBusy: work.isBusy,
    questions: [removal.question, work.question],
    leaving,
    massNote,
    setMassNote,

    askToDelete(document: ListedDocument) {
      const { id } = document;
      const name = nameOf(document);
      removal.ask({
        title: "Удалить документ?",
        text: `«${name}» будет удалён безвозвратно.`,
        async act() {
          try {
            await remove([id], () => callDomain("docs.delete", { id }));
          } catch (error) {
            // The server may take its time, and by then nobody knows what was refused.
            const text = `«${name}» не удалён: ${errorMessage(error)}`;
            if (isHere()) throw new Error(text, { cause: error });
            setMassNote(text);
          }
        },
      });
    },

    async askToDeleteSelected() {
      const ids = [...selected];
      const question = {
        title: "Удалить выбранные документы?",
        text: `Выбрано ${ids.length} — удалим их безвозвратно.`,
        async act() {
          // The server deletes one after another, which can take a minute.
          setMassNote(`Удаляем документы: ${ids.length}…`);
          try {
            await remove(ids, async () => {
              setMassNote(deletionSummary(ids.length, await callDomain("docs.deleteMany", { ids })));
            });
          } catch (error) {
            setMassNote(null);
            throw error;
          }
          refresh();
        },
      };
      // At once: a question that comes late may fall under a press that was meant for something else.
      work.ask(question);
      // Where the list can't be read, nothing can be deleted either.
      const hiddenCount = await countHidden(selected).catch(() => 0);
      if (hiddenCount > 0) work.addText(question, `Из них скрыты поиском или фильтром: ${hiddenCount}.`);
    },

    askToStop(document: ListedDocument) {
      work.ask({
        title: "Остановить обработку?",
        text: `«${nameOf(document)}» — сервер прекратит распознавание и анализ. Документ останется на месте, обработку можно запустить заново.`,
        confirmLabel: "Остановить",
        act: () =>
          stop([document.id], async () =>
            documentCancelSummary(await callDomain("docs.cancelProcessing", document)),
          ),
      });
    },

    askToStopSelected() {
      const ids = [...selected];
      work.ask({
        title: "Остановить обработку выбранных?",
        text: `Выбрано ${ids.length} — сервер прекратит распознавание и анализ этих документов. Документы останутся на месте, обработку можно запустить заново.`,
        confirmLabel: "Остановить",
        act: () =>
          stop(ids, async () => {
            const report = await callDomain("docs.cancelProcessingMany", { ids });
            if (report.noServerDocs) return NOT_ON_SERVER;
            deselect(ids);
            return documentCancelSummary(report);
          }),
      });
    },
  };
}

function deletionSummary(count: number, report: Answer<"docs.deleteMany">) {
  const { deletedCount, refusedCount, reason } = report;
  if (deletedCount === count) return `Удалено документов: ${count}`;
  return [
    `Удалено ${deletedCount} из ${count}`,
    refusedCount > 0 && `Сервер отказался удалить ${refusedCount}: ${failureText(reason)}`,
    deletedCount + refusedCount < count && "Остальные удалятся, когда появится сеть.",
  ]
    .filter(Boolean)
    .join(". ");
}

const nameOf = ({ id, title, filename }: ListedDocument) => title || filename || `#${id}`;
