import type { SQLiteDatabase } from "../../platform/SQLite.ts";

/** The rows that have these ids, in the order of the ids. */
export function selectByIds<Row>(
  db: SQLiteDatabase,
  { columns = "*", table }: { columns?: string; table: string },
  ids: number[],
) {
  return db.getAllAsync<Row>(
    `WITH wanted (place, row_id) AS (SELECT key, value FROM json_each(?))
     SELECT ${columns} FROM ${table} JOIN wanted ON row_id = ${table}.id ORDER BY place`,
    [JSON.stringify(ids)],
  );
}
