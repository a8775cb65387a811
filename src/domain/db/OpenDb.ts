import type { SQLiteDatabase } from "../../platform/SQLite.ts";

/** Gives the database that the running call belongs to. Ask again after every wait: a restore closes the old one. */
export type OpenDb = () => Promise<SQLiteDatabase>;
