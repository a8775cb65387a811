import { link, utimes } from "node:fs/promises";
import { type FileSystem, toPath } from "../../../platform/FileSystem.ts";
import { replaceFile } from "../../../platform/replaceFile.ts";
import { copyDatabase, NO_TABLES, NOT_OPENED } from "../../../platform/SQLite.ts";
import type { CredentialsMirrorRepository } from "../../repositories/CredentialsMirrorRepository.ts";
import { createQueue } from "../../utils/createQueue.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import { isDiskFull } from "../../utils/isDiskFull.ts";
import type { DataStats } from "../database/DatabaseService.ts";
import type { BackupMeta } from "../preferences/Preferences.ts";
import type { PreferencesService } from "../preferences/PreferencesService.ts";
import type { BackupFolder } from "./BackupFolder.ts";
import { formatTimestamp, groupSidecarName, manifestOf } from "./backupNames.ts";
import type { CredentialsCompanion } from "./CredentialsCompanion.ts";
import type { DamageNews } from "./DamageNews.ts";
import {
  copyDatabaseFiles,
  findDatabaseDamage,
  findLastChange,
  getLiveDbPath,
  listGroupDbFiles,
  moveDatabaseFiles,
} from "./databaseFiles.ts";

export type CreatedBackup = {
  uri: string;
  fileName: string;
  sizeBytes: number;
  /** ISO text. */
  date: string;
  credsSidecarUri: string | null;
  groupSidecars: string[];
};

type Needs = {
  files: FileSystem;
  folder: BackupFolder;
  credentials: CredentialsCompanion;
  credentialsMirror: CredentialsMirrorRepository;
  preferences: PreferencesService;
  damageNews: DamageNews;
  getDataStats: () => Promise<DataStats>;
};

type CopyOptions = { kind?: string; includeCredentials?: boolean };
type UpdateBackup = Exclude<BackupMeta["type"], "manual">;
type Update = { fromVersion?: string | null; toVersion?: string | null };

/**
 * Copies the databases of this computer into the backups folder. The shared database is the backup; the databases
 * of the groups, a list of them and the credentials lie beside it, and it stands also without them.
 */
export class BackupService {
  readonly #files: FileSystem;
  readonly #folder: BackupFolder;
  readonly #credentials: CredentialsCompanion;
  readonly #credentialsMirror: CredentialsMirrorRepository;
  readonly #preferences: PreferencesService;
  readonly #damageNews: DamageNews;
  readonly #getDataStats: Needs["getDataStats"];
  readonly #inTurn = createQueue();
  #renewal: Promise<void> | null = null;

  constructor(needs: Needs) {
    const { files, folder, credentials, credentialsMirror, preferences, damageNews, getDataStats } = needs;
    this.#files = files;
    this.#folder = folder;
    this.#credentials = credentials;
    this.#credentialsMirror = credentialsMirror;
    this.#preferences = preferences;
    this.#damageNews = damageNews;
    this.#getDataStats = getDataStats;
  }

