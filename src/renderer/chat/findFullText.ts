import { isSameId } from "../lib/isSameId.ts";
import { type ServerRecord, textIn } from "../lib/serverRecord.ts";

/** Enough of a text to know it again. */
const PROBE_LENGTH = 80;

/**
 * The whole text of a source among the pieces of its document: the piece with its id, else the one that holds the quote,
 * else the one that begins like it. Empty when there is none.
 */
export function findFullText(source: ServerRecord, quote: string, chunks: readonly ServerRecord[]) {
  const words = onOneLine(quote);
  const chunk =
    chunks.find(({ id }) => isSameId(id, source.id)) ??
    chunks.find((chunk) => words && onOneLine(textIn(chunk, "content", "text")).includes(words)) ??
    findByBeginning(quote, chunks);
  return chunk ? textIn(chunk, "content", "text", "full_content") : "";
}

/** Either text may be a cut of the other. */
function findByBeginning(quote: string, chunks: readonly ServerRecord[]) {
  const probe = beginningOf(quote);
  if (!probe) return undefined;
  return chunks.find((chunk) => {
    const beginning = beginningOf(textIn(chunk, "content", "text"));
    return beginning !== "" && (beginning.startsWith(probe) || probe.startsWith(beginning));
  });
}

const beginningOf = (text: string) => onOneLine(text).slice(0, PROBE_LENGTH);

const onOneLine = (text: string) => text.replace(/\s+/g, " ").trim();
