import { DEFAULT_GROUP } from "../../db/Database.ts";
import { shareDatabase } from "../../utils/shareDatabase.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";

export type Damage = {
  /** "data" were found damaged while they were saved, a "backup" while it was restored; "lost" are missing at a start. */
  place: "data" | "backup" | "lost";
  databases: DamagedDatabase[];
  /** Of the backup that has what is missing; ISO text. */
  savedAt?: string;
};

type DamagedDatabase = {
  /** That of the default group for the database that all groups share. */
  shortName: string;
  /** The name of the group that the user knows; null for what all groups share. */
  group: string | null;
};

/** `groups` are short names. */
type Finding = Omit<Damage, "databases"> & { shared: boolean; groups: string[] };

type Needs = {
  groupCredentials: GroupCredentialsStore;
  /** Tells the main window to ask for the news. */
  announce: () => void;
};

/** What the user has to read about damaged and missing databases, kept until a window takes it. */
export class DamageNews {
  readonly #groupCredentials: GroupCredentialsStore;
  readonly #announce: Needs["announce"];
  #news: Damage[] = [];
  #taken: Damage[] = [];

  constructor({ groupCredentials, announce }: Needs) {
    this.#groupCredentials = groupCredentials;
    this.#announce = announce;
  }

  async report({ shared, groups, ...damage }: Finding) {
    const connections = await this.#groupCredentials.list();
    const databases: DamagedDatabase[] = shared ? [{ shortName: DEFAULT_GROUP, group: null }] : [];
    for (const shortName of groups) {
      const connection = connections.find(({ short_name }) => shareDatabase(short_name, shortName));
      // A group that is no longer connected could not be mended by the user either.
      if (!connection && damage.place !== "backup") continue;
      databases.push({ shortName, group: connection?.display_name || shortName });
    }
    if (databases.length === 0) return;
    this.#news.push({ ...damage, databases });
    // After a restore the window starts afresh and asks by itself.
    if (damage.place !== "backup") this.#announce();
  }

  take() {
    const news = this.#news.splice(0);
    this.#taken.push(...news);
    return news;
  }

  /**
   * After a restore the windows start afresh, and have forgotten what else the user had still to read. What was put back
   * is not offered again with the rest: another backup would replace it by older work.
   */
  repeatExcept(restored: string[]) {
    for (const damage of this.#taken.splice(0)) {
      const databases = damage.databases.filter(({ shortName }) => !restored.includes(shortName));
      if (damage.place !== "backup" && databases.length > 0) this.#news.push({ ...damage, databases });
    }
  }
}
