import { useId } from "react";
import type { TextSize, Theme } from "../../main-domain/applicationCommands.ts";
import { Button } from "../kit/controls/Button.tsx";
import { RadioCard } from "../kit/controls/RadioCard.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { PushSettingsSection, UpdateSettingsSection, VoiceSettingsSection } from "../screens.tsx";
import { AboutSection } from "./AboutSection.tsx";
import { BackupsSection } from "./BackupsSection.tsx";
import { CompatibilitySection } from "./CompatibilitySection.tsx";
import { ShortcutsSection } from "./ShortcutsSection.tsx";
import { SyncSettingsSection } from "./SyncSettingsSection.tsx";
import "./SettingsModal.css";

type Props = {
  theme: Theme;
  onSetTheme: (theme: Theme) => void;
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

const THEME_CHOICES = [
  { key: "light", label: "Светлая", hint: "индиго на светлом фоне" },
  { key: "dark", label: "Тёмная", hint: "глубокий индиго-ночью" },
  { key: "system", label: "Как в системе", hint: "следовать настройкам компьютера" },
] as const;

const TEXT_SIZE_CHOICES = [
  { key: "sm", label: "Мелкий" },
  { key: "md", label: "Обычный" },
  { key: "lg", label: "Крупный" },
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
  return (
    <ModalFrame
      title="Настройки"
      closeLabel="Закрыть настройки"
      width={680}
      onClose={onClose}
      actions={<Button onClick={onClose}>Закрыть</Button>}
    >
      <div className="settings">
        <Choice label="Оформление" choices={THEME_CHOICES} chosen={theme} onChoose={onSetTheme} />
        <Choice
          label="Размер текста"
          choices={TEXT_SIZE_CHOICES}
          chosen={textSize}
          onChoose={onSetTextSize}
        />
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

type ChoiceProps<Key> = {
  label: string;
  choices: readonly { key: Key; label: string; hint?: string }[];
  chosen: Key;
  onChoose: (key: Key) => void;
};

function Choice<Key extends string>({ label, choices, chosen, onChoose }: ChoiceProps<Key>) {
  // Every hub of the window can have its settings open, and each needs radio buttons of its own.
  const name = useId();
  return (
    <SettingsSection label={label}>
      <div className="settings-choice" role="radiogroup" aria-label={label}>
        {choices.map(({ key, label, hint }) => (
          <RadioCard
            key={key}
            name={name}
            label={label}
            hint={hint}
            selected={key === chosen}
            onSelect={() => onChoose(key)}
          />
        ))}
      </div>
    </SettingsSection>
  );
}
