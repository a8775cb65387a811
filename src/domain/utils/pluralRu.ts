/** The form of a Russian noun that stands after a whole number: `pluralRu(3, "документ", "документа", "документов")`. */
export function pluralRu(count: number, one: string, few: string, many: string) {
  const tens = Math.abs(count) % 100;
  const units = tens % 10;
  if (units === 1 && tens !== 11) return one;
  if (units >= 2 && units <= 4 && (tens < 12 || tens > 14)) return few;
  return many;
}
