/** These take up room and draw nothing. */
const EMPTY_LETTERS = /[\u115f\u1160\u2800\u3164\uffa0][\u115f\u1160\u2800\u3164\uffa0 ]*/g;

/** No page joins these by itself. One to three of them stand in ordinary texts, too. */
const WIDE_GAPS =
  /(?:[\u00a0\u2000-\u200a\u202f\u205f\u3000] *){4}[\u00a0\u2000-\u200a\u202f\u205f\u3000 ]*/g;

/**
 * For names that people see: marks of direction can turn letters around, and a gap can push the end out of sight, so that
 * a program looks like a PDF. Right-to-left words are put in order without the marks, too.
 */
export function withoutMarksAndGaps(text: string) {
  return text
    .replace(/\p{Bidi_Control}/gu, "")
    .replace(EMPTY_LETTERS, " ")
    .replace(WIDE_GAPS, " ");
}
