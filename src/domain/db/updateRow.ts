import type { SQLiteDatabase, SQLiteValue } from "../../platform/SQLite.ts";

/** Writes one row, if anything changes in it; table and column names come from the code, never from data. */
export async function updateRow(
  db: SQLiteDatabase,
  table: string,
  id: number,
  row: Record<string, SQLiteValue>,
) {
  const columns = Object.keys(row);
  const places = columns.map((_, index) => `?${index + 2}`).join(", ");
  await db.runAsync(
    `UPDATE ${table} SET (${columns.join(", ")}) = (${places})
     WHERE id = ?1 AND (${columns.join(", ")}) IS NOT (${places})`,
    [id, ...Object.values(row)],
  );
}
