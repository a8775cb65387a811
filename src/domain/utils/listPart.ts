/** What a screen asks of a long list: the rows in sight and some around them. */
export type ListPart = {
  offset: number;
  limit: number;
  /** The ids of all rows too, to select them. */
  withIds?: boolean;
};

export type PartOfList<Row> = {
  /** The place of the first item in the whole list. */
  offset: number;
  items: Row[];
  /** How many rows the whole list has. */
  total: number;
  ids?: number[];
};

/**
 * What a list command answers when it is asked for a part. `ids` are those of the whole list in its order; only the
 * rows of the part are read. The ids should come from a query that indexes answer by themselves, with what is left out
 * as `id NOT IN (SELECT id …)`: to look into 50,000 rows takes a third of a second, in which no window gets an answer.
 */
export async function readPart<Row>(
  { offset, limit, withIds }: ListPart,
  ids: number[],
  getByIds: (ids: number[]) => Promise<Row[]>,
): Promise<PartOfList<Row>> {
  const items = await getByIds(ids.slice(offset, offset + limit));
  return { offset, items, total: ids.length, ...(withIds && { ids }) };
}
