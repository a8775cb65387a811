/*
 * Draws a notice with a cross to close it. It keeps no state: the parent decides whether it is
 * shown, and must stop rendering it after `onDismiss`.
 */
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Notice } from "../kit/controls/Notice.tsx";

/** Tells newcomers how documents come here. */
export function FirstUploadHint({ onDismiss }: { onDismiss: () => void }) {
  return (
    <Notice
      action={
        <IconButton
          icon="x"
          size={14}
          label="Скрыть подсказку"
          title="Больше не показывать"
          onClick={onDismiss}
        />
      }
    >
      Загрузите первый документ — можно фото или PDF. Нажмите «Загрузить файлы», названия предложим перед
      отправкой.
    </Notice>
  );
}
