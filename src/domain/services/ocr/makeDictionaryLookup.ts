import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { WordBatchCheck } from "../../utils/spellFix.ts";
import { containsFingerprint, fnvPairParts } from "../../utils/wordFingerprints.ts";

const RECORD_BYTES = 8;

/** A check against the shipped list of Russian word forms; null when the list is missing or damaged. */
export async function makeDictionaryLookup(modelsFolder: string): Promise<WordBatchCheck | null> {
  const file = await readFile(join(modelsFolder, "ru_words_fp.bin")).catch(() => null);
  if (!file || file.length % RECORD_BYTES !== 0) return null;

  const count = file.length / RECORD_BYTES;
  const his = new Uint32Array(count);
  const los = new Uint32Array(count);
  for (let record = 0; record < count; record++) {
    los[record] = file.readUInt32LE(record * RECORD_BYTES);
    his[record] = file.readUInt32LE(record * RECORD_BYTES + 4);
  }
  const isKnown = (word: string) => {
    const { hi, lo } = fnvPairParts(word);
    return word !== "" && containsFingerprint(his, los, hi, lo);
  };
  // A list made with other hashes or another order would declare every word wrong.
  if (!isKnown("договоре") || isKnown("договорщкж")) return null;
  return async (words) => new Set(words.filter(isKnown));
}
