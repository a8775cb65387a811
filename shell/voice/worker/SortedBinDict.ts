import { readFileSync } from "node:fs";
import { basename } from "node:path";

/** Stands for the place of the stress in words that get none. */
const NO_STRESS = 255;

/**
 * A word list of tens of megabytes, searched where it lies in memory. Each record holds the length of the word in bytes
 * (two bytes, the lower one first), the word in UTF-8, and the index of its stressed letter; they are sorted by bytes.
 */
export class SortedBinDict {
  readonly #bytes: Buffer;
  /** Where each record begins. */
  readonly #records: Uint32Array;

  constructor(path: string) {
    this.#bytes = readFileSync(path);
    this.#records = findRecords(this.#bytes, basename(path));
  }

  get size() {
    return this.#records.length;
  }

  /** The word with "+" before its stressed vowel, or as it is when it has none; null when the list lacks it. */
  get(word: string) {
    const sought = Buffer.from(word);
    let first = 0;
    let last = this.size - 1;
    while (first <= last) {
      const middle = (first + last) >> 1;
      const start = (this.#records[middle] ?? 0) + 2;
      const end = start + this.#bytes.readUInt16LE(start - 2);
      const order = this.#bytes.compare(sought, 0, sought.length, start, end);
      if (order === 0) {
        const stress = this.#bytes[end] ?? NO_STRESS;
        return stress === NO_STRESS ? word : `${word.slice(0, stress)}+${word.slice(stress)}`;
      }
      if (order < 0) first = middle + 1;
      else last = middle - 1;
    }
    return null;
  }
}

function findRecords(bytes: Buffer, name: string) {
  // No record is shorter than three bytes, and memory that is never written costs nothing.
  const records = new Uint32Array(Math.ceil(bytes.length / 3));
  let count = 0;
  let offset = 0;
  while (offset < bytes.length) {
    records[count++] = offset;
    offset += 3 + (bytes[offset] ?? 0) + ((bytes[offset + 1] ?? 0) << 8);
  }
  if (offset !== bytes.length) {
    throw new Error(`corrupt ${name}: record overrun at ${offset} of ${bytes.length}`);
  }
  return records.slice(0, count);
}
