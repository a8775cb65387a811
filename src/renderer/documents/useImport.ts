/*
 * Imports a zip archive in two steps: pick lets the server count its documents and asks a
 * question, and load runs only when that is confirmed. Both write to one note kept per group
 * outside the component, so a result that comes late is still there on return.
 */
import { useSyncExternalStore } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import type { useQuestion } from "../kit/hooks/useQuestion.tsx";
import { createStore } from "../lib/createStore.ts";
import { callDomain, pickFiles } from "../lib/desktopBridge.ts";
import { onePerGroup } from "../lib/onePerGroup.ts";

// A large archive takes minutes, and whoever has left the screen meanwhile still reads how it went.
const noteOf = onePerGroup(() => createStore<string | null>(null));

/** Adds the documents of an archive to the group, after a question. `note` tells how it went. */
export function useImport(group: string | null) {
  const { subscribe, get, change } = noteOf(group);
  const note = useSyncExternalStore(subscribe, get);
  const setNote = (text: string | null) => change(() => text);

  async function pick({ ask }: Pick<ReturnType<typeof useQuestion>, "ask">) {
    setNote(null);
    try {
      // Of several picked files the first .zip counts, in upper or lower case. Without one it ends
      // quietly, with the old note already cleared.
      const archive = (await pickFiles({ archivesFirst: true })).find(({ path }) => /\.zip$/i.test(path));
      if (!archive) return;
      const { path } = archive;
      const { count } = await callDomain("docs.importPreview", { path });
      ask({
        title: "Загрузить архив?",
        text: `В архиве ${count} документов — все добавятся в группу. Существующие документы не изменятся.`,
        confirmLabel: "Загрузить",
        tone: "accent",
        act: () => load(path, count),
      });
    } catch (error) {
      setNote(errorMessage(error));
    }
  }

  async function load(path: string, count: number) {
    setNote(`Загружаем архив (${count} документов)…`);
    try {
      const { imported, failed } = await callDomain("docs.importArchive", { path });
      // With 7 imported and 3 failed the note reads "Добавлено документов: 7. Не удалось: 3.";
      // with none failed the second sentence is left out.
      const failures = failed ? `. Не удалось: ${failed}.` : "";
      setNote(`Добавлено документов: ${imported}${failures}`);
    } catch (error) {
      setNote(`Импорт не удался: ${errorMessage(error)}`);
    }
  }

  return { note, pick, dismiss: () => setNote(null) };
}
