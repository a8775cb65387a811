/** These take up room and draw nothing. */
const EMPTY = String.raw`\u115f\u1160\u2800\u3164\uffa0`;
const EMPTY_LETTERS = new RegExp(`[${EMPTY}][${EMPTY} ]*`, "g");

/** No page joins these by itself. One to three of them stand in ordinary texts, too, and any number ends a line. */
const WIDE = String.raw`\x01-\x08\v\f\x0e-\x1f\x7f-\xa0\u2000-\u200a\u2028\u2029\u202f\u205f\u3000`;
const WIDE_GAPS = new RegExp(`(?:[${WIDE}][\t ]*){4}[${WIDE}\t ]*`, "g");
const ENDS_OF_LINES = new RegExp(`[${WIDE}][${WIDE}\t ]*(?=[\r\n])`, "g");

/**
 * What has no width shows nothing behind a blank, and keeps a page from joining it with the next. No name has a hundred in
 * a row, and millions would be too many for one match.
 */
const MARKS = new RegExp(
  String.raw`(?<=[\s${EMPTY}])\p{Default_Ignorable_Code_Point}{1,99}|\p{Bidi_Control}`,
  "gu",
);

/**
 * For names that people see: marks of direction can turn letters around, and a gap can push the end out of sight, so that
 * a program looks like a PDF. Right-to-left words are put in order without the marks, too. What is left of a gap still
 * holds the columns of a text apart.
 */
export function withoutMarksAndGaps(text: string) {
  return text
    .replace(MARKS, "")
    .replace(EMPTY_LETTERS, " ")
    .replace(WIDE_GAPS, "\u00a0\u00a0\u00a0")
    .replace(ENDS_OF_LINES, " ");
}
