/*
 * Shows a card for each voice package, sends the button pressed on it as a command to the domain
 * layer and then reads the status again. Progress takes another way: useVoiceStatus hears the
 * download events, updates the bundles and hands each event to the callback here, which passes the
 * first finished one to the owner. Errors from commands and from reading the status share one
 * line.
 */
import { useRef, useState } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import type { VoiceEngineId } from "../../domain/utils/voiceEngines.ts";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { callDomain } from "../lib/desktopBridge.ts";
import { useVoiceStatus } from "./useVoiceStatus.ts";
import { type BundleAction, VoiceBundleCard } from "./VoiceBundleCard.tsx";

type Props = {
  /** Why the dialog is needed although there is a package: with what is here nothing could be read. */
  failure?: string;
  onClose: () => void;
  /** Told of the first package that arrives while the dialog is open. */
  onInstalled?: (engineId: VoiceEngineId) => void;
};

const COMMANDS = {
  download: "voice.download",
  cancel: "voice.cancelDownload",
  delete: "voice.deleteBundle",
} as const;

/** Fetches and removes the voices that read aloud. */
export function VoiceBundlesModal({ failure: firstFailure, onClose, onInstalled }: Props) {
  // The prop gives only the first value. A later change of it from outside does not show while the
  // dialog stays mounted.
  const [failure, setFailure] = useState(firstFailure ?? null);
  // A ref, because it has to count at once for a second "done" that arrives before the next
  // render.
  const hasTold = useRef(false);
  const { bundles, error, reload } = useVoiceStatus(({ phase, engineId }) => {
    if (phase !== "done" || hasTold.current) return;
    hasTold.current = true;
    onInstalled?.(engineId);
  });

  async function act(engineId: VoiceEngineId, action: BundleAction) {
    try {
      await callDomain(COMMANDS[action], { engineId });
      // This also takes away the reason the dialog was opened with, once a command has gone
      // through.
      setFailure(null);
      await reload();
    } catch (error) {
      setFailure(errorMessage(error));
    }
  }

  // A failed command, or the opening reason, hides an error in reading the status until a command
  // succeeds.
  const shownError = failure ?? error;
  return (
    <ModalFrame
      title="Голосовая озвучка"
      width={520}
      grows
      onClose={onClose}
      actions={<Button onClick={onClose}>Закрыть</Button>}
    >
      <p>
        Чтобы ответы читались вслух, скачайте голосовой пакет. Первый раз — при нажатии кнопки озвучки у
        ответа.
      </p>
      {shownError && <ErrorLine>{shownError}</ErrorLine>}
      {bundles.length === 0 && <p className="note">Загрузка…</p>}
      {bundles.map((bundle) => (
        <VoiceBundleCard
          key={bundle.engineId}
          info={bundle}
          onAction={(action) => act(bundle.engineId, action)}
        />
      ))}
    </ModalFrame>
  );
}
