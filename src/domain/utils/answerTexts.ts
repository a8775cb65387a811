// The streamed and the stored copy of one answer can differ in their ends and in how they mark chapters.

const SIMILAR_LENGTH = 40;
const SIMILAR_SHARE = 0.8;

/** The form in which answers are compared: as the server stores them, without white space around them. */
export function comparableAnswer(text: string) {
  return text.trim().replace(/^■ /gm, "## ");
}

/** Whether one text is as good as the beginning of the other. Short texts never are. */
export function u268PrefixSimilar(one: string, other: string) {
  const length = Math.min(one.length, other.length);
  let common = 0;
  while (common < length && one[common] === other[common]) common += 1;
  return common >= SIMILAR_LENGTH && common >= SIMILAR_SHARE * length;
}
