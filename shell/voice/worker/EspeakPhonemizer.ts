// A comma or full stop between two digits belongs to the number.
const MARK = String.raw`[;:!?¡¿—…“”(){}[\]]|(?<!\d)[.,]|[.,](?!\d)`;
/** Marks with all blanks around them. */
const MARKS = new RegExp(String.raw`(\s*(?:${MARK})(?:${MARK}|\s)*)`);

const TIE = "\u0361";

/** Phonemes that the voices know by a sign of their own. */
const E2M = [
  ["aɪ", "I"],
  ["aʊ", "W"],
  ["dz", "ʣ"],
  ["dʒ", "ʤ"],
  ["eɪ", "A"],
  ["oʊ", "O"],
  ["ss", "S"],
  ["ts", "ʦ"],
  ["tʃ", "ʧ"],
  ["ɔɪ", "Y"],
  ["əʊ", "Q"],
].map(([tied = "", sign = ""]) => [[...tied].join(TIE), sign] as const);

/** Turns a sentence into phonemes and keeps its marks, which give the voice its melody. */
export class EspeakPhonemizer {
  readonly #toPhonemes: (text: string) => string;

  constructor(toPhonemes: (text: string) => string) {
    this.#toPhonemes = toPhonemes;
  }

  phonemize(sentence: string) {
    const parts = sentence.replaceAll("«", "“").replaceAll("»", "”").split(MARKS);
    const phonemes = parts.map((part, index) => (index % 2 ? part : this.#read(part))).join("");
    return E2M.reduce((text, [tied, sign]) => text.replaceAll(tied, sign), phonemes)
      .replace(/[\u0361-]/g, "")
      .trim();
  }

  #read(words: string) {
    if (!words) return "";
    return (
      this.#toPhonemes(words)
        .trim()
        .replaceAll("\n", " ")
        .replaceAll("  ", " ")
        .replace(/_+/g, "_")
        .replaceAll("_ ", " ")
        // Where a word of another language begins and ends.
        .replace(/\(.+?\)/g, "")
    );
  }
}
