import type { SQLiteDatabase } from "../../platform/SQLite.ts";
import { type Migration, MigrationService } from "./MigrationService.ts";

/**
 * Brings a database that was just opened up to date. Other versions of the application read the same files and know
 * them up to version 24, so the indexes that came later have no version: they are made wherever they are missing.
 */
export async function updateSchema(db: SQLiteDatabase, migrations: readonly Migration[]) {
  await MigrationService.apply(db, migrations);
  await db.execAsync(`
    CREATE INDEX IF NOT EXISTS idx_documents_texts ON documents (updated_at, title, description, filename);
    CREATE INDEX IF NOT EXISTS idx_messages_dialog_created ON messages (dialog_id, created_at);
  `);
}
