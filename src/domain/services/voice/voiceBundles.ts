import type { VoiceEngineId } from "../../utils/voiceEngines.ts";

/** The packages of voices that can be downloaded, by the engine that speaks with them. */
export const VOICE_BUNDLES: Record<VoiceEngineId, { dirName: string; label: string; sizeNote: string }> = {
  kokoro: {
    dirName: "kokoro-ru-v1.0",
    label: "Живые голоса (Светлана, Мария, Марина)",
    sizeNote: "≈330 МБ",
  },
  irina: { dirName: "irina-v1.0", label: "Ирина — лёгкий пакет", sizeNote: "≈80 МБ" },
};
