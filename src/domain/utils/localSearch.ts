import { asTyped } from "./asTyped.ts";

/**
 * The rows in whose fields the text stands, in any letter case: the database folds only Latin letters. Few people type the
 * dots of «ё». An empty text finds nothing.
 */
export function localSearch<Row>(
  rows: readonly Row[],
  query: string | null | undefined,
  fields: readonly (keyof Row)[],
  limit = Number.POSITIVE_INFINITY,
): Row[] {
  const words = asTyped(String(query ?? "")).split(" ");
  const found: Row[] = [];
  if (!words[0]) return found;
  // To fold each text of a long list takes many times as long.
  const wanted = new RegExp(words.map(RegExp.escape).join("\\s+").replace(/[её]/gi, "[её]"), "i");
  for (const row of rows) {
    if (found.length >= limit) break;
    const texts = fields.map((field) => row[field]).filter((value) => typeof value === "string");
    if (texts.some((text) => wanted.test(text.normalize("NFC")))) found.push(row);
  }
  return found;
}
