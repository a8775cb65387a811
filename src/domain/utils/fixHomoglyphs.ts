const LATIN = "ABCEHKMOPTXYacekopxy";
/** The letters that look like those of `LATIN`, in the same order. */
const CYRILLIC = "АВСЕНКМОРТХУасекорху";

/** Whether a text has Latin letters that are probably misread Cyrillic ones. */
export function isCyrillicDominant(text: string) {
  const cyrillic = text.match(/[А-яЁё]/g)?.length ?? 0;
  const latin = text.match(/[A-Za-z]/g)?.length ?? 0;
  return latin > 0 && cyrillic / (cyrillic + latin) >= 0.6;
}

/**
 * Puts Cyrillic letters in place of Latin words that consist of look-alikes only, when the text is mostly Cyrillic.
 * For a line of a longer text, `dominant` says what holds for the whole of it.
 */
export function fixHomoglyphs(text: string, dominant = isCyrillicDominant(text)) {
  if (!dominant) return text;
  return text.replace(/[A-Za-z]+/g, (word) => {
    const hasLookAlikesOnly = [...word].every((letter) => LATIN.includes(letter));
    return hasLookAlikesOnly ? word.replace(/./g, (letter) => CYRILLIC.charAt(LATIN.indexOf(letter))) : word;
  });
}
