import { spellNumbers } from "./spellNumbers.ts";

/** Also without a frame, as documents are quoted. */
const TABLE_ROW = /^[^\S\n]*\|(.*)\|[^\S\n]*$|^.*[^\S\n]\|[^\S\n].*$/gm;
/**
 * The end of a line without a mark or with that of an abbreviation, before an empty line, an item of a list or, as in an
 * address, a capital.
 */
const LINE_END = /([\p{L}\p{N}%₽€$»")][*_`]*)\.?[^\S\n]*\n(?=\s*(?:\n|[-*+•]\s|\d+\.\s|[*_«"]*\p{Lu}))/gu;

/** What stays of a text with Markdown when somebody reads it aloud; code blocks are left out. */
export function sanitizeTtsText(text: string) {
  const words = text
    // Each of them ends a line to the patterns below.
    .replace(/\r\n?|[\u2028\u2029]/g, "\n")
    .replace(/```[\s\S]*?```/g, " ")
    // Elsewhere than before a line the sign of a quotation means more.
    .replace(/^(?:[^\S\n]*>)+/gm, "")
    // Nothing that follows a row or a heading belongs to its sentence.
    .replace(TABLE_ROW, (line, framed?: string) => `${readRow(framed ?? line)}\n`)
    .replace(/^#{1,6}\s.*$/gm, "$&\n")
    // The empty line tells the end of «5 руб.» from a sentence that goes on behind the abbreviation.
    .replace(LINE_END, "$1.\n\n")
    // Signs of multiplication would be taken for emphasis.
    .replace(/(?<=\d)( ?)\*\1(?=\d)/g, " × ")
    .replace(/`([^`]+)`/g, "$1")
    // An address can have brackets in pairs.
    .replace(/!\[([^[\]]*)\]\((?:[^()]|\([^()]*\))*\)/g, "$1")
    .replace(/\[([^[\]]+)\]\((?:[^()]|\([^()]*\))*\)/g, "$1")
    .replace(/^#{1,6}\s+/gm, "")
    .replace(/^[^\S\n]*[-*+•]\s+/gm, "")
    .replace(/^[^\S\n]*\d+\.[^\S\n]+/gm, "")
    .replace(/\*{1,3}([^*]+)\*{1,3}/g, "$1")
    .replace(/_{1,3}([^_]+)_{1,3}/g, "$1")
    .replace(/[*_`#]/g, " ");
  return spellNumbers(words).replace(/\s+/g, " ").trim();
}

/** An empty cell between others is told of, since what follows would seem to stand in its place. */
function readRow(row: string) {
  const cells = row.split("|").map((cell) => cell.trim());
  const isSpoken = (cell: string) => /[\p{L}\p{N}]/u.test(cell);
  return cells
    .slice(cells.findIndex(isSpoken), cells.findLastIndex(isSpoken) + 1)
    .map((cell) => (/^[-–—−]*$/.test(cell) ? "пусто" : cell))
    .join(", ");
}
