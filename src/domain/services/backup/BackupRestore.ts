import type { FileSystem } from "../../../platform/FileSystem.ts";
import { NO_TABLES, type SQLite } from "../../../platform/SQLite.ts";
import { groupDbName, SHARED_DB_NAME } from "../../db/Database.ts";
import { type Migration, MigrationService } from "../../db/MigrationService.ts";
import { GROUP_MIGRATIONS, MIGRATIONS } from "../../db/migrationFiles.ts";
import type { CredentialsMirrorRepository } from "../../repositories/CredentialsMirrorRepository.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isDiskFull } from "../../utils/isDiskFull.ts";
import type { DatabaseService } from "../database/DatabaseService.ts";
import type { BackupService } from "./BackupService.ts";
import { groupSidecarName, manifestOf } from "./backupNames.ts";
import type { CredentialsCompanion } from "./CredentialsCompanion.ts";
import type { DamageNews } from "./DamageNews.ts";
import { copyDatabaseFiles, databasesFolder, findDatabaseDamage } from "./databaseFiles.ts";

type Needs = {
  files: FileSystem;
  sqlite: SQLite;
  database: DatabaseService;
  backups: BackupService;
  credentials: CredentialsCompanion;
  credentialsMirror: CredentialsMirrorRepository;
  damageNews: DamageNews;
  /** Tells the windows that the rows which they show were replaced. */
  announce: () => void;
};

type Options = {
  /** The present state has its backup already. */
  isSaved: boolean;
};

/** Puts a backup in the place of all data of this computer. */
export class BackupRestore {
  readonly #files: FileSystem;
  readonly #sqlite: SQLite;
  readonly #database: DatabaseService;
  readonly #backups: BackupService;
  readonly #credentials: CredentialsCompanion;
  readonly #credentialsMirror: CredentialsMirrorRepository;
  readonly #damageNews: DamageNews;
  readonly #announce: Needs["announce"];
  readonly #inTurn = createQueue();
  /** While a restore replaces the data, this file tells from which backup. */
  readonly #noteAddress: string;
  #completion: Promise<void> | null = null;

  constructor(needs: Needs) {
    const { files, sqlite, database, backups, credentials, credentialsMirror, damageNews, announce } = needs;
    this.#files = files;
    this.#sqlite = sqlite;
    this.#database = database;
    this.#backups = backups;
    this.#credentials = credentials;
    this.#credentialsMirror = credentialsMirror;
    this.#damageNews = damageNews;
    this.#announce = announce;
    this.#noteAddress = `${databasesFolder(files)}restore.txt`;
  }

  /**
   * Makes a restore anew, once per process, that was cut off by the end of the one before: groups, sign-ins and
   * preferences would otherwise stem from different days.
   */
  completeInterrupted() {
    this.#completion ??= this.#completeInterrupted();
    return this.#completion;
  }

