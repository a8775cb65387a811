import type { FileSystem } from "../../../platform/FileSystem.ts";
import { NO_TABLES, type SQLite } from "../../../platform/SQLite.ts";
import { DEFAULT_GROUP, groupDbName, SHARED_DB_NAME } from "../../db/Database.ts";
import { type Migration, MigrationService } from "../../db/MigrationService.ts";
import { GROUP_MIGRATIONS, MIGRATIONS } from "../../db/migrationFiles.ts";
import type { CredentialsMirrorRepository } from "../../repositories/CredentialsMirrorRepository.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isDiskFull } from "../../utils/isDiskFull.ts";
import { shareDatabase } from "../../utils/shareDatabase.ts";
import type { DatabaseService } from "../database/DatabaseService.ts";
import { notePerhapsSent } from "../sync/notePerhapsSent.ts";
import type { BackupService, CreatedBackup } from "./BackupService.ts";
import { groupOfCopy, groupSidecarName, manifestOf } from "./backupNames.ts";
import type { CredentialsCompanion } from "./CredentialsCompanion.ts";
import type { DamageNews } from "./DamageNews.ts";
import {
  copyDatabaseFiles,
  databasesFolder,
  findDatabaseDamage,
  removePreparedCopies,
} from "./databaseFiles.ts";
import {
  deleteRestoreNote,
  preparedName,
  putInPlace,
  type RestoreNote,
  readRestoreNote,
  writeRestoreNote,
} from "./restoreNote.ts";

type Needs = {
  files: FileSystem;
  sqlite: SQLite;
  database: DatabaseService;
  backups: BackupService;
  credentials: CredentialsCompanion;
  credentialsMirror: CredentialsMirrorRepository;
  damageNews: DamageNews;
  /** Tells the windows that the rows of these groups were replaced. */
  announce: (groups: string[]) => void;
};

type CreateBackup = () => Promise<CreatedBackup>;
type Outcome = { signIns: Record<string, unknown> | null; groupsRestored: string[] };

