import type { EnginePaths, VoiceEngineId, VoiceSid } from "./voiceEngines.ts";

// What the main process and the voice process tell each other: one table for each direction, by the `type` of the
// message.

export type VoiceMessage<Messages> = {
  [Type in keyof Messages]: { type: Type } & Messages[Type];
}[keyof Messages];

type Nothing = Record<never, never>;

/** Mono, nominally between -1 and 1. */
export type Samples = Float32Array | number[];

/** Silence between two pieces of a text, which the window adds. */
export const GAP_S = 0.2;

/** Begins the message of a "tts:error" only when this build of the application lacks the speech library. */
export const SPEECH_MODULE_MISSING = "speech module missing";

export type VoiceRequests = {
  "worker:hello": Nothing;
  "tts:init": { engineId: VoiceEngineId; paths: EnginePaths; sid: VoiceSid[] };
  /** Ends the text that is being spoken. */
  "tts:speak": { reqId: number; text: string; voiceId?: string };
  "tts:stop": Nothing;
  "stt:init": { modelDir: string };
  /** At 16000 samples per second. */
  "stt:feed": { samples: Samples };
  "stt:finish": Nothing;
  "stt:cancel": Nothing;
};

export type VoiceReports = {
  /** From now on the process takes messages. */
  "worker:hello": Nothing;
  "tts:ready": {
    engineId: VoiceEngineId;
    sampleRate: number;
    numSpeakers?: number;
    pipeline: "kokoro-custom" | "sherpa";
  };
  /** `engineId` tells which engine could not be made ready; without it something else went wrong. */
  "tts:error": { engineId?: VoiceEngineId; message: string };
  /** Each request ends with exactly one of "done", "stopped" and "error". */
  "tts:state": {
    reqId: number;
    state: "preparing" | "playing" | "done" | "stopped" | "error";
    engineId?: VoiceEngineId;
    /** How long the first sound took, told with it and at the end; not there when the text was empty. */
    firstChunkMs?: number;
    message?: string;
  };
  /** `index` counts the pieces of a text from 0; `done` marks the last one. */
  "tts:chunk": { reqId: number; index: number; samples: Samples; sampleRate: number; done: boolean };
  "stt:ready": Nothing;
  "stt:error": { message: string };
  /** With `isEndpoint` the whole text of a segment that has ended, else the text so far of the present one. */
  "stt:partial": { text: string; isEndpoint: boolean };
  /** All segments of the dictation. */
  "stt:final": { text: string };
};
