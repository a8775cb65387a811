import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import { plusToAcute, respell } from "./respell.ts";
import { SortedBinDict } from "./SortedBinDict.ts";

export type Accents = { accentRespell: (sentence: string) => string };

const NOSTRESS_WORDS = new Set(
  (
    "в во на по из изо за к ко с со о об обо от ото до для при под подо над без безо через у про меж а и но да же " +
    "бы б ли ль не ни уж ведь вот то или либо как что чтобы чем все было были быть был"
  ).split(" "),
);

/** Of the two stresses of these words the second one is the more frequent. */
const OMOGRAPH_PREFERRED = new Set("договор уже дорога стекла мука орган двери была году слова".split(" "));

const LETTERS = "a-zа-яё0-9";
const MARKS = "\\s—.,!?:;«»„“”(){}[\\]-";
const WORD = new RegExp(`[${LETTERS}]+`, "gi");
const UNREAD = new RegExp(`[^${LETTERS}${MARKS}]+`, "gi");
const UNREAD_BETWEEN_LETTERS = new RegExp(`(?<=[${LETTERS}])${UNREAD.source}(?=[${LETTERS}])`, "gi");
/** Stress marks, apostrophes, soft hyphens and the letters of other alphabets. */
const PART_OF_WORD = /^[\p{L}\p{M}'’ʼ`\u00ad]+$/u;

/** Null when a file of the dictionary is missing or damaged; the caller decides whether to do without. */
export function fromDictDir(dictDir: string): Accents | null {
  try {
    const stress = new StressAssigner(dictDir);
    return { accentRespell: (sentence) => respell(stress.accentuate(sentence).toLowerCase()) };
  } catch {
    return null;
  }
}

/** Finds the stressed vowels of Russian words. */
export class StressAssigner {
  readonly #accents: SortedBinDict;
  /** From a word written with е to the same word with ё. */
  readonly #yoWords: Map<string, string>;
  /** The variants of words that can be stressed in several ways. */
  readonly #omographs: Map<string, string[]>;

  constructor(dictDir: string) {
    // The large file comes last: it is read in vain while another one is missing.
    this.#omographs = readWords(join(dictDir, "omographs.json.gz"));
    this.#yoWords = readWords(join(dictDir, "yo_words.json.gz"));
    this.#accents = new SortedBinDict(join(dictDir, "accents.bin"));
  }

  /** Puts an acute behind the stressed vowels. */
  accentuate(sentence: string) {
    return plusToAcute(this.process(sentence));
  }

  /** Puts "+" before the stressed vowels; a sentence without words becomes empty. */
  process(sentence: string) {
    // Texts from a Mac write й as two signs. A dash loses only the blank before it, a hyphen both.
    const text = dropUnread(sentence.normalize()).replaceAll(" - ", " ~ ");
    if (text.search(WORD) < 0) return "";
    return text
      .replace(WORD, (word) => this.#stress(word))
      .replace(/ ([.,!?:;(){}[\]~])/g, "$1")
      .replace(/ ?- ?/g, "-")
      .replaceAll("~", "-");
  }

  #stress(written: string) {
    const word = this.#restoreYo(written);
    const lower = word.toLowerCase();
    const variants = this.#omographs.get(word);
    if (variants) return (OMOGRAPH_PREFERRED.has(lower) && variants[1]) || (variants[0] ?? word);
    if (lower.includes("ё") || NOSTRESS_WORDS.has(lower)) return word;
    const stress = this.#accents.get(lower)?.indexOf("+") ?? -1;
    return stress < 0 ? word : `${word.slice(0, stress)}+${word.slice(stress)}`;
  }

  #restoreYo(word: string) {
    const restored = this.#yoWords.get(word.toLowerCase());
    if (restored?.length !== word.length) return restored ?? word;
    return restored.replace(/./g, (letter, index) => {
      const written = word.charAt(index);
      return written === written.toUpperCase() ? letter.toUpperCase() : letter;
    });
  }
}

function readWords<Value>(path: string) {
  return new Map<string, Value>(Object.entries(JSON.parse(gunzipSync(readFileSync(path)).toString())));
}

function dropUnread(text: string) {
  return text
    .replace(UNREAD_BETWEEN_LETTERS, (signs) => (PART_OF_WORD.test(signs) ? "" : " "))
    .replace(UNREAD, "");
}
