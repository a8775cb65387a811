export type RowKey = string | number;

/** A row of a list that may be read again at any time. */
export type RowPlace = { index: number; key?: RowKey };

/** Where the row stands now. When it is gone, or its place is not read at present, the place stays as it was. */
export function findRow<Row>(
  rows: readonly (Row | undefined)[],
  keyOf: (row: Row) => RowKey,
  { index, key }: RowPlace,
) {
  const row = rows[index];
  if (key === undefined || row === undefined || keyOf(row) === key) return index;
  const found = rows.findIndex((other) => other !== undefined && keyOf(other) === key);
  return found < 0 ? index : found;
}
