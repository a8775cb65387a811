import { comesLater } from "../../src/main-domain/comesLater.ts";

/** Commands that the main process answers itself, because the voice process belongs to it. */
export const SPEECH_COMMANDS = {
  "voice.ttsSpeak": comesLater(),
  "voice.ttsPreload": comesLater(),
  "voice.ttsStop": comesLater(),
  "voice.ttsStatus": comesLater(),
  "voice.sttStart": comesLater(),
  "voice.sttFeed": comesLater(),
  "voice.sttFinish": comesLater(),
  "voice.sttCancel": comesLater(),
};
