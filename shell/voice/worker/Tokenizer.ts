/** Turns phonemes into the numbers by which a model knows them. */
export class Tokenizer {
  readonly #vocabulary: Map<string, number>;

  constructor(vocab: Record<string, number>) {
    this.#vocabulary = new Map(Object.entries(vocab));
  }

  /** What the model does not know is left out. */
  tokenize(phonemes: string) {
    return [...phonemes].flatMap((sign) => this.#vocabulary.get(sign) ?? []);
  }
}
