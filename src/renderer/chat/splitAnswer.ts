const PARAGRAPH_END = /(?<=\n\n)(?!\n)/;
const FENCE = /^[ \t]*```.*$/gm;
const FENCE_END = /^[ \t]*```\s*$/;

/**
 * Cuts an answer at empty lines, but not inside code. While it grows only the last part changes, so the others need not
 * be read again.
 */
export function splitAnswer(text: string) {
  const parts: string[] = [];
  let isInCode = false;
  for (const piece of text.split(PARAGRAPH_END)) {
    if (isInCode) parts.push((parts.pop() ?? "") + piece);
    else parts.push(piece);
    for (const [fence] of piece.matchAll(FENCE)) isInCode = !isInCode || !FENCE_END.test(fence);
  }
  return parts;
}
