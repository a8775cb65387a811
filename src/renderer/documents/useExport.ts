import { useEffect, useRef, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { NOT_ON_SERVER } from "./useDocumentActions.ts";

const STATUS_EVERY_MS = 3000;
/** A job that nobody tells of for so long has been lost. */
const PATIENCE_MS = 5 * 60_000;

/** Has the server make an archive of documents, and saves it. `note` tells how far that has come. */
export function useExport() {
  const [note, setNote] = useState<string | null>(null);
  const newest = useRef(0);
  useEffect(
    () => () => {
      newest.current++;
    },
    [],
  );

  /** With local ids; without any, the whole group goes into the archive. */
  async function start(selectedIds?: number[]) {
    const turn = ++newest.current;
    const isWanted = () => turn === newest.current;
    const tell = (text: string) => {
      if (isWanted()) setNote(text);
    };

    tell("Готовим архив…");
    let step = "собрать";
    try {
      const job = await (selectedIds
        ? callDomain("docs.exportSelected", { ids: selectedIds })
        : callDomain("docs.exportStart", { mode: "all" }));
      if (!job) return tell(NOT_ON_SERVER);
      const { jobId, count } = job;
      tell(`Готовим архив — 0 из ${count}…`);
      let answeredAt = performance.now();
      while (isWanted()) {
        // A question that fails is asked again.
        const state = await callDomain("docs.exportStatus", { jobId }).catch(() => null);
        if (state?.status === "failed") throw new Error(state.error || "ошибка сервера");
        if (state?.status === "done") break;
        if (state) {
          answeredAt = performance.now();
          tell(`Готовим архив — ${state.progress?.done ?? 0} из ${state.progress?.total ?? count}…`);
        } else if (performance.now() - answeredAt > PATIENCE_MS) throw new Error("сервер не отвечает");
        await new Promise((resolve) => setTimeout(resolve, STATUS_EVERY_MS));
      }
      if (!isWanted()) return;
      tell("Архив готов — скачиваем…");
      step = "скачать";
      const saved = await callDomain("docs.exportDownload", { jobId });
      tell([`Скачано в Загрузки: ${saved.filename}`, saved.note].filter(Boolean).join(". "));
    } catch (error) {
      tell(`Не удалось ${step} архив: ${errorMessage(error)}`);
    }
  }

  return {
    note,
    start,
    /** The server's job goes on, but nobody waits for it any more. */
    dismiss: () => {
      newest.current++;
      setNote(null);
    },
  };
}
