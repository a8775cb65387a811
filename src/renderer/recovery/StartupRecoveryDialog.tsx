import type { Damage } from "../../domain/services/backup/DamageNews.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { formatRuDateTime } from "../lib/format.ts";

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

/** What the user should know when data or sign-ins went missing. Only its buttons close it. */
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
            <Button
              tone="accent"
              busy={recoveryBusy}
              busyLabel="Восстанавливаем…"
              autoFocus
              onClick={onRestore}
            >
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
  if (!secureWarning) return damage ? <DamageDialog damage={damage} onAck={onAckDamage} /> : null;
  const { dialogs } = secureWarning;
  return (
    <ModalFrame
      title="Ключи входа не найдены"
      layer="recovery"
      actions={
        <Button tone="accent" autoFocus onClick={onAckWarning}>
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

function DamageDialog({ damage: { place, shared, groups }, onAck }: { damage: Damage; onAck: () => void }) {
  const damaged = new Intl.ListFormat("ru").format([
    ...(shared ? ["общие данные приложения"] : []),
    ...groups.map((name) => `данные группы «${name}»`),
  ]);
  return (
    <ModalFrame
      title={place === "data" ? "Данные повреждены" : "Восстановлено не всё"}
      // A copy made in the settings shows the damage while they are open.
      layer="upper"
      actions={
        <Button tone="accent" autoFocus onClick={onAck}>
          Понятно
        </Button>
      }
    >
      {place === "data" ? (
        <p>
          На этом компьютере повреждены {damaged}. Новые резервные копии этого не исправят, но последняя целая
          копия сохранится. Вернуть из неё данные можно в настройках, в разделе «Резервные копии».
        </p>
      ) : (
        <p>В копии повреждены {damaged}. Вместо них остались прежние данные, всё остальное восстановлено.</p>
      )}
    </ModalFrame>
  );
}
