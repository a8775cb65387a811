import type { SQLiteDatabase } from "../../../platform/SQLite.ts";
import { type Database, DEFAULT_GROUP, sanitizeShortName } from "../../db/Database.ts";
import type { DatabaseGate } from "../../db/DatabaseGate.ts";
import { GROUP_MIGRATIONS } from "../../db/migrationFiles.ts";
import { updateSchema } from "../../db/updateSchema.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { AuthError } from "../../utils/serviceErrors.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import { currentWindowGroup, requireWindowGroup } from "../groups/WindowGroupContext.ts";
import type { SharedDatabase } from "./SharedDatabase.ts";

export type DataStats = Record<
  "organizations" | "contacts" | "phones" | "dialogs" | "messages" | "tags",
  number
>;

type Needs = {
  shared: SharedDatabase;
  databases: Database;
  gate: DatabaseGate;
  groupCredentials: Pick<GroupCredentialsStore, "has">;
};

/** Leads every call to the database of its group, opened and brought up to date on first use. */
export class DatabaseService {
  readonly #shared: SharedDatabase;
  readonly #databases: Database;
  readonly #gate: DatabaseGate;
  readonly #groupCredentials: Needs["groupCredentials"];
  /** A closed and reopened database is a new connection, so it is looked at again. */
  readonly #groupMigrations = new WeakMap<SQLiteDatabase, Promise<void>>();

  constructor({ shared, databases, gate, groupCredentials }: Needs) {
    this.#shared = shared;
    this.#databases = databases;
    this.#gate = gate;
    this.#groupCredentials = groupCredentials;
  }

  /** Starts the service once per process; an opening that fails is logged and not tried again. */
  init() {
    return this.#shared.start();
  }

  /** The database of the group that the call belongs to. */
  async groupDb(): Promise<SQLiteDatabase> {
    const group = requireWindowGroup();
    // All others wait for a transaction, so it waits for nobody, not even for a restore that is about to begin.
    const db = this.#databases.inTransactionOfGroup(group) ?? (await this.groupDbByName(group));
    // It may be that of the group's next user by now.
    requireWindowGroup();
    return db;
  }

  /** Without a name, and for the default group, this is the shared database. */
  async groupDbByName(shortName: string | null | undefined): Promise<SQLiteDatabase> {
    if (!shortName) return this.sharedDb();
    // What outlives its group must not make the deleted database anew.
    if (!(await this.#groupCredentials.has(shortName))) throw new AuthError("Missing baseUrl/group");
    if (sanitizeShortName(shortName) === DEFAULT_GROUP) return this.sharedDb();
    await this.init();
    const db = await this.#databases.openGroup(shortName);
    let migration = this.#groupMigrations.get(db);
    if (!migration) {
      migration = updateSchema(db, GROUP_MIGRATIONS).catch((error) => {
        console.error(`[DatabaseService] Group migrations failed for ${shortName}:`, error);
      });
      this.#groupMigrations.set(db, migration);
    }
    await migration;
    return db;
  }

  /** The database of what belongs to this computer and not to a group. */
  sharedDb() {
    return this.#shared.open();
  }

  /** How many documents each of the groups has on this computer; 0 for a group whose database fails. */
  async documentsCountByGroup(shortNames: string[]): Promise<Record<string, number>> {
    const counts: [string, number][] = [];
    for (const shortName of shortNames) {
      let count = 0;
      try {
        const db = await this.groupDbByName(shortName);
        count = await countRows(db, "documents WHERE sync_state <> 'pending_delete'");
      } catch (error) {
        const message = errorMessage(error);
        console.warn(`[DatabaseService.documentsCountByGroup] ${shortName} failed:`, message);
      }
      counts.push([shortName, count]);
    }
    return Object.fromEntries(counts);
  }

  /** Counts what is worth a backup, outside any group in the shared database; what cannot be counted is 0. */
  async getDataStats(): Promise<DataStats> {
    const stats = { organizations: 0, contacts: 0, phones: 0, dialogs: 0, messages: 0, tags: 0 };
    const count = async (openDb: Promise<SQLiteDatabase>, tables: (keyof DataStats)[]) => {
      const db = await openDb;
      for (const table of tables) stats[table] = await countRows(db, table).catch(() => 0);
    };
    await count(this.sharedDb(), ["organizations", "contacts", "phones"]).catch((error) => {
      console.warn("[DatabaseService.getDataStats] shared DB query failed:", errorMessage(error));
    });
    await count(this.groupDbByName(currentWindowGroup()), ["dialogs", "messages", "tags"]).catch((error) => {
      console.warn("[DatabaseService.getDataStats] group DB query failed:", errorMessage(error));
    });
    return stats;
  }

  /**
   * Closes every database while the task puts other files in their place. All calls wait until the shared
   * database is open again, which it also is when the task or the opening of the new file has failed.
   */
  async replaceFiles<Result>(task: () => Promise<Result>): Promise<Result> {
    await this.init();
    return this.#gate.closeDuring(async () => {
      console.log("[DatabaseService] Closing live DB...");
      await this.#databases.closeAllGroups();
      return this.#shared.closeDuring(task);
    });
  }
}

async function countRows(db: SQLiteDatabase, source: string) {
  const row = await db.getFirstAsync<{ count: number }>(`SELECT COUNT(*) AS count FROM ${source}`);
  return row?.count ?? 0;
}
