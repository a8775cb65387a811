/*
 * Builds the speech library's synthesizer for either kind of package and wraps it as Voices. The
 * library gets the text itself, at most respelled with stresses for a Kokoro package, and makes
 * the phonemes on its own. Each call of choose fixes a speaker number for one text, while the
 * synthesizer and the dictionary are shared by all texts.
 */
import { existsSync } from "node:fs";
import type { EnginePaths, VoiceSid } from "../../../src/domain/utils/voiceEngines.ts";
import { isAscii } from "../../native/asciiShadow.ts";
import { winShortPath } from "../../native/winShortPath.ts";
import type { Voices } from "./openVoices.ts";
import { log } from "./report.ts";
import { type Accents, fromDictDir } from "./StressAssigner.ts";
import { SHERPA_ENGINE, type Sherpa } from "./sherpa.ts";

export function openSherpaVoices({ OfflineTts }: Sherpa, paths: EnginePaths, sids: VoiceSid[]): Voices {
  const isKokoro = paths.engine === "kokoro";
  const { model, tokens, dataDir } = paths;
  // Serves the log only: a missing file shows up as "false", and the library is started all the
  // same.
  const files = isKokoro ? { model, voices: paths.voices, tokens, dataDir } : { model, tokens, dataDir };
  const found = Object.entries(files).map(([name, path]) => `${name}=${existsSync(path)}`);
  log(`sherpa-путь ${paths.engine}: ${found.join(" ")}`);

  const common = { model: readablePath(model), tokens: readablePath(tokens), dataDir: readablePath(dataDir) };
  const tts = isKokoro
    ? new OfflineTts({
        model: {
          ...SHERPA_ENGINE,
          kokoro: { ...common, voices: readablePath(paths.voices), lang: "ru", lengthScale: 1 },
        },
      })
    : new OfflineTts({
        model: { ...SHERPA_ENGINE, vits: common },
        maxNumSentences: 1,
        silenceScale: 0.2,
      });
  const sidByVoice = new Map(sids.map(({ id, sid }) => [id, sid]));
  // Once found, it is kept for later texts; while null, sentences are read as written.
  let accents: Accents | null = null;

  return {
    pipeline: "sherpa",
    sampleRate: tts.sampleRate,
    numSpeakers: tts.numSpeakers,
    choose(voiceId = "") {
      // An unknown or missing voice gets speaker 0.
      const sid = sidByVoice.get(voiceId) ?? 0;
      // The dictionary may still be on its way, so each text looks for it.
      if (isKokoro) accents ??= fromDictDir(paths.dictDir);
      return {
        read: (sentence) => [accents?.accentRespell(sentence) ?? sentence],
        // The computation is synchronous despite the promise, so this process handles no messages
        // until the whole piece is done.
        speak: async (text) => tts.generate({ text, sid, speed: 1 }).samples,
      };
    },
  };
}

/** The library opens its files by functions that know no letters outside ASCII on Windows. */
function readablePath(path: string) {
  // Without a short name the long path is passed on as it is, not refused.
  return process.platform === "win32" && !isAscii(path) ? (winShortPath(path) ?? path) : path;
}
