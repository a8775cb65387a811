/*
 * Lists the voice packages: an installed one as a group of voices to choose and hear, a missing
 * one as a row with its download. Commands run through act, which reads the status again after a
 * success and turns a failure into a notice. Download events come in apart from that, through
 * useVoiceStatus, and move the progress shown in the row.
 */
import { useId, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Package } from "../kit/controls/Package.tsx";
import { useNotice } from "../kit/hooks/useNotice.ts";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { formatMegabytes } from "../lib/format.ts";
import { useVoicePreview } from "./useVoicePreview.ts";
import { type Bundle, isRunning, percentOf, useVoiceStatus } from "./useVoiceStatus.ts";
import { VoiceOptionRow } from "./VoiceOptionRow.tsx";
import "./VoiceSettingsSection.css";

const KINDS = { kokoro: "Живые голоса", irina: "Лёгкий пакет" };

/** Who reads aloud, and the voices that can be fetched. */
export function VoiceSettingsSection() {
  // The rows of both packages get this one name, so that their voices make up a single choice
  // although each package has a radiogroup of its own.
  const radioName = useId();
  const [notice, setNotice] = useNotice();
  /** Shown at once, while it is still being stored. */
  const [chosen, setChosen] = useState<string | null>(null);
  const preview = useVoicePreview(() => setNotice("Пример голоса недоступен"));
  // A download can fail by an event instead of a rejected command, and then the catch in act would
  // not see it.
  const { status, bundles, error, reload } = useVoiceStatus(({ phase, message }) => {
    if (phase === "error") setNotice(`Ошибка скачивания: ${message ?? "не удалось"}`);
  });

  // Catches its own failures, so callers can go on after it without a try. When send fails, the
  // status is not read again.
  async function act(send: () => Promise<unknown>) {
    try {
      await send();
      await reload();
    } catch (error) {
      setNotice(errorMessage(error));
    }
  }

  async function choose(voiceId: string) {
    setChosen(voiceId);
    await act(async () => {
      await callDomain("voice.setVoice", { voiceId });
      setNotice("Голос выбран");
    });
    // Runs after a failure too, and the mark then falls back to the stored voice. If B is pressed
    // while A is still being stored, the end of A finds B here and leaves it; only the end of B
    // clears it.
    setChosen((newest) => (newest === voiceId ? null : newest));
  }

  return (
    <SettingsSection
      label="Голосовая озвучка"
      notice={notice}
      error={error && `Голос: ${error}`}
      reload={reload}
    >
      {bundles.map(({ engineId, ...bundle }) =>
        bundle.installed ? (
          <div key={engineId} className="voices" role="radiogroup" aria-label={bundle.label}>
            {bundle.voices.map((voice) => (
              <VoiceOptionRow
                key={voice.id}
                name={radioName}
                voice={voice}
                selected={voice.id === (chosen ?? status?.prefs.voice)}
                onSelect={() => choose(voice.id)}
                previewBusy={preview.playing === `${engineId}:${voice.id}`}
                onPreview={() => preview.play(engineId, voice.id)}
              />
            ))}
            <p className="note">
              {KINDS[engineId]} · {formatMegabytes(bundle.sizeBytes)}
            </p>
          </div>
        ) : (
          <MissingBundle
            key={engineId}
            bundle={bundle}
            onDownload={() => act(() => callDomain("voice.download", { engineId }))}
            onCancel={() => act(() => callDomain("voice.cancelDownload", { engineId }))}
          />
        ),
      )}
    </SettingsSection>
  );
}

type MissingBundleProps = {
  bundle: Omit<Bundle, "engineId">;
  onDownload: () => void;
  onCancel: () => void;
};

function MissingBundle({ bundle, onDownload, onCancel }: MissingBundleProps) {
  // The last event stays here after a download has ended, so isRunning decides by its phase
  // whether the row is busy. A progress of 0.426 reads as 43%.
  const { label, sizeNote, download } = bundle;
  return (
    <Package title={label} note={`Не установлен · ${sizeNote}`}>
      <Button
        busy={isRunning(download)}
        busyLabel={download && `Скачиваем ${percentOf(download)}`}
        onClick={onDownload}
      >
        Скачать
      </Button>
      {isRunning(download) && (
        <Button tone="ghost" onClick={onCancel}>
          Отменить
        </Button>
      )}
    </Package>
  );
}
