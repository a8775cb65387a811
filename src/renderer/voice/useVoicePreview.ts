/*
 * Fetches a voice sample and plays it. Each play and the unmount raise a counter, and an older
 * turn that finds it changed leaves the state alone.
 */
import { useCallback, useEffect, useRef, useState } from "react";
import type { VoiceEngineId } from "../../domain/utils/voiceEngines.ts";
import { callDomain } from "../lib/desktopBridge.ts";

/** Plays samples of voices, one at a time. */
export function useVoicePreview(onFailure: () => void) {
  /** The engine id, a colon and the voice id. */
  const [playing, setPlaying] = useState<string | null>(null);
  const sound = useRef<HTMLAudioElement>(null);
  const newest = useRef(0);

  const stop = useCallback(() => {
    // Pausing is not enough while a sample is still being fetched; the new number makes that turn
    // give up when its data arrives.
    newest.current++;
    sound.current?.pause();
  }, []);
  useEffect(() => stop, [stop]);

  async function play(engineId: VoiceEngineId, voiceId: string) {
    stop();
    // Read after stop, which has just raised it.
    const turn = newest.current;
    const isNewest = () => turn === newest.current;
    const end = () => isNewest() && setPlaying(null);
    setPlaying(`${engineId}:${voiceId}`);
    try {
      const { base64 } = await callDomain("voice.readPreview", { engineId, voiceId });
      if (!isNewest()) return;
      const sample = new Audio(`data:audio/wav;base64,${base64}`);
      sound.current = sample;
      sample.onended = end;
      sample.onerror = end;
      await sample.play();
    } catch {
      // Pausing a sample that is about to start rejects its play(), which is no failure to report.
      if (!isNewest()) return;
      setPlaying(null);
      onFailure();
    }
  }

  return { playing, play };
}
