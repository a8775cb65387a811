import type { Samples } from "../../src/domain/utils/voiceMessages.ts";
import { comesLater } from "../../src/main-domain/comesLater.ts";

type Nothing = Record<never, never>;
type Done = { ok: true };

/** Commands that the main process answers itself, because the voice process belongs to it. */
export const SPEECH_COMMANDS = {
  "voice.ttsSpeak": comesLater<{ text: string; voiceId?: string }, Done & { reqId: number }>(),
  "voice.ttsPreload": comesLater<{ voiceId?: string }, Done>(),
  "voice.ttsStop": comesLater<Nothing, Done>(),
  "voice.ttsStatus": comesLater<Nothing, object>(),
  "voice.sttStart": comesLater<Nothing, Done>(),
  "voice.sttFeed": comesLater<{ samples: Samples }, Done>(),
  "voice.sttFinish": comesLater<Nothing, Done>(),
  "voice.sttCancel": comesLater<Nothing, Done>(),
};