  /** Once per process: credentials in earlier backups may have a key that others know. */
  renewCredentials() {
    this.#renewal ??= this.#inTurn(async () => {
      for (const { uri, fileName } of await this.#folder.listBackups()) {
        await this.#credentials.renew(uri).catch((error) => {
          console.warn(`[BackupService] ${fileName}: credentials keep their key:`, errorMessage(error));
        });
      }
    });
    return this.#renewal;
  }

  createBackup({ includeCredentials = true } = {}) {
    return this.#create({ includeCredentials });
  }

  /** The one that the application makes by itself; the older ones are thinned out afterwards. */
  async createDailyBackup() {
    const backup = await this.#create({ kind: "auto_" });
    await this.#purge("createDailyBackup", backup.uri);
    return backup;
  }

  /**
   * Runs a restore, which gets a function that saves the present state. Until it ends no other backup is made, since that
   * would read files which are being exchanged, and none is cleared away: it may be the one that is restored.
   */
  duringRestore<Result>(restore: (createBackup: () => Promise<CreatedBackup>) => Promise<Result>) {
    return this.#inTurn(() => restore(() => this.#copyAll({})));
  }

  purgeOldExcept(newestUri: string) {
    return this.#inTurn(() => this.#folder.purgeOldExcept(newestUri));
  }

  createPreUpdateBackup(update: Update = {}) {
    return this.#backUpForUpdate("pre_update", update);
  }

  createPostInstallBackup({ isReinstall = false, ...update }: Update & { isReinstall?: boolean } = {}) {
    return this.#backUpForUpdate(isReinstall ? "post_install_reinstall" : "post_install", update);
  }

  /** An installation without any data needs no backup. */
  async #backUpForUpdate(type: UpdateBackup, { fromVersion = null, toVersion = null }: Update) {
    const counts = Object.values(await this.#getDataStats());
    if (counts.every((count) => count === 0)) return { skipped: true, reason: "no_data" } as const;

    const versions = `v${fromVersion ?? 0}_to_v${toVersion ?? 0}`;
    const kind = {
      pre_update: `pre_update_${versions}_`,
      post_install: `post_install_${versions}_`,
      post_install_reinstall: `post_install_${versions}_reinstall_`,
    }[type];
    const backup = await this.#create({ kind });
    const { uri, fileName, credsSidecarUri, groupSidecars } = backup;
    const meta: BackupMeta = {
      uri,
      ...(type !== "pre_update" && { fileName }),
      from_version: fromVersion,
      to_version: toVersion,
      created_at: Date.now(),
      type,
    };
    await this.#preferences.save({ lastBackupAt: meta.created_at, lastBackupMeta: meta });
    await this.#purge(type === "pre_update" ? "createPreUpdateBackup" : "createPostInstallBackup", uri);
    return { uri, fileName, skipped: false, credsSidecarUri, groupSidecars, meta } as const;
  }

  /** One at a time, so that no two share a time stamp and every unfinished file is a leftover. */
  async #create(options: CopyOptions) {
    await this.#credentialsMirror.renewRows();
    const backup = await this.#inTurn(() => this.#copyAll(options));
    await this.#tellOfDamage(backup).catch((error) => {
      console.warn("[BackupService] The copies were not checked:", errorMessage(error));
    });
    return backup;
  }

  async #copyAll(options: CopyOptions) {
    const location = await this.#folder.prepare();
    try {
      return await this.#copyInto(location, options);
    } catch (error) {
      // What is unfinished takes up room, and may be what has filled the disk.
      await this.#folder.prepare().catch(() => {});
      throw error;
    }
  }

  /** A damaged database is saved as well as can be, since nobody knows what can still be read of it. */
  async #copyInto(
    location: string,
    { kind = "", includeCredentials = true }: CopyOptions,
  ): Promise<CreatedBackup> {
    const fileName = `qel_backup_${kind}${formatTimestamp()}.db`;
    const uri = location + fileName;
    // It bears the name of a backup only once all that belongs to it is there.
    const unfinished = `${uri}.tmp`;
    await this.#copyDatabase(getLiveDbPath(this.#files), unfinished);
    const groupSidecars = await this.#writeGroupDbSidecars(location, fileName);
    const credsSidecarUri = includeCredentials ? await this.#writeCredentials(uri) : null;
    await moveDatabaseFiles(this.#files, { from: unfinished, to: uri });
    await this.#files.makePrivateAsync(location);
    const { size } = await this.#files.getInfoAsync(uri);
    console.log(`[BackupService] Backup created: ${fileName}${credsSidecarUri ? " (+creds)" : ""}`);
    const date = new Date().toISOString();
    return { uri, fileName, sizeBytes: size, date, credsSidecarUri, groupSidecars };
  }

  /** The names of the copies made; a restore finds them through the list that is written last. */
  async #writeGroupDbSidecars(location: string, fileName: string) {
    const copies: string[] = [];
    const [lastDaily] = await this.#folder.listBackupsByCategory("auto");
    for (const { shortName, path } of await listGroupDbFiles(this.#files)) {
      const copy = groupSidecarName(fileName, shortName);
      const earlier = lastDaily && groupSidecarName(lastDaily.uri, shortName);
      try {
        await this.#copyGroup(path, { to: location + copy, earlier });
        copies.push(copy);
      } catch (error) {
        goOnWithout(`group sidecar ${shortName}`, error);
      }
    }
    if (copies.length > 0) {
      const manifest = JSON.stringify({ groups: copies });
      await this.#files
        .writeAsStringAsync(location + manifestOf(fileName), manifest)
        .catch((error) => goOnWithout("groups manifest", error));
    }
    return copies;
  }

  /** A group that has not changed since the earlier copy shares its file on the disk, where that is possible. */
  async #copyGroup(path: string, { to, earlier }: { to: string; earlier: string | undefined }) {
    const changedAt = await findLastChange(path);
    const isUnchanged =
      earlier && changedAt && changedAt.getTime() === (await findLastChange(earlier))?.getTime();
    if (isUnchanged) {
      try {
        if ((await this.#folder.findDamage(earlier)) === null) return await link(toPath(earlier), toPath(to));
      } catch {
        // Nobody could look at it, or this disk has no links; a copy does as well.
      }
    }
    await this.#copyDatabase(path, to);
    // Some disks let only their owner set a date. Without it the next backup copies the group once more.
    if (changedAt) await utimes(toPath(to), changedAt, changedAt).catch(() => {});
  }

  async #writeCredentials(uri: string) {
    try {
      return await this.#credentials.writeCredentialsSidecar(uri);
    } catch (error) {
      goOnWithout("Creds sidecar", error);
      return null;
    }
  }

  /** With every committed row, also of a database that nobody has opened since its changes were written. */
  async #copyDatabase(from: string, to: string) {
    try {
      await replaceFile(toPath(to), (temporaryPath) => copyDatabase({ from, to: temporaryPath }));
    } catch (error) {
      console.warn("[BackupService] The database is saved as it is:", from, errorMessage(error));
      await copyDatabaseFiles(this.#files, { from, to });
    }
  }

  /** A copy as damaged as its source would show only when the user needs it. */
  async #tellOfDamage({ uri, fileName, groupSidecars }: CreatedBackup) {
    // A restore would replace sound data that only belong to another account of this computer.
    const isDamaged = (damage: string | null) => damage !== null && ![NO_TABLES, NOT_OPENED].includes(damage);
    const groups: string[] = [];
    for (const { shortName, path } of await listGroupDbFiles(this.#files)) {
      // One that could not be copied may be past reading, or have come only after the copies were made.
      const isCopied = groupSidecars.includes(groupSidecarName(fileName, shortName));
      const damage = isCopied
        ? await this.#folder.findDamage(groupSidecarName(uri, shortName))
        : await findDatabaseDamage(path);
      if (isDamaged(damage)) groups.push(shortName);
    }
    const shared = isDamaged(await this.#folder.findDamage(uri));
    await this.#damageNews.report({ place: "data", shared, groups });
  }

  async #purge(operation: string, newestUri: string) {
    await this.purgeOldExcept(newestUri).catch((error) => {
      console.warn(`[BackupService.${operation}] purge failed (non-fatal):`, errorMessage(error));
    });
  }
}

/** A part that fails leaves a backup of the others. On a full disk nothing more would come, and nobody would notice. */
function goOnWithout(part: string, error: unknown) {
  if (isDiskFull(error)) throw error;
  console.warn(`[BackupService] ${part} failed (non-fatal):`, errorMessage(error));
}
