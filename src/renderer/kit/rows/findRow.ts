export type RowKey = string | number;

/** A row of a list that may be read again at any time. */
export type RowPlace = { index: number; key?: RowKey };

/** Where the row stands now. When it is gone, or has not been read again, whichever row has taken its place. */
export function findRow<Row>(
  rows: readonly (Row | undefined)[],
  keyOf: (row: Row) => RowKey,
  { index, key }: RowPlace,
) {
  const isIt = (row: Row | undefined) => row !== undefined && keyOf(row) === key;
  if (key === undefined || isIt(rows[index])) return index;
  const found = rows.findIndex(isIt);
  return found < 0 ? index : found;
}
