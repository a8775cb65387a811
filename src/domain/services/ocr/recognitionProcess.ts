/*
 * Answers calls for reading pages and checking words, all from one engine of models and word list.
 * Whichever call comes first starts the loading; the others wait for the same promise.
 */
import { serveCalls } from "../../../platform/BackgroundCalls.ts";
import { decodeImageViaNativeImage } from "./decodeImage.ts";
import { makeDictionaryLookup } from "./makeDictionaryLookup.ts";
import { loadOcrModels } from "./ocrModels.ts";
import { recognizeInternal } from "./recognizeInternal.ts";

export type RecognitionProcess = typeof functions;

type LoadedEngine = Awaited<ReturnType<typeof loadEngine>>;

let loading: Promise<LoadedEngine> | null = null;

function ensureEngine(folder: string) {
  // The promise is stored, not its result, so calls during loading do not load twice. A failure
  // clears it, so the next call tries again. The folder counts only for the call that starts the
  // loading.
  loading ??= loadEngine(folder).catch((error) => {
    loading = null;
    throw error;
  });
  return loading;
}

async function loadEngine(folder: string) {
  // Missing models make the load fail; a missing word list only leaves `lookup` null, and pages
  // can still be read.
  return { models: await loadOcrModels(folder), lookup: await makeDictionaryLookup(folder) };
}

const functions = {
  async load(modelsFolder: string) {
    const { lookup } = await ensureEngine(modelsFolder);
    return { hasDictionary: lookup !== null };
  },

  async recognize(modelsFolder: string, picture: Uint8Array, extraDeg: number) {
    const { models } = await ensureEngine(modelsFolder);
    const page = await decodeImageViaNativeImage(picture, extraDeg);
    if (!page) throw new Error("cannot decode image");
    return recognizeInternal(models, page);
  },

  async knownWords(modelsFolder: string, words: string[]) {
    const { lookup } = await ensureEngine(modelsFolder);
    // Null means that there is no list, unlike an empty set, which means that no word is known.
    return lookup ? lookup(words) : null;
  },
};

void serveCalls(functions);
