import { access, constants } from "node:fs/promises";
import { join, resolve, sep } from "node:path";
import { type FileSystem, toPath } from "../../../platform/FileSystem.ts";
import type { SecureStore } from "../../../platform/SecureStore.ts";
import { DEFAULT_GROUP, sanitizeShortName } from "../../db/Database.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import type { DocumentDownloadStorage } from "../documents/DocumentDownloadStorage.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import { storedText } from "../preferences/storedText.ts";
import {
  type BackupCategory,
  CATEGORY_RETENTION,
  copyOfGroup,
  getCategoryFromFileName,
  groupOfCopy,
  hasTimestamp,
  isCompanion,
  isMainFile,
  parseDateFromFileName,
  VALID_CATEGORIES,
} from "./backupNames.ts";
import { findBeginning, findDatabaseDamage, holdsData, listGroupDbFiles } from "./databaseFiles.ts";

/** `date` is ISO text, read from the name; `uri` is the folder followed by the name. */
export type BackupEntry = { uri: string; fileName: string; date: string; sizeBytes: number };

type Needs = {
  files: FileSystem;
  secureStore: SecureStore;
  downloads: DocumentDownloadStorage;
  groupCredentials: GroupCredentialsStore;
  documentsFolder: () => string;
};

const LOCATION_KEY = "qel_backup_dir_uri";
const MAX_BACKUPS = 20;
/** Of each group: the present one, and those before it that were lost or given up. */
const DATABASES_KEPT = 4;
const DAY_MS = 24 * 60 * 60 * 1000;
const UNFINISHED_FILE = /^(qel_backup_.*)\.tmp/;

/** Where the backups lie, and what is there. A folder's location ends with "/". */
export class BackupFolder {
  readonly #files: FileSystem;
  readonly #downloads: DocumentDownloadStorage;
  readonly #secureStore: SecureStore;
  readonly #groupCredentials: GroupCredentialsStore;
  readonly #documentsFolder: Needs["documentsFolder"];
  readonly #getBackupDirectory: () => Promise<string | null>;
  readonly #damages = new Map<string, Promise<string | null>>();
  /** The backups that were there when they could no longer be checked; null while they can. */
  #presentUnchecked: Set<BackupEntry["uri"]> | null = null;
  #firstPreparation: Promise<void> | null = null;

  constructor({ files, secureStore, downloads, groupCredentials, documentsFolder }: Needs) {
    this.#files = files;
    this.#groupCredentials = groupCredentials;
    this.#downloads = downloads;
    this.#secureStore = secureStore;
    this.#documentsFolder = documentsFolder;
    this.#getBackupDirectory = storedText(secureStore, LOCATION_KEY, "BackupService");
  }

