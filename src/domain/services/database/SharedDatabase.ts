import type { FileSystem } from "../../../platform/FileSystem.ts";
import type { SQLiteDatabase } from "../../../platform/SQLite.ts";
import type { Database } from "../../db/Database.ts";
import type { DatabaseGate } from "../../db/DatabaseGate.ts";
import { JsonToSqliteMigrator } from "../../db/JsonToSqliteMigrator.ts";
import { MIGRATIONS } from "../../db/migrationFiles.ts";
import { updateSchema } from "../../db/updateSchema.ts";
import { removeWorkingCopies } from "../backup/databaseFiles.ts";
import { replaceRemaining } from "../backup/restoreNote.ts";

type Needs = { files: FileSystem; databases: Database; gate: DatabaseGate };

/** The database of what belongs to this computer and not to a group. */
export class SharedDatabase {
  readonly #files: FileSystem;
  readonly #databases: Database;
  readonly #gate: DatabaseGate;
  #start: Promise<void> | null = null;
  #db: SQLiteDatabase | null = null;

  constructor({ files, databases, gate }: Needs) {
    this.#files = files;
    this.#databases = databases;
    this.#gate = gate;
  }

  /**
   * Opens it and brings it up to date, once per process; a failed opening is logged and not tried again. Fails while the
   * files of a restore that was cut off cannot be put in place: rows written before that would be lost.
   */
  async start() {
    await this.#gate.pass();
    this.#start ??= this.#startOnce().catch((error) => {
      this.#start = null;
      throw error;
    });
    await this.#start;
  }

  async open(): Promise<SQLiteDatabase> {
    await this.start();
    if (!this.#db) throw new Error("Не удалось открыть базу данных на этом компьютере");
    return this.#db;
  }

  /**
   * Closes it for the task, and opens what then lies in its place, also when the task has failed. One that could not be
   * opened before may stay so: the groups get along without it.
   */
  async closeDuring<Result>(task: () => Promise<Result>): Promise<Result> {
    const wasOpen = this.#db !== null;
    this.#db = null;
    await this.#databases.closeShared();
    try {
      const result = await task();
      console.log("[DatabaseService] Reopening DB...");
      await this.#open().catch((error) => {
        if (wasOpen) throw error;
        console.error("[DatabaseService] The shared database still cannot be opened:", error);
      });
      return result;
    } catch (error) {
      console.error("[DatabaseService] restoreFromBackup failed:", error);
      await this.#open().catch((reopenError) => {
        console.error("[DatabaseService] Reopen after failed restore also failed:", reopenError);
      });
      throw error;
    }
  }

  async #startOnce() {
    console.log("[DatabaseService] Opening SQLite...");
    await replaceRemaining(this.#files);
    await removeWorkingCopies(this.#files);
    try {
      await this.#importLegacyContacts(await this.#open());
      console.log("[DatabaseService] Initialization complete");
    } catch (error) {
      console.error("[DatabaseService] Error initializing:", error);
    }
  }

  async #open() {
    this.#db = await this.#databases.openShared();
    await updateSchema(this.#db, MIGRATIONS);
    return this.#db;
  }

  async #importLegacyContacts(db: SQLiteDatabase) {
    try {
      const { migrated } = await new JsonToSqliteMigrator({ files: this.#files }).run(db);
      if (migrated) console.log("[DatabaseService] JSON → SQLite migration complete");
    } catch (error) {
      console.warn("[DatabaseService] JSON migration failed (non-fatal):", error);
    }
  }
}
