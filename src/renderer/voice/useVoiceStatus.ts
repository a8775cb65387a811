import { useEffect, useEffectEvent, useState } from "react";
import type { VoiceEvents } from "../../domain/utils/bridgeEvents.ts";
import type { VoiceEngineId } from "../../domain/utils/voiceEngines.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { type Answer, callDomain, onVoiceEvent } from "../lib/desktopBridge.ts";

export type VoiceDownloadEvent = VoiceEvents["voice-download"];
type BundleInfo = Answer<"voice.status">["bundles"][VoiceEngineId];
/** Of a package, with what was last heard of its download. */
export type Bundle = Omit<BundleInfo, "downloading"> & {
  engineId: VoiceEngineId;
  download: VoiceDownloadEvent | null;
};

const readStatus = () => callDomain("voice.status");

/** The packages of voices and who was chosen, kept up to date while they change. */
export function useVoiceStatus(onDownload?: (download: VoiceDownloadEvent) => void) {
  const { data: status, error, reload } = useLiveData(readStatus);
  // Whatever happens after the answer is told, so news are always newer than it.
  const [news, setNews] = useState<Partial<Record<VoiceEngineId, VoiceDownloadEvent>>>({});

  const take = useEffectEvent((download: VoiceDownloadEvent) => {
    setNews((old) => ({ ...old, [download.engineId]: download }));
    if (download.phase === "done") reload();
    onDownload?.(download);
  });
  useEffect(
    () =>
      onVoiceEvent(({ kind, payload }) => {
        if (kind === "voice-download") take(payload);
        if (kind === "voices-changed") reload();
      }),
    [reload],
  );

  const bundles = (["kokoro", "irina"] as const).flatMap((engineId): Bundle[] => {
    if (!status) return [];
    const { downloading, ...info } = status.bundles[engineId];
    return [{ ...info, engineId, download: news[engineId] ?? downloading }];
  });
  return { status, bundles, error, reload };
}

export function isRunning(download: VoiceDownloadEvent | null): download is VoiceDownloadEvent {
  return download !== null && ["manifest", "downloading", "preparing"].includes(download.phase);
}

export const percentOf = ({ progress }: VoiceDownloadEvent) => `${Math.round(progress * 100)}%`;
