import { Button } from "./kit/controls/Button.tsx";
import { EmptyState } from "./kit/controls/EmptyState.tsx";
import { ModalFrame } from "./kit/ModalFrame.tsx";
import "./screens.css";

// Screens that are still to come. Whoever builds one puts it in place of its line here.

export const ConferencesScreen = screenToCome("Видеоконференции");
export const ConferenceTab = screenToCome("Видеоконференция");

export const ConferenceJoinModal = modalToCome("Войти по ссылке");
export const UpdatesHubModal = modalToCome("Обновления приложения");

export const UpdateSettingsSection = nothingYet;
export const UpdateBanner = nothingYet;
export const UpdateChip = nothingYet;

// The router hands each screen its own set of properties; a placeholder knows only the way back.
type ScreenProps = { onHome: () => void; [property: string]: unknown };
type ModalProps = { onClose: () => void; visible?: boolean; open?: boolean; [property: string]: unknown };

function screenToCome(title: string) {
  return ({ onHome }: ScreenProps) => (
    <div className="screen-to-come">
      <EmptyState icon="hourglass" action={<Button onClick={onHome}>Ваши группы</Button>}>
        Раздел «{title}» появится в одном из следующих обновлений.
      </EmptyState>
    </div>
  );
}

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
