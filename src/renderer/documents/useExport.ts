import { useSyncExternalStore } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { createStore } from "../lib/createStore.ts";
import { callDomain, shownGroup } from "../lib/desktopBridge.ts";
import { onePerGroup } from "../lib/onePerGroup.ts";
import { NOT_ON_SERVER } from "./useDocumentActions.ts";

const STATUS_EVERY_MS = 3000;
/** A job that nobody tells of for so long has been lost. */
const PATIENCE_MS = 5 * 60_000;

// An archive takes minutes, and comes also when the user has left the screen meanwhile.
const exportOf = onePerGroup(createExport);

/** Has the server make an archive of documents, and saves it. `note` tells how far that has come. */
export function useExport(group: string | null) {
  const { subscribe, getNote, start, dismiss } = exportOf(group);
  return { note: useSyncExternalStore(subscribe, getNote), start, dismiss };
}

export function createExport(group: string | null) {
  const { get: getNote, change, subscribe } = createStore<string | null>(null);
  let newest = 0;

  /** With local ids; without any, the whole group goes into the archive. */
  async function start(selectedIds?: number[]) {
    const turn = ++newest;
    const isWanted = () => turn === newest;
    const tell = (text: string) => {
      if (isWanted()) change(() => text);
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
        // Commands go to the group on view, and another one knows nothing of this job.
        const isOnView = shownGroup() === group;
        // A question that fails is asked again.
        const state = isOnView ? await callDomain("docs.exportStatus", { jobId }).catch(() => null) : null;
        if (state?.status === "failed") throw new Error(state.error || "ошибка сервера");
        if (state?.status === "done" && shownGroup() === group) break;
        if (state || !isOnView) answeredAt = performance.now();
        if (state) tell(`Готовим архив — ${state.progress?.done ?? 0} из ${state.progress?.total ?? count}…`);
        if (performance.now() - answeredAt > PATIENCE_MS) throw new Error("сервер не отвечает");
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
    getNote,
    subscribe,
    start,
    /** The server's job goes on, but nobody waits for it any more. */
    dismiss() {
      newest++;
      change(() => null);
    },
  };
}
