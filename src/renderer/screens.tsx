import { ModalFrame } from "./kit/ModalFrame.tsx";

// Screens that are still to come. Whoever builds one puts it in place of its line here.

export const UpdatesHubModal = modalToCome("Обновления приложения");

export const UpdateSettingsSection = nothingYet;
export const UpdateBanner = nothingYet;
export const UpdateChip = nothingYet;

// Each window gets its own set of properties; a placeholder knows only how to close.
type ModalProps = { onClose: () => void; visible?: boolean; open?: boolean; [property: string]: unknown };

function modalToCome(title: string) {
  return ({ onClose, visible = true, open = true }: ModalProps) =>
    visible &&
    open && (
      <ModalFrame title={title} onClose={onClose}>
        <p>Это окно появится в одном из следующих обновлений.</p>
      </ModalFrame>
    );
}

function nothingYet(_properties: Record<string, unknown>) {
  return null;
}
