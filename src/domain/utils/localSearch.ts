import { asTyped } from "./asTyped.ts";

/**
 * The rows in whose fields the text stands, in any letter case: the database folds only Latin letters. Few people type the
 * dots of «ё», or the signs between two words. Several words may also begin words of the first field, the title, in any
 * order. A list with a limit begins with the other rows, a whole one keeps its order. An empty text finds nothing.
 */
export function localSearch<Row>(
  rows: readonly Row[],
  query: string | null | undefined,
  fields: readonly [title: keyof Row, ...others: (keyof Row)[]],
  limit = Number.POSITIVE_INFINITY,
): Row[] {
  const typed = asTyped(String(query ?? ""));
  if (!typed) return [];
  const parts = typed.split(/(?<=[\p{L}\p{N}])[^\p{L}\p{N}]+(?=[\p{L}\p{N}])/u);
  const together = inAnyCase(parts.map(patternOf).join("[^\\p{L}\\p{N}]+"));
  const words = typed.match(/\d+(?:\.\d+)+|[\p{L}\p{N}]+/gu) ?? [];
  const beginnings = words.map(beginningWith);

  const found: Row[] = [];
  const foundApart: Row[] = [];
  for (const row of rows) {
    if (found.length >= limit) break;
    const texts = fields.map((field) => textOf(row[field]));
    const [title = ""] = texts;
    if (texts.some((text) => together.test(text))) found.push(row);
    else if (words.length > 1 && beginnings.every((beginning) => beginning.test(title))) foundApart.push(row);
  }
  const all = [...found, ...foundApart];
  if (Number.isFinite(limit)) return all.slice(0, limit);
  const chosen = new Set(all);
  return rows.filter((row) => chosen.has(row));
}

/** Of a part that has signs only before and after its word: «№1204» is «№ 1204». */
const patternOf = (part: string) =>
  (part.match(/[\p{L}\p{N}]+|[^\p{L}\p{N}\s]+/gu) ?? []).map(RegExp.escape).join("\\s*");

/** Of a date only the day and the whole year are words, or «счёт 12» would find each invoice of December. */
function beginningWith(word: string) {
  const before = /^\d{1,3}$/.test(word) ? "[\\p{L}\\p{N}]|\\d\\." : "[\\p{L}\\p{N}]";
  return inAnyCase(`(?<!${before})${RegExp.escape(word)}`);
}

/** To fold each text of a long list takes many times as long. */
const inAnyCase = (pattern: string) => new RegExp(pattern.replace(/[её]/gi, "[её]"), "iu");

const textOf = (value: unknown) => (typeof value === "string" ? value.normalize("NFC") : "");
