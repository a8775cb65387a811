/** Two hashes that together stand for one word. Lists of them are sorted by `hi`, then by `lo`. */
export type WordFingerprint = { hi: number; lo: number };

const FNV_OFFSET = 2166136261;
const FNV_PRIME = 16777619;

/** FNV-1a over the word's UTF-8 bytes (`hi`) and over the same bytes from last to first (`lo`). */
export function fnvPairParts(word: string): WordFingerprint {
  const bytes = new TextEncoder().encode(word);
  return { hi: fnv1a(bytes), lo: fnv1a(bytes.reverse()) };
}

function fnv1a(bytes: Uint8Array) {
  let hash = FNV_OFFSET;
  // A plain product would lose its low bits: it has more digits than a number holds.
  for (const byte of bytes) hash = Math.imul(hash ^ byte, FNV_PRIME);
  return hash >>> 0;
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
