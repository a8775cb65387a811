/*
 * Puts the settings sections into one modal frame. Theme and text size are controlled from
 * outside: the cards show the values passed in and report a choice through the callbacks, so no
 * state is held here. Of the other sections only the push section is handed anything, the window's
 * group. Two blocks hang on optional callbacks and are left out when their callback is absent.
 */
import type { TextSize, Theme } from "../../main-domain/applicationCommands.ts";
import { Button } from "../kit/controls/Button.tsx";
import { RadioCards } from "../kit/controls/RadioCards.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { PushSettingsSection } from "../push/PushSettingsSection.tsx";
import { UpdateSettingsSection } from "../updates/UpdateSettingsSection.tsx";
import { VoiceSettingsSection } from "../voice/VoiceSettingsSection.tsx";
import { AboutSection } from "./AboutSection.tsx";
import { BackupsSection } from "./BackupsSection.tsx";
import { CompatibilitySection } from "./CompatibilitySection.tsx";
import { ShortcutsSection } from "./ShortcutsSection.tsx";
import { SyncSettingsSection } from "./SyncSettingsSection.tsx";
import "./SettingsModal.css";

type Props = {
  theme: Theme;
  onSetTheme: (theme: Theme) => void;
  /**
   * When absent, the cards mark "md".
   */
  textSize?: TextSize;
  onSetTextSize: (textSize: TextSize) => void;
  /** Opens the statistics of the active group; absent where there is none. */
  onOpenGraphInfo?: () => void;
  /** Opens the updates above the settings. */
  onOpenUpdates?: () => void;
  onClose: () => void;
  /** The window's group. */
  activeGroup?: string | null;
};

/**
 * `as const` keeps the values as the literals "light", "dark" and "system"; widened to string,
 * they would no longer say which themes can be chosen.
 */
const THEME_CHOICES = [
  { value: "light", label: "Светлая", hint: "индиго на светлом фоне" },
  { value: "dark", label: "Тёмная", hint: "глубокий индиго-ночью" },
  { value: "system", label: "Как в системе", hint: "следовать настройкам компьютера" },
] as const;

const TEXT_SIZE_CHOICES = [
  { value: "sm", label: "Мелкий" },
  { value: "md", label: "Обычный" },
  { value: "lg", label: "Крупный" },
] as const;

export function SettingsModal({
  theme,
  onSetTheme,
  textSize = "md",
  onSetTextSize,
  onOpenGraphInfo,
  onOpenUpdates,
  onClose,
  activeGroup = null,
}: Props) {
  // The frame and the button in its actions close through the same `onClose`. Nothing has to be
  // saved on the way out, since a choice on the cards is reported the moment it is made.
  return (
    <ModalFrame
      title="Настройки"
      closeLabel="Закрыть настройки"
      width={680}
      onClose={onClose}
      actions={<Button onClick={onClose}>Закрыть</Button>}
    >
      <div className="settings">
        <SettingsSection label="Оформление">
          <RadioCards label="Оформление" options={THEME_CHOICES} value={theme} onChange={onSetTheme} />
        </SettingsSection>
        <SettingsSection label="Размер текста">
          <RadioCards
            label="Размер текста"
            options={TEXT_SIZE_CHOICES}
            value={textSize}
            onChange={onSetTextSize}
          />
        </SettingsSection>
        <PushSettingsSection activeGroup={activeGroup} />
        <VoiceSettingsSection />
        <BackupsSection />
        <SyncSettingsSection />
        <UpdateSettingsSection />
        {onOpenUpdates && (
          <div className="settings-quiet">
            <Button tone="ghost" icon="history" onClick={onOpenUpdates}>
              Подробнее об обновлениях
            </Button>
          </div>
        )}
        <ShortcutsSection />
        <CompatibilitySection />
        <AboutSection />
        {onOpenGraphInfo && (
          <SettingsSection label="Для администратора">
            <div className="row">
              <Button
                onClick={() => {
                  // The settings go first, so that the statistics don't open while this modal
                  // still stands. The updates button leaves the settings open, because its window
                  // lies above them.
                  onClose();
                  onOpenGraphInfo();
                }}
              >
                Граф знаний
              </Button>
              <p className="note">Статистика базы знаний группы</p>
            </div>
          </SettingsSection>
        )}
      </div>
    </ModalFrame>
  );
}
