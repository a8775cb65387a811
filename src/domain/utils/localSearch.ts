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
  const wanted = fold(String(query ?? ""));
  const found: Row[] = [];
  if (!wanted) return found;
  for (const row of rows) {
    if (found.length >= limit) break;
    const texts = fields.map((field) => row[field]).filter((value) => typeof value === "string");
    if (texts.some((text) => fold(text).includes(wanted))) found.push(row);
  }
  return found;
}

const fold = (text: string) => asTyped(text).toLowerCase().replaceAll("ё", "е");
