import type { SQLiteValue } from "../../platform/SQLite.ts";
import { errorMessage } from "../utils/errorMessage.ts";

type Row = Record<string, SQLiteValue>;

/**
 * Writes a row of the server without the values that the table refuses, as a newer server may know more of them. Fails
 * when the row can't do without one.
 */
export async function writeAccepted<Result>(row: Row, write: (row: Row) => Promise<Result>): Promise<Result> {
  try {
    return await write(row);
  } catch (error) {
    // The check of a column begins with its name.
    const [, column = ""] =
      /(?:CHECK|NOT NULL) constraint failed: (?:\w+\.)?(\w+)/.exec(errorMessage(error)) ?? [];
    if (!Object.hasOwn(row, column)) throw error;
    const { [column]: _, ...accepted } = row;
    return writeAccepted(accepted, write);
  }
}

/** Whether a table has refused this one row, and would take others. None takes a list or record. */
export function isRefusedByTable(error: unknown) {
  return /constraint failed|cannot be bound/.test(errorMessage(error));
}
