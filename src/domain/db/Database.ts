import type { SQLite, SQLiteDatabase } from "../../platform/SQLite.ts";
import { fileNamePart } from "../utils/shareDatabase.ts";
import type { DatabaseGate } from "./DatabaseGate.ts";
import { sharedStaleGroupCleanup } from "./migrations/011_shared_stale_group_cleanup.ts";

/** Shared by all groups; it also keeps the data of the default group. */
export const SHARED_DB_NAME = "qel.db";
export const DEFAULT_GROUP = "dunmara";

const EMPTY_GROUP_TABLES = `
  ${sharedStaleGroupCleanup.sql}
  DELETE FROM document_uploads;
  DELETE FROM document_downloads;
  DELETE FROM scan_pages;
  DELETE FROM scan_sessions;
  -- Nobody's data any more.
  PRAGMA application_id = 0;
`;

/** The short name as it stands in file names. */
export function sanitizeShortName(shortName: string) {
  if (typeof shortName !== "string" || !shortName) throw new Error("Group short_name required");
  const sanitized = fileNamePart(shortName);
  if (!sanitized) throw new Error(`Invalid group short_name: ${shortName}`);
  return sanitized;
}

export function groupDbName(shortName: string) {
  return `qel_${sanitizeShortName(shortName)}.db`;
}

/** The file of the group's database; that of the default group is the shared one. */
function dbNameOfGroup(shortName: string) {
  return isDefaultGroup(shortName) ? SHARED_DB_NAME : groupDbName(shortName);
}

/** Opens each database of the application once and configures it. Who uses it brings its tables up to date. */
export class Database {
  readonly #sqlite: SQLite;
  readonly #gate: DatabaseGate;
  readonly #openings = new Map<string, Promise<SQLiteDatabase>>();
  readonly #connections = new Map<string, SQLiteDatabase>();

  constructor({ sqlite, gate }: { sqlite: SQLite; gate: DatabaseGate }) {
    this.#sqlite = sqlite;
    this.#gate = gate;
  }

  async openShared() {
    return this.#open(SHARED_DB_NAME);
  }

  async closeShared() {
    await this.#close(SHARED_DB_NAME);
  }

  /** Rebuilds the file without remains of deleted rows. Everybody else waits for the end. */
  async compactShared() {
    await this.#gate.closeDuring(() => this.#sqlite.compactDatabaseAsync(SHARED_DB_NAME));
  }

  async openGroup(shortName: string) {
    return this.#open(dbNameOfGroup(shortName));
  }

  /** The group's database for code that runs as a part of a transaction on it, else null. */
  inTransactionOfGroup(shortName: string) {
    const db = this.#connections.get(dbNameOfGroup(shortName));
    return db?.isInOwnTransaction ? db : null;
  }

  async closeGroup(shortName: string) {
    if (!isDefaultGroup(shortName)) await this.#close(groupDbName(shortName));
  }

  async closeAllGroups() {
    for (const name of [...this.#connections.keys()].filter((name) => name !== SHARED_DB_NAME)) {
      // One damaged database must not keep the others open.
      await this.#close(name).catch(() => {});
    }
  }

  /** Removes the data of a group from this computer. */
  async deleteGroupData(shortName: string) {
    if (isDefaultGroup(shortName)) {
      const db = await this.openShared();
      await db.withTransactionAsync(() => db.execAsync(EMPTY_GROUP_TABLES));
      await this.compactShared();
    } else {
      await this.closeGroup(shortName);
      await this.deleteGroupDb(shortName);
    }
  }

  /** Close the database first. */
  async deleteGroupDb(shortName: string) {
    if (isDefaultGroup(shortName)) {
      throw new Error(`Refusing to delete shared DB for default group "${sanitizeShortName(shortName)}"`);
    }
    await this.#gate.pass();
    await this.#sqlite.deleteDatabaseAsync(groupDbName(shortName));
  }

  async #open(name: string) {
    await this.#gate.pass();
    const connected = this.#connections.get(name);
    if (connected?.isOpen) return connected;
    let opening = this.#openings.get(name);
    if (!opening) {
      opening = this.#connect(name).finally(() => this.#openings.delete(name));
      this.#openings.set(name, opening);
    }
    return opening;
  }

  async #connect(name: string) {
    const db = await this.#sqlite.openDatabaseAsync(name);
    try {
      await db.execAsync("PRAGMA journal_mode = WAL;");
      await db.execAsync("PRAGMA foreign_keys = ON;");
    } catch (error) {
      await db.closeAsync().catch(() => {});
      throw error;
    }
    this.#connections.set(name, db);
    return db;
  }

  async #close(name: string) {
    // An opening that fails leaves nothing to close.
    await this.#openings.get(name)?.catch(() => {});
    const db = this.#connections.get(name);
    this.#connections.delete(name);
    await db?.closeAsync();
  }
}

function isDefaultGroup(shortName: string) {
  return sanitizeShortName(shortName) === DEFAULT_GROUP;
}
