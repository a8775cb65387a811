/**
 * Replaces every stretch from an opening to the next closing. One search that finds no closing ends the work:
 * a pattern for the whole stretch would look for it again from each opening, for minutes in a large page.
 */
export function replaceStretches(
  text: string,
  { open, close, replace }: { open: RegExp; close: RegExp; replace: (stretch: string) => string },
) {
  let result = "";
  let position = 0;
  while (true) {
    const start = searchFrom(text, open, position)?.index;
    const end = start === undefined ? undefined : searchFrom(text, close, start);
    if (start === undefined || !end) return result + text.slice(position);
    const next = end.index + end[0].length;
    result += text.slice(position, start) + replace(text.slice(start, next));
    position = next;
  }
}

function searchFrom(text: string, pattern: RegExp, position: number) {
  pattern.lastIndex = position;
  return pattern.exec(text);
}
