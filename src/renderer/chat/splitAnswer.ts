/** A growing answer begins with them before its first chapter, and the stored one does not. */
const FIRST_EMPTY_LINES = /^\n+/;
const PARAGRAPH_END = /(?<=\n\n)(?!\n)/;
const FENCE = /^[ \t]*```.*$/gm;
const FENCE_END = /^[ \t]*```\s*$/;

/**
 * Cuts an answer at empty lines, but not inside code. While it grows only the last part changes, so the others need not
 * be read again, and what somebody has selected there stays selected.
 */
export function splitAnswer(text: string) {
  const parts: string[] = [];
  let isInCode = false;
  for (const piece of text.replace(FIRST_EMPTY_LINES, "").split(PARAGRAPH_END)) {
    if (isInCode) parts.push((parts.pop() ?? "") + piece);
    else parts.push(piece);
    for (const [fence] of piece.matchAll(FENCE)) isInCode = !isInCode || !FENCE_END.test(fence);
  }
  return parts;
}
