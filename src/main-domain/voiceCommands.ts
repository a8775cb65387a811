import type { ResolvedVoiceEngine } from "../domain/utils/voiceEngines.ts";
import { comesLater } from "./comesLater.ts";

/** The voices on this computer. Speech itself belongs to the main process. */
export const VOICE_COMMANDS = {
  "voice.status": comesLater(),
  "voice.resolveEngine": comesLater<{ text?: string; voiceId?: string }, ResolvedVoiceEngine>(),
  "voice.download": comesLater(),
  "voice.cancelDownload": comesLater(),
  "voice.deleteBundle": comesLater(),
  "voice.setVoice": comesLater(),
  "voice.getAutoPlayDialog": comesLater(),
  "voice.setAutoPlayDialog": comesLater(),
  "voice.markSlowHint": comesLater(),
  "voice.readPreview": comesLater(),
};