/** Puts a backup in the place of all data of this computer, or of what was lost. */
export class BackupRestore {
  readonly #files: FileSystem;
  readonly #sqlite: SQLite;
  readonly #database: DatabaseService;
  readonly #backups: BackupService;
  readonly #credentials: CredentialsCompanion;
  readonly #credentialsMirror: CredentialsMirrorRepository;
  readonly #damageNews: DamageNews;
  readonly #announce: Needs["announce"];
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
  }

  /**
   * Completes a restore, once per process, that was cut off by the end of the one before: groups, sign-ins and
   * preferences would otherwise stem from different days. After a failure the next call tries again.
   */
  completeInterrupted() {
    this.#completion ??= this.#completeInterrupted().catch((error) => {
      this.#completion = null;
      throw error;
    });
    return this.#completion;
  }

  async #completeInterrupted() {
    const note = await readRestoreNote(this.#files);
    if (!note) return;
    // Its start puts the databases in place.
    await this.#database.init();
    await this.#finish(note, {
      signIns: await this.#credentials.unseal(note.signIns),
      groupsRestored: note.groups,
    });
  }

  /**
   * Saves the present state before it replaces anything. What is damaged in the backup stays as it is here, and the
   * user reads of it afterwards. After a failure the data are what they were. With `only`, the short names of groups,
   * everything else stays, also sign-ins and preferences; the default group stands for the shared database.
   */
  restoreFromBackup(backupUri: string, { only }: { only?: string[] | undefined } = {}) {
    return this.#backups.duringRestore((createBackup) =>
      // After a failure they take up room, and may be what has filled the disk.
      this.#restore(backupUri, only, createBackup).finally(() => removePreparedCopies(this.#files)),
    );
  }

  async #restore(backupUri: string, only: string[] | undefined, createBackup: CreateBackup) {
    await this.#database.init();
    console.log("[DatabaseService] restoreFromBackup start:", backupUri);
    const others = await this.#credentials.findGroupsOfOthers(backupUri, {
      leavesSignIns: only !== undefined,
    });
    const other = others.find((group) => !only || only.some((shortName) => shareDatabase(shortName, group)));
    if (other) {
      throw new Error(
        `В этой копии данные другого пользователя группы «${other}» — выберите другую или сначала забудьте эту группу`,
      );
    }
    // Whatever a backup may hold, only files that open, are whole and up to date come near the live data.
    const leavesShared = only !== undefined && !only.includes(DEFAULT_GROUP);
    const hasShared = !leavesShared && (await this.#prepare(backupUri, SHARED_DB_NAME, MIGRATIONS)) === null;
    const groups = await this.#prepareGroups(backupUri, only);
    if (!hasShared && groups.prepared.length === 0) {
      // Who reads that a sound copy is damaged may delete it.
      if (only && groups.failure) throw groups.failure;
      throw new Error(
        only ? "В этой копии нужных данных нет, или они повреждены" : "Резервная копия повреждена",
      );
    }
    const signIns = only ? null : await this.#credentials.readCredentialsSidecar(backupUri);
    const note: RestoreNote = {
      hasShared,
      leavesShared,
      groups: groups.prepared,
      damagedGroups: groups.damaged,
      signIns: await this.#credentials.seal(signIns),
    };

    // The safety copy is made while the databases are closed, so its rows are renewed before.
    await this.#credentialsMirror.renewRows();
    const { autoBackupUri, groupsRestored } = await this.#replaceDatabases(note, createBackup);
    const credsRestored = await this.#finish(note, { signIns, groupsRestored });
    console.log("[DatabaseService] restoreFromBackup complete");
    return { autoBackupUri, credsRestored, groupsRestored };
  }

  /** What follows once the databases are in place and open again; answers whether sign-ins were put back. */
  async #finish(note: RestoreNote, { signIns, groupsRestored }: Outcome) {
    const { hasShared, leavesShared, groups, damagedGroups } = note;
    const credsRestored = await this.#credentials.restoreCredentialsState(signIns);
    console.log("[DatabaseService] Creds restore:", credsRestored ? "ok" : "no sidecar");
    await deleteRestoreNote(this.#files);
    await this.#credentialsMirror.renewRows();
    const restored = [...(hasShared ? [DEFAULT_GROUP] : []), ...groupsRestored];
    this.#damageNews.repeatExcept(restored);
    // Before anything else can fail.
    this.#announce(restored);
    const groupsLeft = groups.filter((shortName) => !groupsRestored.includes(shortName));
    await this.#damageNews.report({
      place: "backup",
      shared: !hasShared && !leavesShared,
      groups: [...damagedGroups, ...groupsLeft],
    });
    return credsRestored;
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
        await db.withTransactionAsync(() => notePerhapsSent(db));
        // Without a log beside it the database takes its place in a single step.
        await db.execAsync("PRAGMA journal_mode = DELETE");
      } finally {
        await db.closeAsync();
      }
      isPrepared = true;
      return null;
    } finally {
      if (!isPrepared) await this.#sqlite.deleteDatabaseAsync(name);
    }
  }

  /** The short names of the groups that can be restored, and of those whose data cannot; `failure` tells why not. */
  async #prepareGroups(backupUri: string, only: string[] | undefined) {
    const damaged: string[] = [];
    const prepared: string[] = [];
    let failure: unknown = null;
    for (const shortName of await this.#readManifest(backupUri)) {
      if (only && !only.includes(shortName)) continue;
      try {
        const companion = groupSidecarName(backupUri, shortName);
        const damage = await this.#prepare(companion, groupDbName(shortName), GROUP_MIGRATIONS);
        // Nobody had used the group yet.
        if (damage === NO_TABLES) continue;
        (damage === null ? prepared : damaged).push(shortName);
      } catch (error) {
        if (isDiskFull(error)) throw error;
        logGroupFailure(shortName, error);
        failure ??= error;
        damaged.push(shortName);
      }
    }
    // Whoever asks for a group also wants to know that the backup has nothing of it.
    const missing = only?.filter((shortName) => shortName !== DEFAULT_GROUP && !prepared.includes(shortName));
    return { prepared, damaged: missing ?? damaged, failure };
  }

  async #replaceDatabases(note: RestoreNote, createBackup: CreateBackup) {
    return await this.#database.replaceFiles(async () => {
      try {
        // The backup is made while nobody can write, so that it holds the very last row.
        const { uri } = await createBackup();
        console.log("[DatabaseService] Auto-backup created:", uri);
        await writeRestoreNote(this.#files, note);
        if (note.hasShared) await putInPlace(this.#files, SHARED_DB_NAME);
        return { autoBackupUri: uri, groupsRestored: await this.#restoreGroupDbs(note.groups) };
      } catch (error) {
        await deleteRestoreNote(this.#files);
        throw error;
      } finally {
        // People go on working in a database that could not be replaced, so the next start must not replace it.
        await removePreparedCopies(this.#files);
      }
    });
  }

  async #restoreGroupDbs(shortNames: string[]) {
    const restored: string[] = [];
    for (const shortName of shortNames) {
      try {
        await putInPlace(this.#files, groupDbName(shortName));
        restored.push(shortName);
      } catch (error) {
        logGroupFailure(shortName, error);
      }
    }
    if (restored.length > 0) console.log("[DatabaseService] Group DBs restored: " + restored.join(", "));
    return restored;
  }

  /** Without a readable list the backup has no groups. */
  async #readManifest(backupUri: string) {
    try {
      const { groups = [] } = JSON.parse(await this.#files.readAsStringAsync(manifestOf(backupUri)));
      const names: string[] = groups.map(String);
      return names.map(groupOfCopy).filter((shortName) => /^[a-z0-9_-]+$/.test(shortName));
    } catch {
      return [];
    }
  }
}

function logGroupFailure(shortName: string, error: unknown) {
  console.warn(`[DatabaseService] group DB restore ${shortName} failed (non-fatal):`, errorMessage(error));
}
