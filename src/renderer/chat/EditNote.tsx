import { ComposerLine } from "../kit/Composer.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { Icon } from "../kit/Icon.tsx";

type Props = {
  isSaving: boolean;
  /** The question has got another text since the change was begun. */
  isOutdated: boolean;
  onCancel: () => void;
};

/** Says over the field that it holds an old question. */
export function EditNote({ isSaving, isOutdated, onCancel }: Props) {
  const words = isOutdated
    ? "Сообщение уже изменили — «Отправить» заменит его"
    : "Изменение сообщения — «Отправить» сохранит правку";
  return (
    <ComposerLine>
      <Icon name="squarePen" size={13} />
      {isSaving ? "Сохраняем правку…" : words}
      <Button small disabled={isSaving} onClick={onCancel}>
        Отмена
      </Button>
    </ComposerLine>
  );
}
