/*
 * Lists the backups and lets the user create, preview, restore or delete them. Restoring and
 * deleting go through `question`: a row's button sets it, a dialog shows it, and only confirming
 * starts the work. `busy` is shared by all three operations and locks the create button and every
 * row while one runs. With `only` the section serves to put back a damaged part: creating is not
 * offered, and the list stops at the backups made up to `savedAt`, that date included.
 */
import { useState } from "react";
import type { BackupEntry } from "../../domain/services/backup/BackupFolder.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { useNotice } from "../kit/hooks/useNotice.ts";
import { Icon } from "../kit/Icon.tsx";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { formatBackupDate } from "../lib/format.ts";
import { BackupRow } from "./BackupRow.tsx";
import { describeGroupsToConnect } from "./describeGroupsToConnect.ts";
import "./BackupsSection.css";

/** What is put back after damage or a loss; `savedAt` tells when a backup last had it. */
type Part = { databases: string[]; title: string; savedAt: string | undefined };

type SignIns = Answer<"backups.signIns">;

/** Whoever becomes another user unasked is worse off than who reads of it in vain. */
const UNKNOWN_SIGN_INS: SignIns = { areReplaced: true, groupsToConnect: [] };

const readBackups = () => callDomain("backups.list", {});

/**
 * The restore text is part of the question because it is composed from an answer that must arrive
 * before the dialog opens.
 */
type Question = { backup: BackupEntry } & ({ about: "restore"; text: string } | { about: "delete" });

