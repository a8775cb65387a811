const PASS_SEPARATOR = "\n\n---\n\n";

/**
 * The text of an answer while it grows. The server writes it in passes; a plan of chapters makes void what the first
 * pass has brought, though it was shown. Headings look different in what is stored.
 */
export class AnswerText {
  /** Everything that the user has seen. */
  streamingText: string;
  #settled: string;
  #pass = "";
  #hasPlan = false;

  /** Goes on behind what was shown before. */
  constructor(shown = "") {
    this.streamingText = shown;
    this.#settled = shown.replace(/^■ /gm, "## ");
  }

  /** As the server stores it. */
  get serverText() {
    return this.#settled + this.#pass || this.streamingText;
  }

  add(text: string) {
    this.streamingText += text;
    this.#pass += text;
  }

  /** Answers what to show between the passes. */
  beginPass() {
    if (!this.streamingText) return "";
    this.#settlePass();
    if (this.#settled && !this.#settled.endsWith(PASS_SEPARATOR)) this.#settled += PASS_SEPARATOR;
    if (this.streamingText.endsWith(PASS_SEPARATOR)) return "";
    this.streamingText += PASS_SEPARATOR;
    return PASS_SEPARATOR;
  }

  /** What comes from now on belongs to the chapters. */
  beginChapters() {
    if (!this.#hasPlan) this.#pass = "";
    this.#hasPlan = true;
  }

  /** Answers what to show of it. */
  addHeading(title: string) {
    this.#settlePass();
    this.#settled += `\n\n## ${title}\n`;
    const heading = `\n\n■ ${title}\n`;
    this.streamingText += heading;
    return heading;
  }

  #settlePass() {
    this.#settled += this.#pass;
    this.#pass = "";
  }
}
