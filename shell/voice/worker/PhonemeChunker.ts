/** Joins and cuts sentences of phonemes into pieces that the model takes at once. */
export class PhonemeChunker {
  readonly #maxTokens: number;

  constructor(maxTokens = 500) {
    this.#maxTokens = maxTokens;
  }

  /** A single word is never cut, however long. */
  chunk(sentences: readonly string[]) {
    const chunks: string[] = [];
    let current: string[] = [];
    let total = 0;
    const close = () => {
      if (current.length > 0) chunks.push(current.join(" "));
      current = [];
      total = 0;
    };
    for (const sentence of sentences) {
      if (total + sentence.length + 1 > this.#maxTokens) close();
      if (sentence.length > this.#maxTokens) {
        chunks.push(...this.#cut(sentence));
      } else {
        current.push(sentence);
        total += sentence.length + 1;
      }
    }
    close();
    return chunks;
  }

  #cut(sentence: string) {
    const pieces: string[] = [];
    let piece = "";
    for (const word of sentence.split(" ")) {
      if (piece && piece.length + word.length + 1 > this.#maxTokens) {
        pieces.push(piece);
        piece = "";
      }
      piece += piece ? ` ${word}` : word;
    }
    return [...pieces, piece];
  }
}
