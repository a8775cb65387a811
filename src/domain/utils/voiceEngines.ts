/** The package of voices that an engine speaks with. */
export type VoiceEngineId = "kokoro" | "irina";

/** The number under which the engine knows a voice. */
export type VoiceSid = { id: string; sid: number };

/** Where the engine of an installed package finds its files; all paths are absolute. */
export type EnginePaths = KokoroPaths | VitsPaths;

type KokoroPaths = {
  engine: "kokoro";
  model: string;
  voices: string;
  tokens: string;
  dataDir: string;
  /** Older installations lack this folder. */
  dictDir: string;
  voicesSid: VoiceSid[];
  /** The library that turns text into phonemes, with its data; added by the main process. */
  espeak?: EspeakPaths;
};

type VitsPaths = { engine: "vits"; model: string; tokens: string; dataDir: string; voicesSid: VoiceSid[] };

export type EspeakPaths = { libPath: string; dataPath: string };

/** Who speaks a text, and with which files. */
export type ResolvedVoiceEngine =
  | { ok: true; engineId: VoiceEngineId; voiceId: string; paths: EnginePaths; text: string }
  | { ok: false; reason: "no_bundle" };
