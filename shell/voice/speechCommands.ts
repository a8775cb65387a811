/*
 * Maps command names to calls of the voice bridge, which holds all the state. Speaking and
 * preloading first look up an engine for the request and hand the bridge the promise of it, while
 * dictation needs only the model folder among the resources.
 */
import { join } from "node:path";
import type { EnginePaths, ResolvedVoiceEngine } from "../../src/domain/utils/voiceEngines.ts";
import type { Samples } from "../../src/domain/utils/voiceMessages.ts";
import { orEmpty } from "../../src/main-domain/orEmpty.ts";
import { noBundle, type VoiceBridge } from "./VoiceBridge.ts";

/**
 * For commands that read nothing from their request.
 */
type Nothing = Record<never, never>;
type Voice = { voiceId?: string };
type Options = {
  voiceBridge: VoiceBridge;
  resolveEngine: (request: Voice & { text?: string }) => Promise<ResolvedVoiceEngine>;
  resourcesFolder: string;
};

/**
 * Derived from the function, so that the names and requests of the commands are written down only
 * once.
 */
export type SpeechCommands = ReturnType<typeof createSpeechCommands>;

/** Commands that the main process answers itself, because the voice process belongs to it. */
export function createSpeechCommands({ voiceBridge, resolveEngine, resourcesFolder }: Options) {
  async function engineFor(request: Voice & { text?: string }) {
    const engine = await resolveEngine(request);
    // Whatever the reason, the caller gets this one error. As the function is async, it reaches
    // the bridge as a rejected promise and not as a throw.
    if (!engine.ok) throw noBundle("Голосовой пакет не установлен");
    return { ...engine, paths: withEspeak(engine.paths, join(resourcesFolder, "voice-espeak")) };
  }

  return {
    "voice.ttsSpeak": orEmpty((request: Voice & { text: string }) => voiceBridge.speak(engineFor(request))),
    "voice.ttsPreload": orEmpty((request: Voice) => voiceBridge.preload(engineFor(request))),
    "voice.ttsStop": (_: Nothing) => voiceBridge.stop(),
    "voice.ttsStatus": async (_: Nothing) => voiceBridge.status(),
    "voice.sttStart": (_: Nothing) =>
      voiceBridge.sttStart({ modelDir: join(resourcesFolder, "models", "sherpa-ru") }),
    "voice.sttFeed": ({ samples }: { samples: Samples }) => voiceBridge.sttFeed({ samples }),
    "voice.sttFinish": (_: Nothing) => voiceBridge.sttFinish(),
    "voice.sttCancel": (_: Nothing) => voiceBridge.sttCancel(),
  };
}

/** Names the place where a package of the application may bring espeak-ng; the voice process looks what is there. */
function withEspeak(paths: EnginePaths, folder: string): EnginePaths {
  // Only the paths of this engine have a place for espeak-ng; others pass through unchanged.
  if (paths.engine !== "kokoro") return paths;
  const library =
    process.platform === "win32" ? join("win-x64", "espeak-ng.dll") : join("linux-x64", "libespeak-ng.so");
  // A copy, so that the object the resolver gave is not altered.
  return { ...paths, espeak: { libPath: join(folder, library), dataPath: join(folder, "espeak-data") } };
}
