import { sanitizeShortName } from "../../db/Database.ts";
import { errorMessage } from "../../utils/errorMessage.ts";
import type { DatabaseService } from "../database/DatabaseService.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";
import type { BackupFolder } from "./BackupFolder.ts";
import { copyOfGroup } from "./backupNames.ts";
import type { DamageNews } from "./DamageNews.ts";
import { BEGINNING, findBeginning } from "./databaseFiles.ts";

type Needs = {
  database: DatabaseService;
  folder: BackupFolder;
  groupCredentials: GroupCredentialsStore;
  damageNews: DamageNews;
};

/** ISO texts. */
type Dates = { begunAt: string; connectedAt: string };

const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * Tells the user when data of a connected group went missing, as long as a backup has them. By then its database was
 * begun anew, and so he is told at each start of a week, until he has put the old one back.
 */
export class LostGroups {
  readonly #database: DatabaseService;
  readonly #folder: BackupFolder;
  readonly #groupCredentials: GroupCredentialsStore;
  readonly #damageNews: DamageNews;
  #look: Promise<void> | null = null;

  constructor({ database, folder, groupCredentials, damageNews }: Needs) {
    this.#database = database;
    this.#folder = folder;
    this.#groupCredentials = groupCredentials;
    this.#damageNews = damageNews;
  }

  /** Once per process. */
  look() {
    this.#look ??= this.#findBegunAnew()
      .then((groups) => this.#findCopies(groups))
      .catch(warn);
    return this.#look;
  }

  async #findBegunAnew() {
    const found = new Map<string, Dates>();
    for (const { short_name, added_at: connectedAt } of await this.#groupCredentials.list()) {
      try {
        const db = await this.#database.groupDbByName(short_name);
        const { begunAt = "" } = (await db.getFirstAsync<{ begunAt: string }>(BEGINNING)) ?? {};
        // The clock may have been set back since.
        const isRecent = Math.abs(Date.now() - Date.parse(begunAt)) < WEEK_MS;
        if (isRecent) found.set(sanitizeShortName(short_name), { begunAt, connectedAt });
      } catch (error) {
        // The others may be lost all the same.
        warn(error);
      }
    }
    return found;
  }

  /** Each group is told of with the newest backup that has what it lost. */
  async #findCopies(sought: Map<string, Dates>) {
    if (sought.size === 0) return;
    for (const { uri, date } of await this.#folder.listBackups()) {
      const groups: string[] = [];
      for (const [group, { begunAt, connectedAt }] of sought) {
        // Who connected the group only later had made this computer forget it.
        if (date < connectedAt) continue;
        const copy = copyOfGroup(uri, group);
        const copyBegunAt = (await findBeginning(copy)) ?? begunAt;
        if (copyBegunAt === begunAt) continue;
        // The present database took the place of a later one. A date yet to come tells nothing.
        const wasPutBack = copyBegunAt > begunAt && copyBegunAt < new Date().toISOString();
        // Data that are older than the connection, and were saved since the present ones began, come from another computer
        // that keeps its backups here, too, or from a clock that was ahead before the group was forgotten.
        const isForeign = date > begunAt && copyBegunAt < connectedAt;
        if (wasPutBack) sought.delete(group);
        else if (!isForeign && (await this.#folder.isWorthRestoring(copy))) groups.push(group);
      }
      for (const group of groups) sought.delete(group);
      if (groups.length > 0) {
        await this.#damageNews.report({ place: "lost", shared: false, groups, savedAt: date });
      }
    }
  }
}

function warn(error: unknown) {
  console.warn("[LostGroups] Nobody could look for missing data:", errorMessage(error));
}
