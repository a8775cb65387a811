/*
 * Puts the Linux install actions into a modal for a package that is already downloaded. It holds
 * no state: the owner decides when it is open, and news of a lost file passes straight through to
 * it.
 */
import { Button } from "../kit/controls/Button.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { UpdateLinuxInstallActions } from "./UpdateLinuxInstallActions.tsx";

/**
 * `version` is a finished label. The dialog does not close itself on `onNeedRedownload`, so the
 * owner has to.
 */
type Props = { version: string; onClose: () => void; onNeedRedownload: (reason: string) => void };

/** Where only the user can install what was downloaded. */
export function UpdateInstallDialog({ version, onClose, onNeedRedownload }: Props) {
  return (
    <ModalFrame
      title="Установить обновление"
      label="Установка обновления"
      grows
      width={660}
      onClose={onClose}
      actions={<Button onClick={onClose}>Позже</Button>}
    >
      <p>Версия {version} скачана в папку «Загрузки» и проверена.</p>
      <p>
        На Linux приложение не может установить себя само — установите скачанный файл: скопируйте команду и
        вставьте её в терминал.
      </p>
      <UpdateLinuxInstallActions onNeedRedownload={onNeedRedownload} />
    </ModalFrame>
  );
}
