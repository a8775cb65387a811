/*
 * Shows at most one startup notice at a time, in a fixed order: the offer to restore a backup,
 * then missing sign-in keys, then damaged data. The caller owns these three states, and the
 * buttons only report back, so a notice goes away when the caller clears its state. The one state
 * kept here is whether a damage notice has been swapped for the list of backups. That list closes
 * together with the notice it came from.
 */
import { useState } from "react";
import type { Damage } from "../../domain/services/backup/DamageNews.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { formatBackupDate, formatRuDateTime } from "../lib/format.ts";
import { BackupsSection } from "../settings/BackupsSection.tsx";

/**
 * Null in recovery, secureWarning or damage means there is nothing to tell. recoveryBusy locks
 * both buttons of the restore offer, so that starting afresh can't cut into a running restore.
 */
type Props = {
  recovery: { backup: { created_at?: number | null } } | null;
  recoveryBusy: boolean;
  onRestore: () => void;
  onSkipRecovery: () => void;
  secureWarning: { dialogs: number } | null;
  onAckWarning: () => void;
  damage: Damage | null | undefined;
  onAckDamage: () => void;
};

/**
 * Keyed by the place of a damage: found in the data on this computer, in a backup while restoring
 * it, or as data that is gone. A new place needs a title here and a paragraph in DamageDialog.
 */
const TITLES = { data: "Данные повреждены", backup: "Восстановлено не всё", lost: "Данные не найдены" };

/**
 * What the user should know when data or sign-ins went missing. Only its buttons close it, and none has the focus: it may
 * come while he is typing.
 */
export function StartupRecoveryDialog({
  recovery,
  recoveryBusy,
  onRestore,
  onSkipRecovery,
  secureWarning,
  onAckWarning,
  damage,
  onAckDamage,
}: Props) {
  // Goes first because it is about empty data, where the other notices would make little sense. A
  // copy without a date is still offered; the sentence then just leaves the date out.
  if (recovery) {
    const { created_at } = recovery.backup;
    return (
      <ModalFrame
        title="Обнаружена потеря данных"
        layer="recovery"
        actions={
          <>
            <Button disabled={recoveryBusy} onClick={onSkipRecovery}>
              Начать заново
            </Button>
            <Button tone="accent" busy={recoveryBusy} busyLabel="Восстанавливаем…" onClick={onRestore}>
              Восстановить
            </Button>
          </>
        }
      >
        <p>
          Данные приложения пусты: нет ни диалогов, ни групп. Есть резервная копия
          {created_at ? ` от ${formatRuDateTime(created_at)}` : ""}. Восстановить из неё? Вернутся диалоги,
          документы и подключения групп.
        </p>
      </ModalFrame>
    );
  }
  // Damage waits until both other notices are gone. useRecovery keeps it in a queue, so it is not
  // lost meanwhile and appears once they are answered.
  if (!secureWarning) {
    // Without a key the next news would take the second half of a double click that was meant for this one.
    return damage ? <DamageDialog key={JSON.stringify(damage)} damage={damage} onAck={onAckDamage} /> : null;
  }
  // With no dialogs the text speaks of the groups' local data instead, to avoid saying that 0
  // dialogs were kept.
  const { dialogs } = secureWarning;
  return (
    <ModalFrame
      title="Ключи входа не найдены"
      layer="recovery"
      actions={
        <Button tone="accent" onClick={onAckWarning}>
          Понятно
        </Button>
      }
    >
      <p>
        {dialogs > 0
          ? `Данные сохранились (${dialogs} диалогов), но сохранённые ключи входа недоступны — система не выдала их приложению.`
          : "Локальные данные групп сохранились, но сохранённые ключи входа недоступны — система не выдала их приложению."}{" "}
        Подключите группы заново (адрес и пароль те же) — данные подтянутся из локальной копии.
      </p>
    </ModalFrame>
  );
}

/**
 * Tells of one damage in two steps, the notice and then, if the user wants it, the backups. The
 * key given by the parent makes each new damage start again at the notice with areBackupsOpen
 * false.
 */
function DamageDialog({ damage, onAck }: { damage: Damage; onAck: () => void }) {
  const [areBackupsOpen, setAreBackupsOpen] = useState(false);
  const { place, databases, savedAt } = damage;
  // Joins the names as a Russian list, used in the texts and as the title of the backups. A null
  // group stands for the data shared by the application: null and "sales" give "общие данные
  // приложения и данные группы «sales»".
  const concerned = new Intl.ListFormat("ru").format(
    databases.map(({ group }) => (group === null ? "общие данные приложения" : `данные группы «${group}»`)),
  );
  // The damage is acknowledged only when this list closes. Doing it on opening would make the
  // caller drop the damage and take the list off the screen with it. BackupsSection gets the short
  // names to narrow it to the affected databases, while the visible names serve only as its title.
  if (areBackupsOpen) {
    const close = () => {
      setAreBackupsOpen(false);
      onAck();
    };
    // The backups of the settings, which nobody reaches before he has signed in.
    return (
      <ModalFrame
        key="backups"
        title="Восстановление данных"
        width={620}
        onClose={close}
        closeOnEscape={false}
        closeOnBackdrop={false}
        actions={<Button onClick={close}>Закрыть</Button>}
      >
        <BackupsSection
          only={{ databases: databases.map(({ shortName }) => shortName), title: concerned, savedAt }}
        />
      </ModalFrame>
    );
  }

  // A failed restore has just a button to confirm, as the backup itself was the damaged part. The
  // other two places also offer the backups, and that button only switches the view without
  // acknowledging anything.
  return (
    <ModalFrame
      title={TITLES[place]}
      // A copy made in the settings shows the damage while they are open.
      layer="upper"
      actions={
        place === "backup" ? (
          <Button tone="accent" onClick={onAck}>
            Понятно
          </Button>
        ) : (
          <>
            <Button onClick={onAck}>Не сейчас</Button>
            <Button tone="accent" onClick={() => setAreBackupsOpen(true)}>
              Открыть резервные копии
            </Button>
          </>
        )
      }
    >
      {place === "data" && (
        <p>
          На этом компьютере повреждены {concerned}. Новые резервные копии этого не исправят, но последняя
          целая копия сохранится: из неё данные можно вернуть.
        </p>
      )}
      {place === "backup" && (
        <p>
          Из копии не удалось вернуть {concerned}. Вместо них остались прежние данные, всё остальное
          восстановлено.
        </p>
      )}
      {place === "lost" && (
        <p>
          С этого компьютера пропали {concerned}. Всё, что есть на сервере, загрузится само. Остальное можно
          вернуть из резервной копии от {formatBackupDate(savedAt)}.
        </p>
      )}
    </ModalFrame>
  );
}
