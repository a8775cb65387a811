/** Two hashes that together stand for one word. Lists of them are sorted by `hi`, then by `lo`. */
export type WordFingerprint = { hi: number; lo: number };

const FNV_OFFSET = 2166136261;
const FNV_PRIME = 16777619;

const encoder = new TextEncoder();

/** FNV-1a over the word's UTF-8 bytes (`hi`) and over the same bytes from last to first (`lo`). */
export function fnvPairParts(word: string): WordFingerprint {
  const bytes = encoder.encode(word);
  let hi = FNV_OFFSET;
  let lo = FNV_OFFSET;
  for (let at = 0; at < bytes.length; at++) {
    // A plain product would lose its low bits: it has more digits than a number holds.
    hi = Math.imul(hi ^ (bytes[at] ?? 0), FNV_PRIME);
    lo = Math.imul(lo ^ (bytes[bytes.length - 1 - at] ?? 0), FNV_PRIME);
  }
  return { hi: hi >>> 0, lo: lo >>> 0 };
}

export function containsFingerprint(his: Uint32Array, los: Uint32Array, hi: number, lo: number) {
  let from = 0;
  let to = his.length;
  while (from < to) {
    const middle = (from + to) >>> 1;
    const order = (his[middle] ?? 0) - hi || (los[middle] ?? 0) - lo;
    if (order === 0) return true;
    if (order < 0) from = middle + 1;
    else to = middle;
  }
  return false;
}
