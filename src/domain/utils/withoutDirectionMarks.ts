/**
 * For names that people see: the marks can turn letters around, so that a program looks like a PDF. Right-to-left words
 * are put in order without them, too.
 */
export function withoutDirectionMarks(text: string) {
  return text.replace(/\p{Bidi_Control}/gu, "");
}