  /**
   * Makes the folder among the user's documents and keeps its place, so that every backup goes there. While that can't be,
   * since his documents lie on a disk that isn't there or can only be read, the application's own takes its place.
   */
  async ensureDesktopBackupDir() {
    let displayPath = join(this.#documentsFolder(), "Korvan", "Бэкапы");
    try {
      await this.#files.makeDirectoryAsync(displayPath);
      await access(displayPath, constants.W_OK);
    } catch (error) {
      console.warn("[backups] The backups go to the application's own folder:", errorMessage(error));
      displayPath = resolve(toPath(await this.#resolveDefaultBackupsDir()));
      await this.#files.makeDirectoryAsync(displayPath);
    }
    await this.#files.makePrivateAsync(displayPath);
    const fileUri = `${displayPath.replaceAll(sep, "/")}/`;
    const isNew = fileUri !== (await this.#getBackupDirectory());
    if (isNew) await this.#secureStore.setItemAsync(LOCATION_KEY, fileUri);
    return { displayPath, fileUri };
  }

  /** The same once per process, before anybody looks for backups. */
  ensureBackupDirBeforeAutoBackup() {
    this.#firstPreparation ??= this.ensureDesktopBackupDir().then(
      () => {},
      (error) => console.warn("[backups] pre-init dir setup failed (non-fatal):", errorMessage(error)),
    );
    return this.#firstPreparation;
  }

  /** Makes the folder of the next backup. What an interrupted backup left there is removed. */
  async prepare() {
    const { fileUri: location } = await this.ensureDesktopBackupDir();
    const names = await this.#files.readDirectoryAsync(location);
    for (const name of names) {
      const fileName = UNFINISHED_FILE.exec(name)?.[1];
      if (!fileName) continue;
      const hasCompanionsOnly = isMainFile(fileName) && !names.includes(fileName);
      if (hasCompanionsOnly) await this.deleteBackupWithCompanions({ uri: location + fileName, fileName });
      await this.#files.deleteAsync(location + name);
    }
    return location;
  }

  /** Newest first. */
  async listBackups(): Promise<BackupEntry[]> {
    const stored = await this.#storedLocation();
    if (stored) return await this.listBackupsInDirectory(stored);
    const backups = await this.listBackupsInDirectory(await this.#resolveDefaultBackupsDir());
    return backups.length > 0 ? backups : await this.listBackupsInDirectory(this.#fallbackLocation());
  }

  async listBackupsInDirectory(location: string): Promise<BackupEntry[]> {
    const { exists } = await this.#files.getInfoAsync(location);
    if (!exists) return [];
    const names = await this.#files.readDirectoryAsync(location);
    const backups = names.filter(isMainFile).map(async (fileName) => {
      const ownFiles = names.filter((name) => name === fileName || isCompanion(name, fileName));
      const infos = await Promise.all(ownFiles.map((name) => this.#files.getInfoAsync(location + name)));
      return {
        uri: location + fileName,
        fileName,
        date: parseDateFromFileName(fileName).toISOString(),
        sizeBytes: infos.reduce((sum, { size }) => sum + size, 0),
      };
    });
    return (await Promise.all(backups)).sort(newestFirst);
  }

  async listBackupsByCategory(category: BackupCategory) {
    if (!VALID_CATEGORIES.includes(category)) {
      throw new Error(`Unknown category: ${category}. Valid: ${VALID_CATEGORIES.join(", ")}`);
    }
    return (await this.listBackups()).filter((backup) => isOfCategory(backup, category));
  }

  /** Thins out each category to its newest backups; the one that was just made stays, whatever the clock says. */
  async purgeOldExcept(newestUri: string) {
    // What a clock has dated ahead would keep its place for years.
    const isAhead = ({ date }: BackupEntry) => Date.parse(date) > Date.now() + DAY_MS;
    const backups = (await this.listBackups()).sort((a, b) => Number(isAhead(a)) - Number(isAhead(b)));
    const surplus = VALID_CATEGORIES.flatMap((category) =>
      backups.filter((backup) => isOfCategory(backup, category)).slice(CATEGORY_RETENTION[category]),
    ).filter(({ uri }) => uri !== newestUri);
    const removable = await this.#withoutLastUseful(surplus, backups);
    let deleted = 0;
    for (const backup of removable) {
      const { fileName } = backup;
      try {
        await this.deleteBackupWithCompanions(backup);
        deleted++;
        const category = getCategoryFromFileName(fileName);
        console.log(`[BackupService.purgeOldExcept] deleted ${category}: ${fileName}`);
      } catch (error) {
        const message = errorMessage(error);
        console.warn(`[BackupService.purgeOldExcept] could not delete ${fileName}: ${message}`);
      }
    }
    return { deleted, kept: backups.length - removable.length };
  }

  /** Leaves the newest backups of the whole folder, whatever their categories. */
  async cleanOldBackups() {
    const backups = await this.listBackups();
    for (const backup of await this.#withoutLastUseful(backups.slice(MAX_BACKUPS), backups)) {
      try {
        await this.deleteBackupWithCompanions(backup);
        console.log("[BackupService] Deleted old backup:", backup.fileName);
      } catch (error) {
        console.warn(`[BackupService] Could not delete ${backup.fileName}: ${errorMessage(error)}`);
      }
    }
  }

  /** What keeps a database file of a backup from being restored. It never changes, so it is read once. */
  findDamage(address: string) {
    let damage = this.#damages.get(address);
    if (!damage) {
      damage = findDatabaseDamage(address);
      this.#damages.set(address, damage);
      damage.catch(() => this.#damages.delete(address));
    }
    return damage;
  }

  /** Whether a database file of a backup can be restored and has something to give back. */
  async isWorthRestoring(address: string) {
    // Rows show at once; to find damage all of the file is read.
    return (await holdsData(address)) && (await this.findDamage(address)) === null;
  }

  /** Removes a backup with everything that belongs to it. What cannot be removed beside it does no harm. */
  async deleteBackupWithCompanions({ uri, fileName }: { uri: string; fileName: string }) {
    const location = uri.slice(0, -fileName.length);
    await this.#files.deleteAsync(uri);
    const names = await this.#files.readDirectoryAsync(location).catch(() => []);
    for (const name of names.filter((name) => isCompanion(name, fileName))) {
      await this.#files.deleteAsync(location + name).catch(() => {});
    }
  }

  /** What may go of the surplus. */
  async #withoutLastUseful(surplus: BackupEntry[], backups: BackupEntry[]) {
    // A name without a time stamp was given by the user, and his copy is never cleared away.
    const removable = surplus.filter(({ fileName }) => hasTimestamp(fileName));
    if (removable.length === 0) return [];
    let useful: Set<BackupEntry["uri"]>;
    try {
      useful = await this.#findLastUseful(backups);
      this.#presentUnchecked = null;
    } catch (error) {
      // An installed update keeps everybody from looking until the restart, which may be weeks away.
      console.warn("[BackupService] The copies cannot be told apart:", errorMessage(error));
      this.#presentUnchecked ??= new Set(backups.map(({ uri }) => uri));
      useful = this.#presentUnchecked;
    }
    return removable.filter(({ uri }) => !useful.has(uri));
  }

  /**
   * Of each group the newest sound copy, and the newest with data of each of its last databases. While one is damaged,
   * its new copies are too, and would drive out the last from which it can be mended. One that was lost and begun anew
   * soon has the server's rows again, and its copies would drive out the last with what was never sent. Of what was lost
   * the user is offered the copy with the latest date, which stays also when a clock that was ahead has given it.
   */
  async #findLastUseful(backups: BackupEntry[]) {
    const useful = new Set<BackupEntry["uri"]>();
    const [newest] = backups;
    const byDate = backups.toSorted(newestFirst);
    for (const group of [DEFAULT_GROUP, ...(await this.#groupsToKeep(backups))]) {
      for (const { uri } of backups) {
        if ((await this.findDamage(copyOfGroup(uri, group))) !== null) continue;
        useful.add(uri);
        break;
      }
      const last = await this.#findLastOfEachDatabase(group, backups);
      const offered = await this.#findLastOfEachDatabase(group, byDate);
      // Its copies from such a clock are older than others, and go.
      if (newest) offered.delete(await findBeginning(copyOfGroup(newest.uri, group)));
      for (const uri of [...last.values(), ...offered.values()]) useful.add(uri);
    }
    return useful;
  }

  /** The first backup with data of each of a group's last databases, by their beginnings. */
  async #findLastOfEachDatabase(group: string, backups: BackupEntry[]) {
    const found = new Map<string | null, BackupEntry["uri"]>();
    for (const { uri } of backups) {
      const copy = copyOfGroup(uri, group);
      const beginning = await findBeginning(copy);
      if (found.has(beginning) || !(await this.isWorthRestoring(copy))) continue;
      if (found.set(beginning, uri).size === DATABASES_KEPT) break;
    }
    return found;
  }

  /** The groups of the backups, but for those that the user has made this computer forget. */
  async #groupsToKeep([backup]: BackupEntry[]) {
    if (!backup) return [];
    const names = await this.#files.readDirectoryAsync(backup.uri.slice(0, -backup.fileName.length));
    const saved = new Set(
      names
        .filter((name) => name.endsWith(".db"))
        .map(groupOfCopy)
        .filter(Boolean),
    );
    const connected = (await this.#groupCredentials.list()).map(({ short_name }) =>
      sanitizeShortName(short_name),
    );
    // Without any sign-in nobody can tell a forgotten group from a lost one.
    if (connected.length === 0) return [...saved];
    const present = (await listGroupDbFiles(this.#files)).map(({ shortName }) => shortName);
    return [...saved].filter((group) => connected.includes(group) || present.includes(group));
  }

  async #storedLocation() {
    const location = await this.#getBackupDirectory();
    if (!location) return null;
    return location.endsWith("/") ? location : `${location}/`;
  }

  async #resolveDefaultBackupsDir() {
    return (await this.#downloads.getAppBackupsFolder()) ?? this.#fallbackLocation();
  }

  #fallbackLocation() {
    return `${this.#files.documentDirectory}backups/`;
  }
}

const newestFirst = (a: BackupEntry, b: BackupEntry) => Date.parse(b.date) - Date.parse(a.date);

function isOfCategory({ fileName }: BackupEntry, category: BackupCategory) {
  return getCategoryFromFileName(fileName) === category;
}
