import type { WordSpan } from "../../domain/services/client/versions.ts";

/** The pieces of a line, those of the spans marked. */
export function cutBySpans(text: string, spans: WordSpan[] | null | undefined) {
  if (!spans?.length) return [{ text, isMarked: false }];
  // A letter outside the basic plane counts as one.
  const letters = [...text];
  let end = 0;
  const pieces = spans.flatMap(({ start, length }) => {
    const plain = letters.slice(end, start);
    end = start + length;
    return [
      { text: plain.join(""), isMarked: false },
      { text: letters.slice(start, end).join(""), isMarked: true },
    ];
  });
  pieces.push({ text: letters.slice(end).join(""), isMarked: false });
  return pieces.filter(({ text }) => text !== "");
}
