import { ComposerLine } from "../kit/Composer.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { Icon } from "../kit/Icon.tsx";

type Props = { isSaving: boolean; onCancel: () => void };

/** Says over the field that it holds an old question. */
export function EditNote({ isSaving, onCancel }: Props) {
  return (
    <ComposerLine>
      <Icon name="squarePen" size={13} />
      {isSaving ? "Сохраняем правку…" : "Изменение сообщения — «Отправить» сохранит правку"}
      <Button small disabled={isSaving} onClick={onCancel}>
        Отмена
      </Button>
    </ComposerLine>
  );
}
