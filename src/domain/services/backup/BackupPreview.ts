/*
 * Answers questions about a backup before it is restored: how many rows it holds, whether sign-ins
 * come with it and which groups would have to be connected anew. Row counts go through one queued
 * helper, which copies a database file into the databases folder, opens the copy, hands it to a
 * counting task and deletes it. Sign-ins are left to the credentials companion, and group files
 * are found by their names beside the backup.
 */
import type { FileSystem } from "../../../platform/FileSystem.ts";
import type { SQLite, SQLiteDatabase } from "../../../platform/SQLite.ts";
import { DEFAULT_GROUP } from "../../db/Database.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { shareDatabase } from "../../utils/shareDatabase.ts";
import { companionOf, deriveSidecarUri, groupOfCopy } from "./backupNames.ts";
import type { CredentialsCompanion } from "./CredentialsCompanion.ts";
import { copyDatabaseFiles, databasesFolder, holdsData } from "./databaseFiles.ts";

const DATA_TABLES = ["dialogs", "messages", "documents", "tags"] as const;
const CONTACT_BOOK_TABLES = {
  organizations: "organizations",
  contacts: "contacts",
  phones: "phones",
  contactPhones: "contact_phones",
  organizationPhones: "organization_phones",
  contactOrganizations: "contact_organizations",
  callRecordings: "call_recordings",
};

/**
 * Tested against the text of an error. A missing table counts as damage too, so a backup without
 * one of the contact book tables is reported as corrupted.
 */
const DAMAGE = /\bnot a database\b|malformed|corrupt|disk image|no such table/i;

type Needs = { files: FileSystem; sqlite: SQLite; credentials: CredentialsCompanion };

/** Tells what a backup holds. It counts in temporary copies, because opening a database writes beside it. */
export class BackupPreview {
  readonly #files: FileSystem;
  readonly #sqlite: SQLite;
  readonly #credentials: CredentialsCompanion;
  readonly #inTurn = createQueue();

  constructor({ files, sqlite, credentials }: Needs) {
    this.#files = files;
    this.#sqlite = sqlite;
    this.#credentials = credentials;
  }

  /** A backup with groups is counted in their databases only. What cannot be counted is 0. */
  async countData(backupUri: string) {
    const counts = { dialogs: 0, messages: 0, documents: 0, tags: 0 };
    // Two group files with 3 and 4 dialogs give 7, and the main file adds nothing to them.
    for (const [index, source] of (await this.#sources(backupUri)).entries()) {
      await this.#withCopy(source, `peek_${Date.now()}_${index}.db`, async (db) => {
        // The catch covers the query of a single table, so one that is missing adds 0 and the
        // others are still counted.
        for (const table of DATA_TABLES) counts[table] += await countRows(db, table).catch(() => 0);
      });
    }
    const { exists: hasCredentials } = await this.#files.getInfoAsync(deriveSidecarUri(backupUri));
    return { ...counts, hasCredentials, groupsToConnect: await this.findGroupsToConnect(backupUri) };
  }

  /** What becomes of the groups' connections when the backup is restored. */
  async describeSignIns(backupUri: string) {
    return {
      areReplaced: await this.#credentials.hasSignIns(backupUri),
      groupsToConnect: await this.findGroupsToConnect(backupUri),
    };
  }

  /** Groups whose data come back with the backup, and nobody sees them before he connects them anew. */
  async findGroupsToConnect(backupUri: string) {
    const connected = await this.#credentials.findGroupsAfterRestore(backupUri);
    const found: string[] = [];
    for (const copy of [backupUri, ...(await this.#groupCopies(backupUri))]) {
      // A copy whose name gives no group is taken for the default group's.
      const group = groupOfCopy(copy) || DEFAULT_GROUP;
      const isConnected = connected.some((shortName) => shareDatabase(shortName, group));
      // The file is looked into only when no connection shares its database.
      if (!isConnected && (await holdsData(copy))) found.push(group);
    }
    return found;
  }

  /** Counts the contact book, and fails when the backup is damaged. */
  async peekBackup(backupUri: string) {
    const counts = new Map<string, number>();
    await this.#withCopy(backupUri, `peek_${Date.now()}.db`, async (db) => {
      for (const [name, table] of Object.entries(CONTACT_BOOK_TABLES)) {
        // Without a catch, unlike in countData, the first table that fails ends the peek.
        counts.set(name, await countRows(db, table));
      }
    }).catch((error) => {
      const message = errorMessage(error);
      throw DAMAGE.test(message)
        ? new Error(`Backup file is corrupted: ${message}`, { cause: error })
        : error;
    });
    // Here the sidecar is read and must yield something, while countData only checks that it
    // exists.
    const hasCredentials = (await this.#credentials.readCredentialsSidecar(backupUri)) !== null;
    return { ...Object.fromEntries(counts), hasCredentials };
  }

  /** One at a time: two of the same millisecond would share a copy. */
  #withCopy(source: string, name: string, task: (db: SQLiteDatabase) => Promise<void>) {
    return this.#inTurn(async () => {
      // The cleanup also covers a copy that broke off halfway, and its own failure is swallowed so
      // that it cannot hide the task's error.
      try {
        await copyDatabaseFiles(this.#files, { from: source, to: databasesFolder(this.#files) + name });
        await task(await this.#sqlite.openDatabaseAsync(name));
      } finally {
        // The next start removes a leftover.
        await this.#sqlite.deleteDatabaseAsync(name).catch(() => {});
      }
    });
  }

  async #sources(backupUri: string) {
    const groups = await this.#groupCopies(backupUri);
    return groups.length > 0 ? groups : [backupUri];
  }

  async #groupCopies(backupUri: string) {
    // For "/b/x.db" the last slash is at 2, which gives the folder "/b/" and the name "x.db". The
    // slash is kept because names are appended directly.
    const folder = backupUri.slice(0, backupUri.lastIndexOf("/") + 1);
    const groupStart = companionOf(backupUri.slice(folder.length), "_group_");
    // A folder that cannot be read counts as one without groups, so #sources falls back to the
    // main file.
    const names = await this.#files.readDirectoryAsync(folder).catch(() => []);
    const groups = names.filter((name) => name.startsWith(groupStart) && name.endsWith(".db"));
    return groups.map((name) => folder + name);
  }
}

async function countRows(db: SQLiteDatabase, table: string) {
  // SQL cannot bind a table name as a parameter, so it goes into the text; callers pass names from
  // the constants above.
  const row = await db.getFirstAsync<{ count: number }>(`SELECT COUNT(*) AS count FROM ${table}`);
  return row?.count ?? 0;
}
