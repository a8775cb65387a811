/*
 * Loads a model bundle from disk and returns the functions that turn a sentence into sound. A
 * caller first picks a voice with setVoice, then sends each sentence through phonemizeSentence and
 * chunk, and each resulting chunk through synthesizeChunk. The chosen voice is state shared by all
 * callers of one bundle, read anew for each chunk, so a change of voice also affects chunks of a
 * text still being spoken.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { EspeakPaths } from "../../../src/domain/utils/voiceEngines.ts";
import { EspeakPhonemizer } from "./EspeakPhonemizer.ts";
import { espeakInit } from "./espeak.ts";
import { KokoroEngine, loadVoicepack, type Voicepack } from "./KokoroEngine.ts";
import { PhonemeChunker } from "./PhonemeChunker.ts";
import { ipaNormalize, reduceAndLengthen } from "./reduceAndLengthen.ts";
import { fromDictDir } from "./StressAssigner.ts";
import { Tokenizer } from "./Tokenizer.ts";

type Manifest = { model: { file: string }; voices: { id: string; file: string; default?: boolean }[] };

type Options = { bundleDir: string; espeak: EspeakPaths; numThreads?: number };

/** The voices of a Kokoro package, with stresses and phonemes of our own. */
export async function createKokoro({ bundleDir, espeak, numThreads = 4 }: Options) {
  const readJson = (name: string) => JSON.parse(readFileSync(join(bundleDir, name), "utf8"));
  const { model, voices }: Manifest = readJson("manifest.json");
  const { vocab } = readJson("kokoro-config.json");
  const accents = fromDictDir(join(bundleDir, "stress-dict"));
  // openVoices catches what is thrown here and falls back to the speech library.
  if (!accents) throw new Error("stress-dict не читается (tts-g2p)");

  // The clock starts behind the manifest and the dictionary, so loadedMs leaves out their reading.
  const startedAt = performance.now();
  const phonemizer = new EspeakPhonemizer(espeakInit(espeak).toPhonemes);
  const engine = await KokoroEngine.create(join(bundleDir, model.file), numThreads);
  const tokenizer = new Tokenizer(vocab);
  const chunker = new PhonemeChunker();
  const voicepacks = new Map<string, Voicepack>();
  let current: { id: string; voicepack: Voicepack } | null = null;

  return {
    voiceIds: voices.map(({ id }) => id),
    sampleRate: 24_000,
    loadedMs: performance.now() - startedAt,
    engineLoadedMs: engine.loadedMs,

    /** Answers whose voice it took: for an unknown one that of the package's default, else of its first. */
    setVoice(wanted: string) {
      const voice =
        voices.find(({ id }) => id === wanted) ?? voices.find((other) => other.default) ?? voices[0];
      if (voice) {
        // A voicepack is read from disk on first use and then kept.
        const voicepack = voicepacks.get(voice.id) ?? loadVoicepack(join(bundleDir, voice.file));
        voicepacks.set(voice.id, voicepack);
        current = { id: voice.id, voicepack };
      }
      // Empty only if the manifest lists no voices.
      return current?.id ?? "";
    },

    // Stress goes in before the phonemes are made, and sounds are normalized before vowels are
    // weakened: an "ɵ" has to become "o" to be found among them.
    phonemizeSentence: (sentence: string) =>
      reduceAndLengthen(ipaNormalize(phonemizer.phonemize(accents.accentRespell(sentence)))),

    chunk: (sentences: readonly string[]) => chunker.chunk(sentences),

    // Uses no `this`, since openVoices hands it on detached from its object.
    async synthesizeChunk(chunk: string) {
      const ids = tokenizer.tokenize(chunk);
      // The tokenizer drops signs it does not know, so a chunk of nothing else ends up here.
      if (ids.length === 0) throw new Error(`empty ids for chunk '${chunk.slice(0, 40)}…'`);
      if (!current) throw new Error("voice not loaded");
      return engine.synthesize(ids, current.voicepack);
    },
  };
}