  async #completeInterrupted() {
    const { exists } = await this.#files.getInfoAsync(this.#noteAddress);
    if (!exists) return;
    try {
      const backupUri = await this.#files.readAsStringAsync(this.#noteAddress);
      // The note was written after that backup, and nobody has worked since.
      await this.#restoreInTurn(backupUri, { isSaved: true });
    } catch (error) {
      console.error("[DatabaseService] An interrupted restore cannot be completed:", error);
    }
  }

  /**
   * Saves the present state before it replaces anything. What is damaged in the backup stays as it is here, and the
   * user reads of it afterwards. After a failure the data are what they were.
   */
  restoreFromBackup(backupUri: string) {
    return this.#restoreInTurn(backupUri, { isSaved: false });
  }

  #restoreInTurn(backupUri: string, options: Options) {
    return this.#inTurn(() => this.#restore(backupUri, options).finally(() => this.#clearUp(backupUri)));
  }

  async #clearUp(backupUri: string) {
    // Only the end of the process leaves the note behind.
    await this.#files.deleteAsync(this.#noteAddress);
    const groups = await this.#readManifest(backupUri);
    // Only what could not be put in place is still there.
    for (const dbName of [SHARED_DB_NAME, ...groups.map(groupDbName)]) {
      // What cannot be removed goes at the next start.
      await this.#sqlite.deleteDatabaseAsync(preparedName(dbName)).catch(() => {});
    }
  }

  async #restore(backupUri: string, { isSaved }: Options) {
    await this.#database.init();
    console.log("[DatabaseService] restoreFromBackup start:", backupUri);
    // Whatever a backup may hold, only files that open, are whole and up to date come near the live data.
    const hasShared = (await this.#prepare(backupUri, SHARED_DB_NAME, MIGRATIONS)) === null;
    const groups = await this.#prepareGroups(backupUri);
    if (!hasShared && groups.prepared.length === 0) throw new Error("Резервная копия повреждена");

    // The safety copy is made while the databases are closed, so its rows are renewed before.
    await this.#credentialsMirror.renewRows();
    const { autoBackupUri, groupsRestored } = await this.#replaceDatabases(backupUri, {
      hasShared,
      groups: groups.prepared,
      isSaved,
    });

    // The copies in the database are written along, so it has to be open again.
    const credsRestored = await this.#credentials.restoreCredentialsState(backupUri);
    console.log("[DatabaseService] Creds restore:", credsRestored ? "ok" : "no sidecar");
    await this.#credentialsMirror.renewRows();
    // Before anything else can fail.
    this.#announce();
    await this.#damageNews.report({
      place: "backup",
      shared: !hasShared,
      groups: groups.saved.filter((shortName) => !groupsRestored.includes(shortName)),
    });
    console.log("[DatabaseService] restoreFromBackup complete");
    return { autoBackupUri, credsRestored, groupsRestored };
  }

  /**
   * Copies a file of the backup next to the database that it will replace, checks it and brings it up to date. Answers
   * what is wrong with it, null when it can be put in place.
   */
  async #prepare(backupFile: string, dbName: string, migrations: readonly Migration[]) {
    const name = preparedName(dbName);
    const path = databasesFolder(this.#files) + name;
    await this.#sqlite.deleteDatabaseAsync(name);
    let isPrepared = false;
    try {
      await copyDatabaseFiles(this.#files, { from: backupFile, to: path });
      const damage = await findDatabaseDamage(path);
      if (damage) {
        console.warn("[DatabaseService] a file of the backup is damaged:", backupFile, damage);
        return damage;
      }
      const db = await this.#sqlite.openDatabaseAsync(name);
      try {
        await MigrationService.apply(db, migrations);
      } finally {
        await db.closeAsync();
      }
      isPrepared = true;
      return null;
    } finally {
      if (!isPrepared) await this.#sqlite.deleteDatabaseAsync(name);
    }
  }

  /** The short names of the groups with data in the backup, and of those that can be restored. */
  async #prepareGroups(backupUri: string) {
    const saved: string[] = [];
    const prepared: string[] = [];
    for (const shortName of await this.#readManifest(backupUri)) {
      try {
        const companion = groupSidecarName(backupUri, shortName);
        const damage = await this.#prepare(companion, groupDbName(shortName), GROUP_MIGRATIONS);
        // Nobody had used the group yet.
        if (damage === NO_TABLES) continue;
        if (damage === null) prepared.push(shortName);
      } catch (error) {
        if (isDiskFull(error)) throw error;
        logGroupFailure(shortName, error);
      }
      saved.push(shortName);
    }
    return { saved, prepared };
  }

  async #replaceDatabases(
    backupUri: string,
    { hasShared, groups, isSaved }: Options & { hasShared: boolean; groups: string[] },
  ) {
    const replace = async (autoBackupUri?: string) => {
      if (hasShared) await this.#putInPlace(SHARED_DB_NAME);
      return { autoBackupUri, groupsRestored: await this.#restoreGroupDbs(groups) };
    };
    return await this.#database.replaceFiles(() => {
      if (isSaved) return replace();
      // The backup is made while nobody can write, so that it holds the very last row.
      return this.#backups.createBackupBeforeRestore(async ({ uri }) => {
        console.log("[DatabaseService] Auto-backup created:", uri);
        await this.#files.writeAsStringAsync(this.#noteAddress, backupUri);
        return await replace(uri);
      });
    });
  }

  async #restoreGroupDbs(shortNames: string[]) {
    const restored: string[] = [];
    for (const shortName of shortNames) {
      try {
        await this.#putInPlace(groupDbName(shortName));
        restored.push(shortName);
      } catch (error) {
        logGroupFailure(shortName, error);
      }
    }
    if (restored.length > 0) console.log("[DatabaseService] Group DBs restored: " + restored.join(", "));
    return restored;
  }

  async #putInPlace(dbName: string) {
    const path = databasesFolder(this.#files) + dbName;
    // A log of the old database would be taken for one of the new.
    for (const ending of ["-wal", "-shm"]) await this.#files.deleteAsync(path + ending);
    await this.#files.moveAsync({ from: databasesFolder(this.#files) + preparedName(dbName), to: path });
  }

  /** Without a readable list the backup has no groups. */
  async #readManifest(backupUri: string) {
    try {
      const { groups = [] } = JSON.parse(await this.#files.readAsStringAsync(manifestOf(backupUri)));
      const names: string[] = groups.map(String);
      return names.map(shortNameOf).filter((shortName) => /^[a-z0-9_-]+$/.test(shortName));
    } catch {
      return [];
    }
  }
}

/** A short name may itself contain what divides it from the name of the backup. */
function shortNameOf(companion: string) {
  const [, ...parts] = companion.replace(/\.db$/, "").split("_group_");
  return parts.join("_group_");
}

function preparedName(dbName: string) {
  return `${dbName}.tmp`;
}

function logGroupFailure(shortName: string, error: unknown) {
  console.warn(`[DatabaseService] group DB restore ${shortName} failed (non-fatal):`, errorMessage(error));
}
