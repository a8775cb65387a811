import type { FileSystem } from "../../../platform/FileSystem.ts";
import { dbNameOfGroup, sanitizeShortName } from "../../db/Database.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import type { BackupFolder } from "./BackupFolder.ts";
import { copyOfGroup } from "./backupNames.ts";
import type { DamageNews } from "./DamageNews.ts";
import { databasesFolder, isUnused } from "./databaseFiles.ts";

type Needs = {
  files: FileSystem;
  folder: BackupFolder;
  groupCredentials: GroupCredentialsStore;
  damageNews: DamageNews;
};

/** Tells the user when data of a connected group went missing, as long as a backup has them. */
export class LostGroups {
  readonly #files: FileSystem;
  readonly #folder: BackupFolder;
  readonly #groupCredentials: GroupCredentialsStore;
  readonly #damageNews: DamageNews;
  #look: Promise<void> | null = null;

  constructor({ files, folder, groupCredentials, damageNews }: Needs) {
    this.#files = files;
    this.#folder = folder;
    this.#groupCredentials = groupCredentials;
    this.#damageNews = damageNews;
  }

  /** Once per process, before anybody opens a database: that would make a missing one anew. */
  look() {
    this.#look ??= this.#findMissing().then((missing) => {
      // Backups are only searched when there is a reason, and nobody waits for it.
      if (missing.length > 0) this.#findCopies(missing).catch(warn);
    }, warn);
    return this.#look;
  }

  async #findMissing() {
    const missing: string[] = [];
    for (const { short_name } of await this.#groupCredentials.list()) {
      const path = databasesFolder(this.#files) + dbNameOfGroup(short_name);
      if (await isUnused(path)) missing.push(sanitizeShortName(short_name));
    }
    return missing;
  }

  /** Each group is told of with the newest backup that has it; one that never had any data is in none. */
  async #findCopies(missing: string[]) {
    const sought = new Set(missing);
    for (const { uri, date } of await this.#folder.listBackups()) {
      const groups: string[] = [];
      for (const group of sought) {
        if (await this.#folder.isWorthRestoring(copyOfGroup(uri, group))) groups.push(group);
      }
      for (const group of groups) sought.delete(group);
      if (groups.length > 0) {
        await this.#damageNews.report({ place: "lost", shared: false, groups, savedAt: date });
      }
      if (sought.size === 0) return;
    }
  }
}

function warn(error: unknown) {
  console.warn("[LostGroups] Nobody could look for missing data:", errorMessage(error));
}
