import type { SQLiteDatabase, SQLiteValue } from "../../platform/SQLite.ts";

/** Inserts one row; table and column names come from the code, never from data. */
export async function insertRow(db: SQLiteDatabase, table: string, row: Record<string, SQLiteValue>) {
  const columns = Object.keys(row);
  const placeholders = columns.map(() => "?");
  return db.runAsync(
    `INSERT INTO ${table} (${columns.join(", ")}) VALUES (${placeholders.join(", ")})`,
    Object.values(row),
  );
}
