import { fixHomoglyphs, isCyrillicDominant } from "../../utils/fixHomoglyphs.ts";
import { isJunkSingleCharLine } from "../../utils/isJunkSingleCharLine.ts";
import type { OcrLine } from "../../utils/ocrLine.ts";
import { spellFixLines, type WordBatchCheck } from "../../utils/spellFix.ts";

/** The list of words lacks most surnames; in lines read as surely as this, an unknown word is a right one. */
const SURE_CONF = 0.98;

/** The lines of a page without the typical misreadings and without stray characters. */
export async function correctLines(lines: OcrLine[], lookup: WordBatchCheck | null) {
  const page = lines.map(({ text }) => text).join("\n");
  const dominant = isCyrillicDominant(page);
  const corrected = lines.map((line) => ({ ...line, text: fixHomoglyphs(line.text, dominant) }));
  if (!isOtherLanguage(page)) {
    const doubtful = corrected.filter(({ conf }) => conf === null || conf < SURE_CONF);
    const texts = await spellFixLines(
      doubtful.map(({ text }) => text),
      lookup,
    );
    for (const [index, line] of doubtful.entries()) line.text = texts[index] ?? line.text;
  }
  return corrected.filter(({ text }) => !isJunkSingleCharLine(text));
}

/**
 * Belarusian and Ukrainian words are no misread Russian ones. Every fifteenth of their letters is one that Russian lacks;
 * in a Russian text such a letter is a rare misreading.
 */
function isOtherLanguage(text: string) {
  const letters = text.match(/\p{Script=Cyrillic}/gu)?.length ?? 0;
  const otherLetters = text.match(/[іїєґў]/gi)?.length ?? 0;
  return otherLetters > 0.02 * letters;
}