/** Without `only` a backup replaces everything. */
export function BackupsSection({ only }: { only?: Part }) {
  const { data: listing, error, reload } = useLiveData(readBackups);
  const [notice, setNotice] = useNotice();
  // Any value locks the rows, while the value itself picks which button or dialog shows its busy
  // label. Previews stay available throughout.
  const [busy, setBusy] = useState<"create" | "restore" | "delete" | null>(null);
  const [question, setQuestion] = useState<Question | null>(null);
  // One uri for the whole list, so at most one preview is open: opening another closes the first.
  const [previewedUri, setPreviewedUri] = useState<string | null>(null);
  // Later backups were made without what was lost.
  const backups = listing?.items.filter(({ date }) => !only?.savedAt || date <= only.savedAt) ?? [];

  async function create() {
    setBusy("create");
    try {
      await callDomain("backups.create", {});
      setNotice("Копия создана");
      reload();
    } catch (error) {
      setNotice(`Не удалось создать копию: ${errorMessage(error)}`);
    }
    // Reached after success and failure alike, so a failed attempt unlocks the section again.
    setBusy(null);
  }

  // The dialog opens only once the sign-ins are known. If they cannot be read, the fallback takes
  // their place, so the user is still asked, and warned that the sign-ins will be replaced.
  async function askToRestore(backup: BackupEntry) {
    const { uri } = backup;
    // Without `only` the connections are replaced, too.
    const signIns = only ? null : await callDomain("backups.signIns", { uri }).catch(() => UNKNOWN_SIGN_INS);
    setQuestion({ about: "restore", backup, text: describeRestore(backup, only, signIns) });
  }

  async function restore({ uri }: BackupEntry) {
    setBusy("restore");
    try {
      // Without `only` the list of databases is undefined, which stands for a full restore.
      await callDomain("backups.restore", { uri, only: only?.databases });
      // Skipped when the call throws, so after a failure the dialog stays open and the user can
      // confirm again or cancel.
      setQuestion(null);
      // Busy for good: every window starts afresh in a moment.
      setNotice("Копия восстановлена — приложение перезагружается…");
    } catch (error) {
      setNotice(`Не удалось восстановить: ${errorMessage(error)}`);
      // Unlocks after a failure only. Moving this behind the `try`, as in `create` and `remove`,
      // would let the user start another operation while the windows are about to reload.
      setBusy(null);
    }
  }

  async function remove({ uri, fileName }: BackupEntry) {
    setBusy("delete");
    try {
      await callDomain("backups.delete", { uri, fileName });
      // As with restoring, the dialog closes only on success; the list is then read again, so that
      // the deleted row goes.
      setQuestion(null);
      setNotice("Копия удалена");
      reload();
    } catch (error) {
      setNotice(`Не удалось удалить: ${errorMessage(error)}`);
    }
    setBusy(null);
  }

  return (
    <SettingsSection
      label="Резервные копии"
      notice={notice}
      error={error && `Копии: ${error}`}
      reload={reload}
      loading={!listing}
    >
      {listing && (
        <>
          <p className="note">
            Папка копий:{" "}
            <span className="backups-folder" title={listing.dir}>
              {listing.dir}
            </span>
          </p>
          {!only && (
            <div>
              <Button
                icon="plus"
                busy={busy === "create"}
                busyLabel="Создаём копию…"
                disabled={busy !== null}
                onClick={create}
              >
                Создать копию
              </Button>
            </div>
          )}
          {backups.length === 0 ? (
            <p className="note">Копий пока нет</p>
          ) : (
            <>
              <ul className="backups">
                {backups.map((backup) => (
                  <BackupRow
                    key={backup.uri}
                    backup={backup}
                    isPreviewed={backup.uri === previewedUri}
                    isLocked={busy !== null}
                    onPreview={() => setPreviewedUri((uri) => (uri === backup.uri ? null : backup.uri))}
                    onRestore={() => askToRestore(backup)}
                    onDelete={() => setQuestion({ about: "delete", backup })}
                  />
                ))}
              </ul>
              <p className="backups-hint note">
                <Icon name="info" size={14} />
                Перед восстановлением приложение само сохранит текущее состояние отдельной копией
              </p>
            </>
          )}
        </>
      )}
      {question?.about === "restore" && (
        <ConfirmDialog
          title="Восстановить из копии?"
          text={question.text}
          confirmLabel="Восстановить"
          busyLabel="Восстанавливаем…"
          busy={busy === "restore"}
          tone="accent"
          isFinal
          onConfirm={() => restore(question.backup)}
          onCancel={() => setQuestion(null)}
        />
      )}
      {question?.about === "delete" && (
        <ConfirmDialog
          title="Удалить копию?"
          text={`Копия от ${formatBackupDate(question.backup.date)} будет удалена безвозвратно.`}
          confirmLabel="Удалить"
          busyLabel="Удаляем…"
          busy={busy === "delete"}
          onConfirm={() => remove(question.backup)}
          onCancel={() => setQuestion(null)}
        />
      )}
    </SettingsSection>
  );
}

/**
 * Builds the text of the restore dialog from the sentences that apply. For a full restore whose
 * sign-ins could not be read it says that current data will be replaced, that the sign-ins will
 * become those of the copy, and that the application will restart. For a part it names the part,
 * adds that everything else stays, and leaves out the sign-ins, since `signIns` is null there. The
 * final trim removes the space that an empty last sentence would leave behind.
 */
function describeRestore({ date }: BackupEntry, only: Part | undefined, signIns: SignIns | null) {
  // With a known `savedAt` the user may have written into the part since the loss, and the text
  // says that this is replaced as well.
  const since = only?.savedAt ? ", включая то, что вы написали там после пропажи" : "";
  const replaced = only ? `Будут заменены только ${only.title}${since}` : "Текущие данные будут заменены";
  return [
    `Копия от ${formatBackupDate(date)}. ${replaced} (сначала создастся страховочная копия).`,
    ...(only ? ["Всё остальное, включая подключения групп, останется как есть."] : []),
    ...(signIns?.areReplaced ? ["Входы в группы тоже станут такими, как в копии."] : []),
    "После восстановления приложение перезагрузится.",
    describeGroupsToConnect(signIns?.groupsToConnect ?? []),
  ]
    .join(" ")
    .trim();
}
