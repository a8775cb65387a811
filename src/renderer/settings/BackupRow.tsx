/*
 * Draws one backup as a list row with its date, size and three actions, and below them, on demand,
 * a summary of its contents. The row keeps no state of its own: the parent says whether it is
 * previewed or locked and carries out the actions. The contents are requested by the preview
 * itself, which is mounted only while it is open, so a closed row costs no call.
 */
import { useCallback, useId } from "react";
import type { BackupEntry } from "../../domain/services/backup/BackupFolder.ts";
import { bringIntoSight } from "../kit/bringIntoSight.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { formatBackupDate, formatBackupSize } from "../lib/format.ts";
import { describeGroupsToConnect } from "./describeGroupsToConnect.ts";
import "./BackupRow.css";

type Props = {
  backup: BackupEntry;
  isPreviewed: boolean;
  /** Something is being done to the backups; they can only be looked at. */
  isLocked: boolean;
  /**
   * Also closes the preview: the parent toggles it by the backup's uri.
   */
  onPreview: () => void;
  onRestore: () => void;
  onDelete: () => void;
};

export function BackupRow({ backup, isPreviewed, isLocked, onPreview, onRestore, onDelete }: Props) {
  // The three buttons read the same in every row; through this id they are described by the date
  // and size of their own backup.
  const nameId = useId();
  const size = formatBackupSize(backup.sizeBytes);
  return (
    <li className="backup">
      <span id={nameId} className="backup-name tabular">
        {formatBackupDate(backup.date)}
        {size && <span className="note"> · {size}</span>}
      </span>
      <Button tone="ghost" small aria-describedby={nameId} aria-expanded={isPreviewed} onClick={onPreview}>
        Просмотр
      </Button>
      <Button tone="ghost" small aria-describedby={nameId} disabled={isLocked} onClick={onRestore}>
        Восстановить
      </Button>
      <Button tone="ghost-danger" small aria-describedby={nameId} disabled={isLocked} onClick={onDelete}>
        Удалить
      </Button>
      {isPreviewed && <Preview uri={backup.uri} />}
    </li>
  );
}

/**
 * Shows the waiting line only while there is neither an error nor an answer.
 */
function Preview({ uri }: { uri: string }) {
  // The function changes only with the uri. An inline one would be new on every render, and
  // `useLiveData` would get a different reader each time.
  const readCounts = useCallback(() => callDomain("backups.preview", { uri }), [uri]);
  const { data: counts, error } = useLiveData(readCounts);
  return (
    <div className="backup-preview note" ref={bringIntoSight}>
      {error && <ErrorLine>Копия не читается: {error}</ErrorLine>}
      {!error && !counts && <span>Читаем содержимое…</span>}
      {counts && (
        <>
          <span>Диалогов: {counts.dialogs}</span>
          <span>Сообщений: {counts.messages}</span>
          <span>Документов: {counts.documents}</span>
          <span>Тегов: {counts.tags}</span>
          <span>Ключи входа: {counts.hasCredentials ? "в копии" : "нет"}</span>
          {counts.groupsToConnect.length > 0 && (
            <span>{describeGroupsToConnect(counts.groupsToConnect)}</span>
          )}
        </>
      )}
    </div>
  );
}
