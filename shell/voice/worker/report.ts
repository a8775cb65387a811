import type { VoiceReports } from "../../../src/domain/utils/voiceMessages.ts";

/**
 * Tells the main process. Fulfilled when the message has left, which a long computation right behind it would hold up;
 * also when nobody is there any more.
 */
export function report<Type extends keyof VoiceReports>(type: Type, fields: VoiceReports[Type]) {
  return new Promise<void>((resolve) => {
    process.send?.({ type, ...fields }, undefined, undefined, () => resolve());
  });
}

/** The main process adds what this process prints to its log of speech. */
export const log = (text: string) => console.log(`[sherpa-worker] ${text}`);
