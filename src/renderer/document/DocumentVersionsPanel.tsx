/*
 * Holds the state around a version list: the running command, the picks for a comparison, the
 * version being read and the question awaiting an answer. The list only reports clicks. Opening a
 * file, saving, restoring and deleting go through `run`, which marks the command as running and
 * passes the resulting note to `onNote`. Restoring and deleting first put a question into `asked`,
 * and `confirm` starts them. Undoing edits in a comparison also reports back here, so that the
 * comparison can move on to the new version.
 */
import { useCallback, useContext, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { TabShown } from "../kit/TabShown.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { useWindowKey } from "../kit/useWindowKey.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import type { Note } from "../lib/Note.ts";
import { ComparedVersions } from "./ComparedVersions.tsx";
import { type VersionAction, VersionHistoryList } from "./VersionHistoryList.tsx";
import { VersionText } from "./VersionText.tsx";
import { versionActionErrorText } from "./versionTexts.ts";

export type OpenDialogRef = (dialogId: number, options: { title: string; activate: boolean }) => void;

type Props = {
  docId: number;
  serverId: number;
  filename: string | null;
  /** A version's text is shown here; of any other document its file is opened. */
  canOpenText: boolean;
  /** Another one means that there may be new versions. */
  reloadKey: string;
  /** The document has another file now; a new `reloadKey` is to follow. */
  onDocReload: () => void;
  /** Says how something went. */
  onNote: (note: Note) => void;
  onOpenDialogRef?: OpenDialogRef;
};

/** The history of a document's file: to look at, to compare and to go back to. */
export function DocumentVersionsPanel({
  docId,
  serverId,
  filename,
  canOpenText,
  reloadKey,
  ...props
}: Props) {
  const { onDocReload, onNote, onOpenDialogRef } = props;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another key asks again
  const readVersions = useCallback(
    async () => (await callDomain("docs.versions", { id: docId })).items,
    [docId, reloadKey],
  );
  // `data` is taken out because the versions deleted here are filtered from it; the rest goes to
  // the list as it is.
  const { data, ...versions } = useLiveData(readVersions);
  const { reload } = versions;

  // The server may go on naming a version for a while after it was deleted.
  const [deleted, setDeleted] = useState<number[]>([]);
  // One command at a time for the whole panel: while this is set, the confirm dialog is busy and
  // the list disables the commands that would start another.
  const [running, setRunning] = useState<{ version: number; action: VersionAction } | null>(null);
  // The first pick. It stays set while `compared` holds the full pair, so the list can go on
  // marking the row.
  const [diffFrom, setDiffFrom] = useState<number | null>(null);
  const [compared, setCompared] = useState<{ from: number; to: number } | null>(null);
  const [read, setRead] = useState<number | null>(null);
  // Each question is a new object, so `confirm` can tell by identity whether the one it answered
  // is still showing, even if the same version was asked about twice.
  const [asked, setAsked] = useState<{ version: number; action: "restore" | "delete" } | null>(null);

  const isShown = useContext(TabShown);
  // Escape gives up the first pick, but only while this tab is shown and no comparison is open.
  useWindowKey("Escape", () => {
    if (isShown && !compared) setDiffFrom(null);
  });

  // `work` must not reject: the last line would be skipped and the commands would stay disabled.
  // That is why `getFile`, `restore` and `remove` catch their failures and return them as notes.
  async function run(version: number, action: VersionAction, work: () => Promise<Note>) {
    setRunning({ version, action });
    onNote(await work());
    setRunning(null);
  }

  async function getFile(version: number, mode: "save" | "open"): Promise<Note> {
    try {
      // This call identifies the document by `serverId`, while listing, restoring and deleting use
      // `docId`.
      const file = await callDomain("docs.versionDownload", { serverId, version, mode });
      // The answer has one of two shapes: with an `opened` key the file went to a viewer, without
      // it the file was saved.
      if ("opened" in file) return { text: `Файл версии ${version} открыт во внешнем просмотрщике` };
      return { text: `Скачано в Загрузки: ${file.filename || file.savedTo}` };
    } catch (error) {
      const failure = mode === "open" ? "Не удалось открыть версию" : "Не удалось скачать версию";
      return { text: `${failure}: ${errorMessage(error)}`, isError: true };
    }
  }

  async function restore(version: number): Promise<Note> {
    try {
      await callDomain("docs.versionRestore", { id: docId, version });
    } catch (error) {
      return { text: `Не удалось восстановить: ${versionActionErrorText(error)}`, isError: true };
    }
    // Reached only after success. The parent is to answer with another `reloadKey`, which makes
    // `readVersions` a new function and so brings the new history; hence no `reload` here.
    onDocReload();
    return { text: `Восстановлено: версия ${version}` };
  }

  async function remove(version: number): Promise<Note> {
    try {
      await callDomain("docs.versionDelete", { id: docId, version });
    } catch (error) {
      return { text: `Не удалось удалить версию: ${versionActionErrorText(error)}`, isError: true };
    }
    // Hides the row at once, whatever the reload brings. The document's current file stays the
    // same, so `onDocReload` is not called.
    setDeleted((old) => [...old, version]);
    reload();
    return { text: `Версия ${version} удалена` };
  }

  async function confirm() {
    if (!asked) return;
    const { version, action } = asked;
    await run(version, action, () => (action === "restore" ? restore(version) : remove(version)));
    // It may have been closed meanwhile, and another question asked.
    setAsked((now) => (now === asked ? null : now));
  }

  // The first click picks, a second one on the same version drops the pick, and one on another
  // version opens the comparison. The order of clicks counts, not that of the numbers: 5 and then
  // 3 gives `{ from: 5, to: 3 }`.
  function pick(version: number) {
    if (diffFrom === null) setDiffFrom(version);
    else if (diffFrom === version) setDiffFrom(null);
    else setCompared({ from: diffFrom, to: version });
  }

  const question = asked && QUESTIONS[asked.action](asked.version);
  return (
    <>
      <VersionHistoryList
        {...versions}
        data={data?.filter(({ file_version }) => !deleted.includes(file_version))}
        filename={filename}
        running={running}
        diffFrom={diffFrom}
        canOpenText={canOpenText}
        onCompare={pick}
        onOpen={(version) =>
          canOpenText ? setRead(version) : run(version, "open", () => getFile(version, "open"))
        }
        onDownload={(version) => run(version, "save", () => getFile(version, "save"))}
        onAsk={(version, action) => setAsked({ version, action })}
        onOpenDialogRef={onOpenDialogRef}
      />
      {question && (
        <ConfirmDialog
          {...question}
          busy={running !== null}
          onConfirm={confirm}
          onCancel={() => setAsked(null)}
        />
      )}
      {read !== null && <VersionText docId={docId} version={read} onClose={() => setRead(null)} />}
      {compared && (
        <ComparedVersions
          key={`${compared.from} ${compared.to}`}
          docId={docId}
          {...compared}
          onClose={() => {
            // Closing ends the pick too, so the next click in the list starts a new pair.
            setCompared(null);
            setDiffFrom(null);
          }}
          onAfterUndo={(from, newVersion, { undone, skipped }) => {
            const rest = skipped ? `, пропущено: ${skipped}` : "";
            onNote({ text: `Отменено правок: ${undone}${rest}. Документ отправлен на обработку.` });
            // It may have been closed meanwhile, and others chosen.
            setDiffFrom((now) => (now === from ? null : now));
            // If 3 was compared to 5 and the undo made version 6, the pair becomes 3 and 6, and
            // the changed `key` mounts a fresh comparison. Without a new version it closes.
            const next = newVersion === null ? null : { from, to: newVersion };
            setCompared((now) => (now === compared ? next : now));
            onDocReload();
          }}
        />
      )}
    </>
  );
}

/**
 * Keyed by the `action` in `asked`. Each result is spread into the dialog as props, so an entry
 * may leave one out, as the deletion does with `tone`.
 */
const QUESTIONS = {
  restore: (version: number) => ({
    title: "Вернуться к этой версии?",
    text: `Документ вернётся к версии ${version}. Текущее состояние будет сохранено в истории.`,
    confirmLabel: "Вернуться к этой версии",
    busyLabel: "Восстанавливаем…",
    tone: "accent" as const,
  }),
  delete: (version: number) => ({
    title: `Удалить версию ${version}?`,
    text: "Действие нельзя отменить. Версия исчезнет из истории, текущий файл документа не изменится.",
    confirmLabel: "Удалить",
    busyLabel: "Удаляем…",
  }),
};
