const MAX_LENGTH = 450;
/** Where a long sentence without commas is cut. */
const CUT_AT = 400;

/** Each sentence is spoken as soon as it is ready, so none may be long. */
export function splitSentences(text: string) {
  return text
    .split(/(?<=[.!?…]["»)]?)\s+/)
    .flatMap(cutLong)
    .filter(Boolean);
}

function cutLong(sentence: string): string[] {
  if (sentence.length <= MAX_LENGTH) return [sentence];
  const afterMark = Math.max(sentence.lastIndexOf("; ", MAX_LENGTH), sentence.lastIndexOf(", ", MAX_LENGTH));
  const afterWord = sentence.lastIndexOf(" ", CUT_AT);
  const cut = [afterMark, afterWord].find((place) => place > 0) ?? CUT_AT;
  return [sentence.slice(0, cut + 1).trim(), ...cutLong(sentence.slice(cut + 1).trim())];
}
