import { spellNumbers } from "./spellNumbers.ts";

const TABLE_ROW = /^[^\S\n]*\|(.*)\|[^\S\n]*$/gm;
/** The end of a line without a mark, before an empty line, an item of a list or, as in an address, a capital. */
const UNMARKED_END = /(?<=[\p{L}\p{N}%₽»")][*_`]*)[^\S\n]*\n(?=\s*(?:\n|[-*+•]\s|\d+\.\s|[*_«"]*\p{Lu}))/gu;

/** What stays of a text with Markdown when somebody reads it aloud; code blocks are left out. */
export function sanitizeTtsText(text: string) {
  const words = text
    .replace(/```[\s\S]*?```/g, " ")
    // Nothing that follows a row or a heading belongs to its sentence.
    .replace(TABLE_ROW, (_, row: string) => `${readRow(row)}\n`)
    .replace(/^#{1,6}\s.*$/gm, "$&\n")
    .replace(UNMARKED_END, ".\n")
    .replace(/`([^`]+)`/g, "$1")
    .replace(/!\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/\[([^\]]+)\]\([^)]*\)/g, "$1")
    .replace(/^#{1,6}\s+/gm, "")
    .replace(/^\s*[-*+•]\s+/gm, "")
    .replace(/^\s*\d+\.\s+/gm, "")
    .replace(/^\s*>+\s*/gm, "")
    .replace(/\*{1,3}([^*]+)\*{1,3}/g, "$1")
    .replace(/_{1,3}([^_]+)_{1,3}/g, "$1")
    .replace(/[*_`#]/g, " ");
  return spellNumbers(words).replace(/\s+/g, " ").trim();
}

/** Empty cells, and the line below the head, have nothing to say. */
function readRow(row: string) {
  const cells = row.split("|").map((cell) => cell.trim());
  return cells.filter((cell) => /[\p{L}\p{N}]/u.test(cell)).join(", ");
}
