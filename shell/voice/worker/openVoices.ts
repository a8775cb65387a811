import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { errorMessage } from "../../../src/domain/utils/errorMessage.ts";
import type { EnginePaths, EspeakPaths, VoiceSid } from "../../../src/domain/utils/voiceEngines.ts";
import type { VoiceReports } from "../../../src/domain/utils/voiceMessages.ts";
import { createKokoro } from "./createKokoro.ts";
import { openSherpaVoices } from "./openSherpaVoices.ts";
import { log } from "./report.ts";
import { loadSherpa, SHERPA_ENGINE } from "./sherpa.ts";

/** The voices of one package. */
export type Voices = Omit<VoiceReports["tts:ready"], "engineId"> & {
  /** Gets ready for one text. Without a voice, or for an unknown one, the package decides. */
  choose: (voiceId?: string) => Speaker;
};

type Speaker = {
  /** The pieces in which a sentence is spoken. */
  read: (sentence: string) => string[];
  speak: (piece: string) => Promise<Float32Array>;
};

type KokoroPaths = Extract<EnginePaths, { engine: "kokoro" }>;

/** On Windows there is none. */
const SYSTEM_ESPEAK = process.platform === "win32" ? null : "libespeak-ng.so.1";

export async function openVoices(paths: EnginePaths, sids: VoiceSid[]): Promise<Voices> {
  const sherpa = await loadSherpa();
  const kokoro = paths.engine === "kokoro" ? await openKokoroVoices(paths) : null;
  return kokoro ?? openSherpaVoices(sherpa, paths, sids);
}

/** Null when they can't be had; the speech library then reads and speaks alone. */
async function openKokoroVoices({ dictDir, dataDir, espeak }: KokoroPaths): Promise<Voices | null> {
  const foundEspeak = espeak ? findEspeak(espeak, dataDir) : null;
  const hasDictionary = existsSync(join(dictDir, "accents.bin"));
  if (!foundEspeak || !hasDictionary) {
    const found = `espeak=${foundEspeak !== null}, словарь=${hasDictionary}`;
    log(`kokoro custom pipeline: нет ресурсов (${found}) → sherpa-путь`);
    return null;
  }
  try {
    const kokoro = await createKokoro({
      bundleDir: dirname(dictDir),
      espeak: foundEspeak,
      numThreads: SHERPA_ENGINE.numThreads,
    });
    const [loadedMs, engineLoadedMs] = [kokoro.loadedMs, kokoro.engineLoadedMs].map(Math.round);
    const voiceIds = kokoro.voiceIds.join(",");
    log(`kokoro custom pipeline: init ${loadedMs}мс (модель ${engineLoadedMs}мс), голоса=${voiceIds}`);
    return {
      pipeline: "kokoro-custom",
      sampleRate: kokoro.sampleRate,
      choose(voiceId) {
        if (voiceId) kokoro.setVoice(voiceId);
        return {
          read: (sentence) => kokoro.chunk([kokoro.phonemizeSentence(sentence)]),
          speak: kokoro.synthesizeChunk,
        };
      },
    };
  } catch (error) {
    log(`kokoro custom pipeline недоступен → sherpa-путь: ${errorMessage(error)}`);
    return null;
  }
}

/** What ships with the application comes first, then the system's library and the data of the voices. */
function findEspeak(shipped: EspeakPaths, voicesData: string): EspeakPaths | null {
  const libPath = existsSync(shipped.libPath) ? shipped.libPath : SYSTEM_ESPEAK;
  const dataPath = [shipped.dataPath, voicesData].find((folder) => existsSync(join(folder, "phontab")));
  return libPath && dataPath ? { libPath, dataPath } : null;
}
